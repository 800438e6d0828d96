import { memo, useMemo } from 'react'
import type { RoundShot } from '../../../server/types/rounds'
import { meanOf, sampleDeviation } from '../shared/averages'
import { clubChartColour } from '../shared/clubs'
import { isFigure } from '../shared/figures'
import { groupBy } from '../shared/group-by'
import { boundsOf, type Landing, type YardView, yardView } from '../shared/yard-map'
import {
  HighlightedShot,
  MapPlaceholder,
  ShotMarks,
  SpreadArea,
  SpreadOutline,
  Tee,
  YardMap,
} from '../shared/yard-map-parts'
import { isRangeShot, unknownClub } from './range-clubs'

type RangeSessionMapProps = {
  shots: readonly RoundShot[]
  /** The others fade. */
  highlightClub?: string | null
  highlightShotId?: string | null
}

type LandedShot = Landing & { id: string; clubCode: string }

const start = { minX: -10, maxX: 10, minY: -10, maxY: 10 }

export function RangeSessionMap({
  shots,
  highlightClub = null,
  highlightShotId = null,
}: RangeSessionMapProps) {
  const { landed, clubs, view } = useMemo(() => {
    const drawn = landedShots(shots)
    const byClub = groupBy(drawn, ({ clubCode }) => clubCode)
    const longest = drawn.reduce((most, { y }) => Math.max(most, -y), 0)
    return {
      landed: drawn,
      clubs: [...byClub].sort(([a], [b]) => (a < b ? -1 : 1)),
      view: yardView(boundsOf(drawn, start), longest),
    }
  }, [shots])
  if (landed.length === 0) return <MapPlaceholder>No shot data for this session</MapPlaceholder>
  const highlighted = landed.find(({ id }) => id === highlightShotId)
  return (
    <YardMap view={view} label="Driving range session map">
      {clubs.map(([clubCode, own]) => (
        <ClubPattern
          key={clubCode}
          clubCode={clubCode}
          shots={own}
          view={view}
          isFaded={highlightClub !== null && highlightClub !== clubCode}
        />
      ))}
      <Tee view={view} />
      <HighlightedShot
        at={highlighted}
        colour={clubChartColour(highlighted?.clubCode)}
        view={view}
      />
    </YardMap>
  )
}

const landedShots = (shots: readonly RoundShot[]): LandedShot[] =>
  shots.flatMap(shot => {
    const { id, ignored, carryYards, offlineYards, clubUsed } = shot
    if (ignored || !isRangeShot(shot) || !isFigure(carryYards) || !isFigure(offlineYards)) return []
    return [{ id, clubCode: clubUsed || unknownClub, x: offlineYards, y: -carryYards }]
  })

type ClubPatternProps = {
  clubCode: string
  shots: readonly LandedShot[]
  view: YardView
  isFaded: boolean
}

const ClubPattern = memo(function ClubPattern({
  clubCode,
  shots,
  view,
  isFaded,
}: ClubPatternProps) {
  const colour = clubChartColour(clubCode)
  const xs = shots.map(({ x }) => x)
  const ys = shots.map(({ y }) => y)
  const spread = {
    centre: { x: meanOf(xs)!, y: meanOf(ys)! },
    offline: sampleDeviation(xs) ?? 0,
    carry: sampleDeviation(ys) ?? 0,
  }
  return (
    <g opacity={isFaded ? 0.15 : undefined}>
      <SpreadArea spread={spread} colour={colour} />
      <ShotMarks shots={shots} colour={colour} view={view} />
      <SpreadOutline spread={spread} colour={colour} view={view} />
    </g>
  )
})
