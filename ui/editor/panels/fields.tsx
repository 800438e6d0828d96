/** The small controls that the editor's panels are made of. */

import { type ReactNode, useEffect, useId, useRef } from 'react'
import checkbox from '../../kit/checkbox.module.css'
import { classNames } from '../../kit/class-names'
import { HelpLabel, type HelpTopic } from '../../map/help-popover'
import styles from './panel.module.css'
import { useTypedText } from './use-typed-text'

/**
 * Turns typing, ticks, drags and button presses into values for the caller to keep. Each control
 * shows the value it is handed and reports a change through its callback, so the lasting state
 * lives with the caller. Text and number fields pass what is typed through `useTypedText` and
 * report only a result that differs from what was shown, while the tick box, slider and buttons
 * report straight away. Where several shapes disagree, the number field and the tick box show
 * that, and the next entry is reported as one plain value.
 */
type TextFieldProps = {
  label: string
  /** When it is called something else than it reads. */
  name?: string
  value: string
  title?: string
  /** Empty text is taken too; otherwise it puts the value back. */
  allowEmpty?: boolean
  onCommit: (text: string) => void
}

export function TextField({ label, name, value, title, allowEmpty, onCommit }: TextFieldProps) {
  const id = useId()
  const typed = useTypedText(value, text => {
    const trimmed = text.trim()
    // Compares after trimming, so spaces typed around an unchanged text report nothing.
    if (trimmed !== value && (trimmed || allowEmpty)) onCommit(trimmed)
  })
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      <input
        id={id}
        className={styles.input}
        aria-label={name}
        title={title}
        autoComplete="off"
        {...typed}
      />
    </div>
  )
}

type NumberFieldProps = {
  /** The shape and the setting: what is typed belongs to them. */
  identity: string
  name: string
  value: number
  mixed?: boolean
  min: number
  max?: number
  step: number
  onCommit: (value: number) => void
}

/**
 * The identity is the React key: another shape or setting mounts a new input, so half-typed text
 * cannot be committed to the wrong one.
 */
export const NumberField = (props: NumberFieldProps) => (
  <NumberInput key={props.identity} {...props} />
)

function NumberInput({ name, value, mixed, min, max, step, onCommit }: NumberFieldProps) {
  // Worked out values have a dozen digits.
  const shown = Number(value.toFixed(3))
  const typed = useTypedText(mixed ? '' : String(shown), text => {
    const number = Number.parseFloat(text)
    // An emptied field parses to NaN, so leaving a mixed field blank changes no shape.
    if (Number.isNaN(number)) return
    // Without a `max` the number is its own upper bound. With 0 and 5 as limits, 7 becomes 5 and
    // -2 becomes 0.
    const clamped = Math.max(min, Math.min(max ?? number, number))
    // Compares with the rounded number: 1.23456 shows as 1.235, and leaving that untouched must
    // not overwrite the finer value. A mixed field reports even an equal number, as other shapes
    // may hold another.
    if (mixed || clamped !== shown) onCommit(clamped)
  })
  return (
    <input
      type="number"
      className={styles.number}
      aria-label={name}
      placeholder={mixed ? 'Multiple' : undefined}
      min={min}
      max={max}
      step={step}
      {...typed}
    />
  )
}

type MixedCheckboxProps = {
  label: ReactNode
  value: boolean
  mixed: boolean
  onChange: (value: boolean) => void
}

/**
 * A mixed box is drawn unticked whatever `value` says, so the first click on it reports true.
 */
export function MixedCheckbox({ label, value, mixed, onChange }: MixedCheckboxProps) {
  const box = useRef<HTMLInputElement>(null)
  // HTML has no attribute for the half-ticked look; it can only be set on the element, after it is
  // drawn.
  useEffect(() => {
    if (box.current) box.current.indeterminate = mixed
  }, [mixed])
  return (
    <label className={styles.tick}>
      <input
        ref={box}
        type="checkbox"
        className={checkbox.box}
        checked={!mixed && value}
        onChange={event => onChange(event.currentTarget.checked)}
      />
      {label}
    </label>
  )
}

type SliderFieldProps = {
  label: string
  name?: string
  value: number
  /** What stands at the right, for the value. */
  text: string
  min: number
  max: number
  step: number
  note?: string
  /** `continues` while the same press goes on: then it is one change with those before. */
  onChange: (value: number, continues: boolean) => void
}

export function SliderField({ label, text, note, onChange, ...range }: SliderFieldProps) {
  const { name = label, value, min, max, step } = range
  // A drag through 3, 4 and 5 reports false, true, true. It is a ref because changing it needs no
  // redraw.
  const continues = useRef(false)
  // Ends the press on pointer up, key up or blur; otherwise the next drag would be joined to this
  // one.
  const settle = () => {
    continues.current = false
  }
  const id = useId()
  return (
    <div className={styles.slider}>
      <label htmlFor={id}>{label}</label>
      <output>{text}</output>
      <input
        id={id}
        type="range"
        aria-label={name}
        min={min}
        max={max}
        step={step}
        value={value}
        onChange={event => {
          onChange(event.currentTarget.valueAsNumber, continues.current)
          continues.current = true
        }}
        onPointerUp={settle}
        onKeyUp={settle}
        onBlur={settle}
      />
      {note && <small>{note}</small>}
    </div>
  )
}

type ChoiceButtonsProps<Value extends string> = {
  label: string
  choices: readonly { value: Value; label: string; title?: string }[]
  value: Value | undefined
  onChoose: (value: Value) => void
}

/**
 * An undefined `value` matches no choice, so no button looks pressed. Clicking the pressed one
 * reports it again.
 */
export function ChoiceButtons<Value extends string>({
  label,
  choices,
  value: chosen,
  onChoose,
}: ChoiceButtonsProps<Value>) {
  return (
    <fieldset className={styles.choices} aria-label={label}>
      {choices.map(({ value, label: text, title }) => (
        <button
          key={value}
          type="button"
          title={title}
          aria-pressed={value === chosen}
          onClick={() => onChoose(value)}
        >
          {text}
        </button>
      ))}
    </fieldset>
  )
}

type LabelledProps = {
  label: string
  topic?: HelpTopic
  help?: string
  /** The heading of the help, where it is not the label. */
  helpTitle?: string
  className?: string
  children: ReactNode
}

/** A control under its name; the control says its name itself. */
export function Labelled({
  label,
  topic,
  help,
  helpTitle = label,
  className,
  children,
}: LabelledProps) {
  const hasHelp = topic || help
  return (
    <div className={classNames(styles.field, className)}>
      {hasHelp ? (
        <HelpLabel text={label} topic={topic} title={helpTitle} help={help} />
      ) : (
        <span>{label}</span>
      )}
      {children}
    </div>
  )
}
