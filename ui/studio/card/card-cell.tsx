import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { CardField, CardValue } from '../../../course/draft/changes/draft-change'
import styles from './card-grid.module.css'
import { useCourseRecord, useHeldStep } from './course-record-context'
import { isCount, isNoNumber, notPublished, parseCardNumber } from './record-cells'
import { useTypedText } from './use-typed-text'

type Props = CardField & {
  /** Spoken: the grid's headers say it to the eye. */
  label: string
  value: CardValue
}

/** One number on a card. */
export function CardCell({ table, rowId, field, label, value }: Props) {
  const { editedCells, pendingFor, setDraft } = useCourseRecord()
  const key = cardDraftKey({ table, rowId, field })
  const draft = editedCells.get(key)
  const shown = draft ? draft.value : value
  const typed = useTypedText(key, shown)
  const isWrong = isNoNumber(typed.text, isCount)
  useHeldStep(isWrong ? `${label}: type a whole number above 0.` : null)
  const waiting = pendingFor.get(key)
  return (
    <input
      type="text"
      inputMode="numeric"
      autoComplete="off"
      className={styles.input}
      aria-label={label}
      title={waiting && notPublished(waiting.value)}
      data-pending={waiting && ''}
      data-changed={draft && ''}
      aria-invalid={isWrong || undefined}
      value={typed.text ?? String(shown ?? '')}
      onChange={({ target }) => {
        // What the cell holds stays until there is a number to take its place.
        if (isNoNumber(target.value, isCount)) {
          typed.keep(target.value, shown)
          return
        }
        const number = parseCardNumber(target.value)
        typed.keep(target.value, number)
        setDraft({ table, rowId, field, value: number }, value)
      }}
      onFocus={({ target }) => target.select()}
      onBlur={typed.leave}
    />
  )
}
