import { Fragment } from 'react'
import type { RoundShot } from '../../../server/types/rounds'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { PlayClipButtons } from '../clips/play-clip-buttons'
import type { ClipsByShot, ShotClip } from '../clips/shot-clips'
import { SwingMeasurementRow } from '../clips/swing-measurement-row'
import { clubLabelText } from '../shared/bag'
import { type Figure, formatFixed, formatRounded, formatSigned, isFigure } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import type { SwingsByShot } from '../shared/round-queries'
import { SelectCheckbox, ShotSelectionToolbar, useShotSelection } from '../shared/shot-selection'
import styles from '../shared/shot-table.module.css'
import { useShotEditing } from '../shared/use-shot-editing'
import type { StrokesGainedByShot } from './strokes-gained'

/** What tables of shots show of the cameras' work. */
export type ShotSwing = {
  clipsByShot: ClipsByShot
  /** Some shot of the round has a clip. */
  showClips: boolean
  onPlayClip: (clip: ShotClip, shot: RoundShot) => void
  swingByShot: SwingsByShot
  /** Lengths in inches. */
  inches: boolean
}

type HoleShotsTableProps = ShotSwing & {
  shots: readonly RoundShot[]
  sgMap: StrokesGainedByShot
  roundId: string
}

/** `semi_rough` reads "Semi Rough". */
const lieWords = (surface: string | null) =>
  surface ? surface.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase()) : '--'

const yardsOrFeet = (yards: Figure, inFeet: boolean) =>
  isFigure(yards) && inFeet ? formatRounded(3 * yards, ' ft') : formatRounded(yards, ' yds')

export const toPinText = ({ distanceToPin, isPutt }: RoundShot): string =>
  yardsOrFeet(distanceToPin, isPutt || (distanceToPin ?? 1) < 1)

export const remainingText = ({ distanceToPinAfter }: RoundShot): string =>
  yardsOrFeet(distanceToPinAfter, (distanceToPinAfter ?? 1) < 1)

const columns: readonly [heading: string, textOf: (shot: RoundShot) => string][] = [
  ['To Pin', toPinText],
  ['Remaining', remainingText],
  ['Carry', shot => formatRounded(shot.carryYards, ' yds')],
  ['Total', shot => formatRounded(shot.totalYards, ' yds')],
  ['Speed', shot => formatFixed(shot.ballSpeed, 1, ' mph')],
  ['VLA', shot => formatFixed(shot.vla, 1, '°')],
  ['HLA', shot => formatFixed(shot.hla, 1, '°')],
  ['Spin', shot => formatRounded(shot.totalSpin)],
]

export function HoleShotsTable(props: HoleShotsTableProps) {
  return props.shots.length === 0 ? null : <ShotsTable {...props} />
}

function ShotsTable({
  shots,
  sgMap,
  roundId,
  clipsByShot,
  showClips,
  onPlayClip,
  swingByShot,
  inches,
}: HoleShotsTableProps) {
  const labels = useBagLabels()
  const selection = useShotSelection(roundId, shots)
  const { edit, dialogs } = useShotEditing<RoundShot>(() => ({ id: roundId, name: 'round' }))
  return (
    <div className={styles.place}>
      <ShotSelectionToolbar selection={selection} />
      <Table className={styles.table}>
        <thead>
          <tr>
            <th>
              <SelectCheckbox
                checked={selection.allSelected}
                onChange={selection.toggleAll}
                label={
                  selection.allSelected ? 'Unselect every shot' : 'Select every shot on this hole'
                }
              />
            </th>
            <th>#</th>
            <th>Club</th>
            <th>Lie</th>
            {columns.map(([heading]) => (
              <th key={heading} data-number>
                {heading}
              </th>
            ))}
            <th data-number title="Strokes gained">
              SG
            </th>
            {showClips && <th>Clip</th>}
            <th aria-label="Actions" />
          </tr>
        </thead>
        <tbody>
          {shots.map(shot => {
            const swing = swingByShot.get(shot.id)
            return (
              <Fragment key={shot.id}>
                <tr
                  className={classNames(
                    (shot.isMulligan || shot.ignored) && shared.ignored,
                    swing && styles.measured,
                  )}
                >
                  <td>
                    <SelectCheckbox
                      checked={selection.isSelected(shot.id)}
                      onChange={() => selection.toggle(shot.id)}
                      label={`Select shot ${shot.shotNumber}`}
                    />
                  </td>
                  <td>
                    <span className={shared.figure}>{shot.shotNumber}</span>
                    <ShotTags shot={shot} />
                  </td>
                  <td className={shared.figure}>{clubLabelText(shot.clubUsed, labels)}</td>
                  <td className={shared.figure}>{lieWords(shot.startSurface)}</td>
                  {columns.map(([heading, textOf]) => (
                    <td key={heading} data-number className={shared.figure}>
                      {textOf(shot)}
                    </td>
                  ))}
                  <td data-number className={shared.figure}>
                    <StrokesGained value={sgMap.get(shot.id)?.value} />
                  </td>
                  {showClips && (
                    <td>
                      <PlayClipButtons
                        clips={clipsByShot.get(shot.id)}
                        onPlay={clip => onPlayClip(clip, shot)}
                      />
                    </td>
                  )}
                  <td className={styles.actions}>
                    <Button
                      size="sm"
                      variant="quiet"
                      title="Change this shot's club or swing length, or discard it from stats"
                      onClick={() => edit(shot)}
                    >
                      Edit
                    </Button>
                  </td>
                </tr>
                {swing && (
                  <tr>
                    <td colSpan={columns.length + (showClips ? 7 : 6)} className={styles.swing}>
                      <SwingMeasurementRow metrics={swing} inches={inches} />
                    </td>
                  </tr>
                )}
              </Fragment>
            )
          })}
        </tbody>
      </Table>
      {dialogs}
    </div>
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
  if (value === undefined) return '--'
  return (
    <span className={value >= 0 ? shared.success : shared.danger}>{formatSigned(value, 2)}</span>
  )
}
