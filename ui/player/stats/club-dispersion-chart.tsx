import { memo, useMemo } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import { clubChartColour } from '../shared/clubs'
import { atLeastSpan, boundsOf, type YardView, yardView } from '../shared/yard-map'
import {
  HighlightedShot,
  MapPlaceholder,
  ShotMarks,
  SpreadArea,
  SpreadOutline,
  Tee,
  YardMap,
} from '../shared/yard-map-parts'
import styles from './club-dispersion-chart.module.css'
import {
  type DispersionSeries,
  type DispersionShot,
  type DispersionSummary,
  dispersionSummary,
  type FlownShot,
  isDispersionShot,
} from './dispersion'

type ClubDispersionChartProps =
  | { clubCode: string; shots: readonly DispersionShot[]; highlightShotId?: string | null }
  | { series: readonly DispersionSeries[] }

/** One club's shots, or those of several clubs to compare. */
export function ClubDispersionChart(props: ClubDispersionChartProps) {
  return 'series' in props ? <ComparedClubs {...props} /> : <OneClub {...props} />
}

const placeOf = ({ id, rawOfflineYards, rawCarryYards }: FlownShot) => ({
  id,
  x: rawOfflineYards,
  y: -rawCarryYards,
})

const summariesOf = (series: readonly DispersionSeries[]) =>
  series.map(dispersionSummary).filter(summary => summary !== null)

const oneClubBounds = { minX: -10, maxX: 10, minY: -10, maxY: 0 }

function viewOf(summaries: readonly DispersionSummary[], isOneClub: boolean): YardView {
  const shots = summaries.flatMap(({ valid }) => valid)
  const longest = shots.reduce((most, shot) => Math.max(most, shot.rawCarryYards), 0)
  const places = shots.map(placeOf)
  return yardView(
    isOneClub ? boundsOf(places, oneClubBounds) : atLeastSpan(boundsOf(places), 20),
    longest,
  )
}

function OneClub({
  clubCode,
  shots,
  highlightShotId,
}: {
  clubCode: string
  shots: readonly DispersionShot[]
  highlightShotId?: string | null
}) {
  const color = clubChartColour(clubCode)
  const [summary] = useMemo(
    () => summariesOf([{ key: clubCode, label: clubCode, color, marker: 'circle', shots }]),
    [clubCode, color, shots],
  )
  const drawing = useMemo(() => {
    const drawn = summary ? [summary] : []
    return { summaries: drawn, view: viewOf(drawn, true) }
  }, [summary])
  if (!summary) return <MapPlaceholder>No shots with raw flight data yet</MapPlaceholder>
  const highlighted = summary.valid.find(({ id }) => id === highlightShotId)
  return (
    <YardMap view={drawing.view} label="Club shot dispersion">
      <Patterns {...drawing} />
      <HighlightedShot
        at={highlighted && placeOf(highlighted)}
        colour={color}
        view={drawing.view}
      />
      <Tee view={drawing.view} />
    </YardMap>
  )
}

function ComparedClubs({ series }: { series: readonly DispersionSeries[] }) {
  const drawing = useMemo(() => {
    const summaries = summariesOf(series)
    return { summaries, view: viewOf(summaries, false) }
  }, [series])
  if (drawing.summaries.length === 0) {
    return <MapPlaceholder>No shots with raw flight data yet</MapPlaceholder>
  }
  return (
    <figure className={styles.figure}>
      <YardMap
        view={drawing.view}
        label={`Shot dispersion: ${series.map(({ label }) => label).join(' and ')}`}
      >
        <Patterns {...drawing} />
        <Tee view={drawing.view} />
      </YardMap>
      <ul className={styles.legend} aria-label="Map legend">
        {series.map(({ key, label, color, marker, shots }) => (
          <li key={key}>
            <span
              className={styles.marker}
              data-marker={marker}
              style={{ background: color }}
              aria-hidden="true"
            />
            {label}
            <span className={styles.count}>
              {countNoun(shots.filter(isDispersionShot).length, 'shot')}
            </span>
          </li>
        ))}
      </ul>
    </figure>
  )
}

const spreadOf = (summary: DispersionSummary) => ({
  centre: { x: summary.centreOffline, y: -summary.centreCarry },
  offline: summary.sigmaOffline,
  carry: summary.sigmaCarry,
})

const Patterns = memo(function Patterns({
  summaries,
  view,
}: {
  summaries: readonly DispersionSummary[]
  view: YardView
}) {
  return (
    <>
      {summaries.map(summary => (
        <SpreadArea
          key={summary.series.key}
          spread={spreadOf(summary)}
          colour={summary.series.color}
        />
      ))}
      {summaries.map(({ series, valid }) => (
        <ShotMarks
          key={series.key}
          shots={valid.map(placeOf)}
          marker={series.marker}
          colour={series.color}
          view={view}
        />
      ))}
      {summaries.map(summary => (
        <SpreadOutline
          key={summary.series.key}
          spread={spreadOf(summary)}
          colour={summary.series.color}
          dashed={summary.series.marker === 'square'}
          view={view}
        />
      ))}
    </>
  )
})
