import { golfTagColour } from '../../../course/catalogs/surfaces/shape-colours'
import { footprintColours } from '../footprint/footprint-colours'
import styles from './map-notes.module.css'
import { ownFilesFallShort } from './survey-coverage'

type Props = {
  holesOutside: number
  isOffSurveys: boolean
  isOwnSurvey: boolean
  /** Missing while that is not known. */
  isMapped: boolean | undefined
  holes: number
  hasHorizon: boolean
  hasCoverage: boolean
  isMoved: boolean
}

/** What lies over the footprint's map: its warnings, hints and legend. */
export function MapNotes(props: Props) {
  const { holesOutside, isMapped, holes, hasHorizon, hasCoverage, isMoved } = props
  return (
    <>
      <div className={styles.warnings}>
        {holesOutside > 0 && (
          <p role="status">
            {`${holesOutside} mapped hole${holesOutside === 1 ? '' : 's'} reach outside the square — what is outside is not built.`}
          </p>
        )}
        {props.isOffSurveys && (
          <p role="status">
            {props.isOwnSurvey
              ? ownFilesFallShort
              : 'The canvas has moved off the surveys found for it — search again before building, or the ground will have holes in it.'}
          </p>
        )}
      </div>
      <p className={styles.hints}>
        <span>
          <b>Tap</b> or drag its centre to move the footprint
        </span>
        <span>
          <b>Drag</b> pan
        </span>
        <span>
          <b>+ −</b> to zoom
        </span>
      </p>
      {isMapped ? (
        <ul className={styles.legend} aria-label="Legend">
          <LegendEntry colour={footprintColours.footprint} label="Footprint" />
          <LegendEntry colour={footprintColours.surroundings} label="Surroundings" />
          {hasHorizon && <LegendEntry colour={footprintColours.horizon} label="Horizon" />}
          <LegendEntry
            dashed
            colour="#ffffff"
            label={`Holes, back tee to aim point to green${holes > 0 ? ` (${holes})` : ''}`}
          />
          <LegendEntry colour={golfTagColour('green')} label="Greens" />
          <LegendEntry colour={golfTagColour('fairway')} label="Fairways" />
          <LegendEntry colour={golfTagColour('bunker')} label="Bunkers" />
          <LegendEntry colour={golfTagColour('water_hazard')} label="Water" />
          {hasCoverage && <LegendEntry colour={footprintColours.surveys} label="Survey tiles" />}
          {isMoved && <LegendEntry dashed colour={footprintColours.saved} label="Saved canvas" />}
        </ul>
      ) : (
        isMapped === false && (
          <p className={styles.legend}>
            Nothing is mapped here, so there is nothing to fit the canvas against — the squares are
            all this map can show.
          </p>
        )
      )}
    </>
  )
}

function LegendEntry(props: { colour: string; label: string; dashed?: boolean }) {
  const { colour, label, dashed } = props
  return (
    <li>
      <i
        aria-hidden
        data-dashed={dashed}
        style={dashed ? { borderColor: colour } : { background: colour }}
      />
      {label}
    </li>
  )
}
