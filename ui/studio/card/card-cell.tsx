import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { CardField, CardValue } from '../../../course/draft/changes/draft-change'
import styles from './card-grid.module.css'
import { useCourseRecord, useStepBlocker } from './course-record-context'
import { isCount, notPublished } from './record-cells'
import { useTypedNumber } from './use-typed-number'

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
  const typed = useTypedNumber(key, shown, isCount)
  useStepBlocker(typed.isWrong ? `${label}: type a whole number above 0.` : null)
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
      aria-invalid={typed.isWrong || undefined}
      value={typed.text ?? String(shown ?? '')}
      onChange={({ target }) =>
        setDraft({ table, rowId, field, value: typed.type(target.value) }, value)
      }
      onFocus={({ target }) => target.select()}
      onBlur={typed.leave}
    />
  )
}
