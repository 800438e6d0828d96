/*
 * Offers templates to start a reply from: a button for the suggested one and a select for the
 * whole list. Both report an id through onChoose and leave filling the reply to the parent. The
 * select's value stays null, so it keeps no choice of its own and works as a menu.
 */
import type { ReplyTemplate } from '../../../server/types/support'
import { Button } from '../../kit/button'
import { SelectField } from '../../kit/select-field'
import styles from './support.module.css'

type TemplateChoiceProps = {
  templates: readonly ReplyTemplate[]
  suggestedId: string | null
  onChoose: (id: string) => void
}

/** What a reply can start from: the template that fits the conversation's words, or any other. */
export function TemplateChoice({ templates, suggestedId, onChoose }: TemplateChoiceProps) {
  // Undefined when nothing is suggested or the suggested id is not in the list. The button is then
  // left out and the select's placeholder no longer says "Another".
  const suggested = templates.find(({ id }) => id === suggestedId)
  return (
    <>
      {suggested && (
        <Button
          size="sm"
          title={`Fill the reply with the "${suggested.title}" template, which this conversation's words point to`}
          onClick={() => onChoose(suggested.id)}
        >
          Use suggested: {suggested.title}
        </Button>
      )}
      {templates.length > 0 && (
        <div
          className={styles.templateSelect}
          title="Fill the reply with a template, then edit it before sending"
        >
          <SelectField
            aria-label="Start from a template"
            placeholder={suggested ? 'Another template…' : 'Start from a template…'}
            value={null}
            menuPlacement="auto"
            menuPortalTarget={document.body}
            options={templates.map(({ id, title }) => ({ value: id, label: title }))}
            onChange={onChoose}
          />
        </div>
      )}
    </>
  )
}
