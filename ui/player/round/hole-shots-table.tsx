/*
 * Renders the shots of one hole as table rows, with strokes gained, flags and editing. The column
 * list opens with club and lie, which need text handling, goes on with the fixed measured figures
 * and ends with strokes gained, looked up by shot id. The two distance texts are exported so that
 * their choice between yards and feet can be used and tested by themselves.
 */
import type { RoundShot } from '../../../server/types/rounds'
import { Badge } from '../../kit/badge'
import { clubLabelText } from '../shared/bag'
import { type Figure, formatFixed, formatRounded, formatSigned, isFigure } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { type ShotColumn, type ShotSwing, ShotTable } from '../shared/shot-table'
import styles from '../shared/shot-table.module.css'
import { useShotEditing } from '../shared/use-shot-editing'
import type { StrokesGainedByShot } from './strokes-gained'

/** `semi_rough` reads "Semi Rough". */
const lieWords = (surface: string | null) =>
  surface ? surface.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase()) : '--'

/**
 * An unknown distance takes the yards branch whatever the flag says, so nothing absent is
 * multiplied. Half a yard in feet is 1.5, told as "2 ft".
 */
const yardsOrFeet = (yards: Figure, inFeet: boolean) =>
  isFigure(yards) && inFeet ? formatRounded(3 * yards, ' ft') : formatRounded(yards, ' yds')

/**
 * An absent distance counts as 1 in the comparison, so it isn't taken for a short one. Zero is
 * short.
 */
export const toPinText = ({ distanceToPin, isPutt }: RoundShot): string =>
  yardsOrFeet(distanceToPin, isPutt || (distanceToPin ?? 1) < 1)

export const remainingText = ({ distanceToPinAfter }: RoundShot): string =>
  yardsOrFeet(distanceToPinAfter, (distanceToPinAfter ?? 1) < 1)

const figures: readonly ShotColumn[] = [
  { heading: 'To Pin', textOf: toPinText },
  { heading: 'Remaining', textOf: remainingText },
  { heading: 'Carry', textOf: shot => formatRounded(shot.carryYards, ' yds') },
  { heading: 'Total', textOf: shot => formatRounded(shot.totalYards, ' yds') },
  { heading: 'Speed', textOf: shot => formatFixed(shot.ballSpeed, 1, ' mph') },
  { heading: 'VLA', textOf: shot => formatFixed(shot.vla, 1, '°') },
  { heading: 'HLA', textOf: shot => formatFixed(shot.hla, 1, '°') },
  { heading: 'Spin', textOf: shot => formatRounded(shot.totalSpin) },
]

type HoleShotsTableProps = ShotSwing & {
  shots: readonly RoundShot[]
  sgMap: StrokesGainedByShot
  roundId: string
}

export function HoleShotsTable({ shots, sgMap, roundId, ...shotSwing }: HoleShotsTableProps) {
  const labels = useBagLabels()
  const { edit, dialogs } = useShotEditing<RoundShot>(() => ({ id: roundId, name: 'round' }))
  // Has to stay below both hooks, since React needs them to run in the same order on each render.
  if (shots.length === 0) return null
  return (
    <>
      <ShotTable
        roundId={roundId}
        shots={shots}
        eachShot="shot on this hole"
        columns={[
          { heading: 'Club', isText: true, textOf: shot => clubLabelText(shot.clubUsed, labels) },
          { heading: 'Lie', isText: true, textOf: shot => lieWords(shot.startSurface) },
          ...figures,
          {
            heading: 'SG',
            title: 'Strokes gained',
            // A shot with no entry in the map passes undefined on, which is shown as a dash.
            textOf: shot => <StrokesGained value={sgMap.get(shot.id)?.value} />,
          },
        ]}
        tagsOf={shot => <ShotTags shot={shot} />}
        shotSwing={shotSwing}
        onEdit={edit}
      />
      {dialogs}
    </>
  )
}

const penaltyNames = new Map([
  ['ob', 'OB'],
  ['water', 'Water'],
])

function ShotTags({ shot }: { shot: RoundShot }) {
  const tags = [
    shot.isMulligan && '(M)',
    shot.isMock && '(mock)',
    shot.ignored && '(ignored)',
    shot.isAuto && '(auto)',
  ].filter(Boolean)
  // A penalty keeps the span alive even with no words in it, for the badge.
  if (tags.length === 0 && !shot.penaltyType) return null
  return (
    <span className={styles.tags}>
      {tags.join(' ')}
      {shot.penaltyType && (
        <Badge tone="danger">{penaltyNames.get(shot.penaltyType) ?? 'Lateral'}</Badge>
      )}
    </span>
  )
}

function StrokesGained({ value }: { value: number | undefined }) {
  // Tests for undefined, not falsiness: a gain of exactly 0 is a result, and gets the success
  // colour.
  if (value === undefined) return '--'
  return (
    <span className={value >= 0 ? shared.success : shared.danger}>{formatSigned(value, 2)}</span>
  )
}
