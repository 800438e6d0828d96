import { parseLocaleNumber } from '../../../course/locale-number'
import { classNames } from '../../kit/class-names'
import styles from './number-stepper.module.css'
import { useTypedText } from './use-typed-text'

export const roundTo = (value: number, decimals = 1) => {
  const factor = 10 ** decimals
  return Math.round(value * factor) / factor
}

type NumberStepperProps = {
  label: string
  value: number | null | undefined
  unit: string
  /** A function gets the value and the direction, for steps that grow with it. */
  step: number | ((base: number, direction: -1 | 1) => number)
  min: number
  max: number
  /** Past the end it starts again, as bearings do. */
  wrap?: boolean
  title: string
  onSet: (value: number) => void
  suffix?: (value: number) => string
  snap?: (value: number) => number
  placeholder?: string
  /** Where the buttons start without a value. */
  from?: number
  compact?: boolean
}

/** A number with a button on each side. */
export function NumberStepper({
  label,
  value: given,
  unit,
  step,
  min,
  max,
  wrap = false,
  title,
  onSet,
  suffix,
  snap = roundTo,
  placeholder,
  from = min,
  compact = false,
}: NumberStepperProps) {
  const value = given ?? null
  const base = value ?? from
  const bound = (number: number) =>
    wrap ? ((number % max) + max) % max : Math.min(max, Math.max(min, number))
  const set = (number: number) => {
    const next = bound(snap(bound(number)))
    if (value === null || next !== roundTo(value)) onSet(next)
  }
  const typed = useTypedText(value === null ? '' : String(roundTo(value)), text => {
    const number = text.trim() ? parseLocaleNumber(text) : Number.NaN
    if (Number.isFinite(number)) set(number)
  })
  const button = (direction: -1 | 1) => {
    const by = typeof step === 'number' ? step : step(base, direction)
    const isAtEnd = !wrap && value !== null && (direction < 0 ? value <= min : value >= max)
    return (
      <button
        type="button"
        aria-label={`${label} ${direction < 0 ? 'down' : 'up'}`}
        title={`${title}: ${by} ${unit} ${direction < 0 ? 'less' : 'more'}`}
        disabled={isAtEnd}
        onClick={() => set(base + direction * by)}
      >
        {direction < 0 ? '−' : '+'}
      </button>
    )
  }
  return (
    <fieldset
      aria-label={label}
      title={title}
      className={classNames(styles.stepper, compact && styles.compact)}
    >
      {button(-1)}
      <input
        aria-label={label}
        title={`${title}, ${min}-${max} ${unit}`}
        inputMode="decimal"
        autoComplete="off"
        placeholder={placeholder}
        {...typed}
      />
      <span>
        {unit}
        {suffix && value !== null && ` ${suffix(value)}`}
      </span>
      {button(1)}
    </fieldset>
  )
}
