import { useMemo } from 'react'
import { parseLocaleNumber } from '../../../course/locale-number'
import type { CourseGeometry } from '../../../server/types/directory'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import { HelpPopover } from '../../map/help-popover'
import type { ViewerArea } from '../viewer-area'
import { AutoSizeButton } from './auto-size-button'
import { footprintHelpTexts } from './footprint-help-texts'
import {
  type FootprintSide,
  fitFootprintToGolf,
  footprintSides,
  longestSide,
  matchesFit,
  minFootprintSide,
  resizeFootprint,
  sideStep,
} from './footprint-plan'
import styles from './size-rows.module.css'
import { TypedSizeField } from './typed-size-field'
import type { DraftedFootprint } from './use-drafted-footprint'
import { areaOfFootprint } from './use-framed-area'

type Props = {
  footprint: DraftedFootprint
  /** The golf that it is fitted to. */
  features: readonly CourseGeometry['features'][number][]
  holes: readonly LayoutHole[] | undefined
  /** Has the map frame another area. */
  goTo: (key: string, area: ViewerArea) => void
  /** Side by side, where the page has the width. */
  wide?: boolean
}

/** The numbers of a footprint: how wide and long it is, and where its middle lies. */
export function FootprintPlanEditor({ footprint, features, holes, goTo, wide }: Props) {
  const { plan, resting, movable, setPlan, moveTo } = footprint
  const fit = useMemo(
    () => fitFootprintToGolf(features, movable, holes),
    [features, movable, holes],
  )
  const applyFit = () => {
    if (!fit) return
    const { center, innerMeters, outerMeters } = fit
    const key = `auto:${center.lat},${center.lon},${innerMeters}`
    goTo(key, areaOfFootprint(center, outerMeters))
    setPlan(fit)
  }
  const resize = (side: FootprintSide, metres: number) => {
    if (movable) setPlan(resizeFootprint(movable, side, metres))
  }
  const typeCentre = (typed: Partial<LatLon>) => {
    if (!resting) return
    const center = { ...resting.center, ...typed }
    goTo(`typed:${center.lat},${center.lon}`, areaOfFootprint(center, resting.outerMeters))
    moveTo(center)
  }

  const sides = plan && footprintSides(plan)
  return (
    <div className={wide ? styles.wide : styles.rows} data-tour="footprint-size">
      <FootprintSideField side="width" sides={sides} onResize={resize}>
        <AutoSizeButton
          what="footprint"
          isAuto={!!plan && !!fit && matchesFit(plan, fit)}
          disabled={!fit}
          title={
            fit
              ? 'Size the footprint round every hole and centre it on them'
              : "Auto needs the course's holes or golf mapped to fit the footprint to"
          }
          onAuto={applyFit}
        />
      </FootprintSideField>
      <FootprintSideField side="length" sides={sides} onResize={resize} />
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
            onChange={lat => typeCentre({ lat })}
          />
          <FootprintCentreField
            label="Longitude"
            limit={180}
            value={plan?.center.lon}
            onChange={lon => typeCentre({ lon })}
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
  onResize: (side: FootprintSide, metres: number) => void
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
