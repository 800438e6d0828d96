import { parseLocaleNumber } from '../../../course/locale-number'
import type { LatLon } from '../../../server/types/place'
import { HelpPopover } from '../../map/help-popover'
import { AutoSizeButton } from './auto-size-button'
import { footprintHelpTexts } from './footprint-help-texts'
import {
  type FootprintPlan,
  type FootprintSide,
  footprintSides,
  longestSide,
  minFootprintSide,
  sideStep,
} from './footprint-plan'
import styles from './size-rows.module.css'
import { TypedSizeField } from './typed-size-field'

type Props = {
  plan: FootprintPlan | null
  onResize: (side: FootprintSide, metres: number) => void
  onCentre: (to: Partial<LatLon>) => void
  onAuto: () => void
  isAuto: boolean
  canAuto: boolean
  /** Side by side, where the page has the width. */
  wide?: boolean
}

/** The numbers of a footprint: how wide and long it is, and where its middle lies. */
export function FootprintPlanEditor({ plan, onResize, onCentre, wide, ...auto }: Props) {
  const { canAuto, isAuto, onAuto } = auto
  const sides = plan && footprintSides(plan)
  const autoTitle = canAuto
    ? 'Size the footprint round every hole and centre it on them'
    : "Auto needs the course's holes or golf mapped to fit the footprint to"
  return (
    <div className={wide ? styles.wide : styles.rows} data-tour="footprint-size">
      <FootprintSideField side="width" sides={sides} onResize={onResize}>
        <AutoSizeButton
          what="footprint"
          isAuto={isAuto}
          disabled={!canAuto}
          title={autoTitle}
          onAuto={onAuto}
        />
      </FootprintSideField>
      <FootprintSideField side="length" sides={sides} onResize={onResize} />
      <div className={styles.row} data-tour="footprint-centre">
        <span className={styles.heading}>
          Centre <small>(lat, lon)</small>
          <HelpPopover title="Centre">{footprintHelpTexts.centre}</HelpPopover>
        </span>
        <div className={styles.controls}>
          <FootprintCentreField
            label="Latitude"
            limit={90}
            value={plan?.center.lat}
            onChange={lat => onCentre({ lat })}
          />
          <FootprintCentreField
            label="Longitude"
            limit={180}
            value={plan?.center.lon}
            onChange={lon => onCentre({ lon })}
          />
        </div>
      </div>
    </div>
  )
}

const sideWords = {
  width: { label: 'Width', direction: 'east to west' },
  length: { label: 'Length', direction: 'north to south' },
} as const satisfies Record<FootprintSide, object>

function FootprintSideField(props: {
  side: FootprintSide
  sides: Record<FootprintSide, number> | null
  onResize: Props['onResize']
  children?: React.ReactNode
}) {
  const { side, sides, onResize, children } = props
  const { label, direction } = sideWords[side]
  const metres = sides?.[side] ?? 0
  const least = minFootprintSide(sides?.[side === 'width' ? 'length' : 'width'] ?? 0)
  return (
    <div className={styles.row}>
      <span className={styles.heading}>
        {label} <small>(m, {direction})</small>
        <HelpPopover title={label}>{footprintHelpTexts[side]}</HelpPopover>
      </span>
      <div className={styles.controls}>
        <button
          type="button"
          className={styles.step}
          aria-label={`Shorter ${side}`}
          title={`Make the footprint 100 m shorter ${direction}`}
          disabled={!sides || metres <= least}
          onClick={() => onResize(side, (Math.ceil(metres / sideStep) - 1) * sideStep)}
        >
          −
        </button>
        <TypedSizeField
          aria-label={`${label} in metres`}
          placeholder={`${label} (m)`}
          title={`The footprint's ${side}, ${direction}, in metres: every hole has to fit inside it`}
          disabled={!sides}
          shown={sides ? String(metres) : ''}
          onCommit={text => {
            // No side is 4.2 m long: here "4,200" can only mean thousands.
            const typed = parseLocaleNumber(text.replace(/^(\d\d?)[,.\s](\d{3})$/, '$1$2'))
            if (typed > 0 && Number.isFinite(typed)) onResize(side, typed)
          }}
        />
        <button
          type="button"
          className={styles.step}
          aria-label={`Longer ${side}`}
          title={`Make the footprint 100 m longer ${direction}`}
          disabled={!sides || metres >= longestSide}
          onClick={() => onResize(side, (Math.floor(metres / sideStep) + 1) * sideStep)}
        >
          +
        </button>
        {children}
      </div>
    </div>
  )
}

function FootprintCentreField(props: {
  label: string
  limit: number
  value: number | undefined
  onChange: (degrees: number) => void
}) {
  const { label, limit, onChange } = props
  // Stored footprints may carry the noise of their computation.
  const value = props.value === undefined ? undefined : Number(props.value.toFixed(6))
  return (
    <TypedSizeField
      aria-label={label}
      placeholder={label}
      title={`The footprint's centre: its ${label.toLowerCase()} in degrees, from -${limit} to ${limit}`}
      disabled={value === undefined}
      shown={value === undefined ? '' : String(value)}
      onCommit={text => {
        const typed = parseLocaleNumber(text)
        if (text !== '' && Math.abs(typed) <= limit && typed !== value) onChange(typed)
      }}
    />
  )
}
