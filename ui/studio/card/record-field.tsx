import { type ReactNode, useContext } from 'react'
import { isNameTakenAway } from '../../../course/draft/card/card-changes'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import { cardRowNoun } from '../../../course/draft/words/card-words'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import { CourseRecordContext, useStepBlocker } from './course-record-context'
import styles from './record.module.css'
import { notPublished, numberKinds, parseCardNumber } from './record-cells'
import { useTypedNumber } from './use-typed-number'

type Props = {
  label: string
  table: string
  rowId: string
  field: string
  /** What the server holds. */
  value: string | null
  /** What the game uses where the club published nothing. */
  inUse?: string | null
  numeric?: keyof typeof numberKinds
  /** Stored units for each shown one. */
  scale?: number
  storedDp?: number
  hint?: ReactNode
  error?: (shown: string) => string | null
  className?: string
  autoFocus?: boolean
}

/** The input of one cell of the record. */
export function RecordField(props: Props) {
  const { label, table, rowId, field, value, inUse = null, scale, storedDp = 0, className } = props
  const isNumber = props.numeric || scale !== undefined
  const [fits, wanted] = numberKinds[props.numeric ?? 'any']
  const record = useContext(CourseRecordContext)
  const key = cardDraftKey({ table, rowId, field })
  const draft = record?.editedCells.get(key)
  const held = draft ? draft.value : isNumber ? parseCardNumber(value ?? '') : value
  const typed = useTypedNumber(key, held, fits)
  useStepBlocker(typed.isWrong ? `${label}: type ${wanted}.` : null)
  if (!record) return null

  function setText(text: string) {
    if (!isNumber) return record!.setDraft({ table, rowId, field, value: text }, value)
    const toStored = (number: number) =>
      scale ? Number((number * scale).toFixed(storedDp)) : number
    const stored = typed.type(text, toStored)
    record!.setDraft({ table, rowId, field, value: stored }, parseCardNumber(value ?? ''))
  }

  const cellText = String((draft ? draft.value : (value ?? inUse)) ?? '')
  const number = scale ? parseCardNumber(cellText) : null
  const shown = typed.text ?? (number === null ? cellText : String(Math.round(number / scale!)))
  const isOurs = !draft && value === null && inUse !== null && typed.text === null
  const pending = record.pendingFor.get(key)
  const error = typed.isWrong
    ? `Type ${wanted}.`
    : draft && isNameTakenAway(draft)
      ? `Give the ${cardRowNoun(table, { tee: null, hole: null })} its name.`
      : draft && props.error?.(shown)
  return (
    <div
      data-tour={`field-${table}-${field}`}
      className={className}
      title={
        isOurs
          ? "The club published no rating for this, so it is stepped from this course's own rated tees — the figure the game uses. Type the club's own to replace it."
          : undefined
      }
    >
      <Field
        label={
          <>
            {label}
            {isOurs && <span className={styles.ours}>ours</span>}
            {pending && <span className={styles.pending}>{notPublished(pending.value)}</span>}
          </>
        }
        hint={props.hint}
        error={error && <span role="alert">{error}</span>}
      >
        <FormInput
          value={shown}
          inputMode={isNumber ? 'decimal' : undefined}
          autoComplete="off"
          autoFocus={props.autoFocus}
          className={isOurs ? styles.oursText : undefined}
          onChange={event => setText(event.target.value)}
          onBlur={typed.leave}
        />
      </Field>
    </div>
  )
}
