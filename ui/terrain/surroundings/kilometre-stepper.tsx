import type { ReactNode } from 'react'
import { parseLocaleNumber } from '../../../course/locale-number'
import { HelpPopover } from '../../map/help-popover'
import styles from '../footprint/size-rows.module.css'
import { TypedSizeField } from '../footprint/typed-size-field'
import { formatKilometres, snapToStep } from './surroundings-sizes'

type Props = {
  label: string
  help: ReactNode
  /** The field's title. */
  limits: string
  /** In metres, as all the others; null for none. */
  value: number | null
  least: number
  most: number
  step: number
  allowNone?: boolean
  disabled: boolean
  onStep: (value: number | null) => void
  onType: (value: number | null) => void
  /** The row's Auto button. */
  children: ReactNode
}

/** A size that is stepped in metres and typed in kilometres. */
export function KilometreStepper(props: Props) {
  const { label, help, limits, value, least, most, step, children } = props
  const { allowNone = false, disabled, onStep, onType } = props
  const name = label.toLowerCase()
  const isLeast = value !== null && value <= least
  const smaller = value === null ? null : (Math.ceil(value / step) - 1) * step
  return (
    <div className={styles.row}>
      <span className={styles.heading}>
        {label} <small>(km across)</small>
        <HelpPopover title={label}>{help}</HelpPopover>
      </span>
      <div className={styles.controls}>
        <button
          type="button"
          className={styles.step}
          aria-label={`Smaller ${name}`}
          title={
            allowNone && isLeast
              ? `No ${name}: the ground ends at the surroundings`
              : `Make the ${name} ${step / 1000} km smaller`
          }
          disabled={disabled || smaller === null || (isLeast && !allowNone)}
          onClick={() =>
            onStep(smaller !== null && smaller >= least ? smaller : allowNone ? null : least)
          }
        >
          −
        </button>
        <TypedSizeField
          aria-label={`${label} in kilometres`}
          placeholder={allowNone ? 'None' : undefined}
          title={limits}
          disabled={disabled}
          shown={value === null ? '' : formatKilometres(value)}
          onCommit={text => {
            const kilometres = parseLocaleNumber(text)
            if (text === '') {
              if (allowNone) onType(null)
            } else if (kilometres > 0 && Number.isFinite(kilometres)) {
              onType(snapToStep(kilometres * 1000, step, least, most))
            }
          }}
        />
        <button
          type="button"
          className={styles.step}
          aria-label={`Bigger ${name}`}
          title={
            value === null
              ? `Give it a ${name}, ${formatKilometres(least)} km across`
              : `Make the ${name} ${step / 1000} km bigger`
          }
          disabled={disabled || (value !== null && value >= most)}
          onClick={() =>
            onStep(value === null ? least : Math.min(most, (Math.floor(value / step) + 1) * step))
          }
        >
          +
        </button>
        {children}
      </div>
    </div>
  )
}
