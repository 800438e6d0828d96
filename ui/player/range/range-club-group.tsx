import { Fragment, memo, useCallback, useMemo, useState } from 'react'
import type { RoundShot } from '../../../server/types/rounds'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { PlayClipButtons } from '../clips/play-clip-buttons'
import { SwingMeasurementRow } from '../clips/swing-measurement-row'
import type { ShotSwing } from '../round/hole-shots-table'
import { clubLabelText } from '../shared/bag'
import { formatFixed, formatSigned } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import {
  SelectCheckbox,
  type ShotSelection,
  ShotSelectionToolbar,
  useShotSelection,
} from '../shared/shot-selection'
import { ShotSpread } from '../shared/shot-spread'
import tableStyles from '../shared/shot-table.module.css'
import { useShotEditing } from '../shared/use-shot-editing'
import { ClubDot } from './club-legend-chip'
import { type RangeClub, rangeClubStats } from './range-clubs'
import styles from './range-session.module.css'
import { RangeSessionMap } from './range-session-map'

export const rangeShotColumns = [
  { key: 'shotNumber', heading: '#', textOf: shot => String(shot.shotNumber) },
  {
    key: 'rawCarryYards',
    heading: 'Raw Carry',
    textOf: shot => formatFixed(shot.rawCarryYards, 0, 'y'),
  },
  {
    key: 'rawOfflineYards',
    heading: 'Raw Offline',
    textOf: shot => formatSigned(shot.rawOfflineYards, 1, 'y'),
  },
  { key: 'carryYards', heading: 'Carry', textOf: shot => formatFixed(shot.carryYards, 0, 'y') },
  { key: 'totalYards', heading: 'Total', textOf: shot => formatFixed(shot.totalYards, 0, 'y') },
  {
    key: 'ballSpeed',
    heading: 'Ball Speed',
    textOf: shot => formatFixed(shot.ballSpeed, 1, ' mph'),
  },
  { key: 'totalSpin', heading: 'Spin', textOf: shot => formatFixed(shot.totalSpin, 0, ' rpm') },
  { key: 'vla', heading: 'VLA', textOf: shot => formatFixed(shot.vla, 1, '°') },
  { key: 'hla', heading: 'HLA', textOf: shot => formatSigned(shot.hla, 1, '°') },
] as const satisfies {
  key: keyof RoundShot
  heading: string
  textOf: (shot: RoundShot) => string
}[]

type RangeClubGroupProps = { group: RangeClub; roundId: string; shotSwing: ShotSwing }

export function RangeClubGroup({ group, roundId, shotSwing }: RangeClubGroupProps) {
  const { clubCode, shots } = group
  const name = clubLabelText(clubCode, useBagLabels())
  const [highlighted, setHighlighted] = useState<string | null>(null)
  const { edit, askToDelete, dialogs } = useShotEditing<RoundShot>(() => ({
    id: roundId,
    name: 'practice session',
  }))
  const leave = useCallback(
    (id: string) => setHighlighted(current => (current === id ? null : current)),
    [],
  )
  return (
    <section className={shared.panel} aria-label={name}>
      <header className={styles.club}>
        <h3 className={styles.name}>
          <ClubDot clubCode={clubCode} />
          {name}
        </h3>
        <ClubStats shots={shots} />
      </header>
      <div className={styles.body}>
        <div className={styles.map}>
          <RangeSessionMap shots={shots} highlightClub={clubCode} highlightShotId={highlighted} />
        </div>
        <ShotsTable
          name={name}
          shots={shots}
          roundId={roundId}
          shotSwing={shotSwing}
          onEnter={setHighlighted}
          onLeave={leave}
          onEdit={edit}
          onDelete={askToDelete}
        />
      </div>
      {dialogs}
    </section>
  )
}

function ClubStats({ shots }: { shots: readonly RoundShot[] }) {
  const spread = useMemo(() => rangeClubStats(shots), [shots])
  return <ShotSpread {...spread} />
}

type RowActions = {
  onEnter: (shotId: string) => void
  onLeave: (shotId: string) => void
  onEdit: (shot: RoundShot) => void
  onDelete: (shot: RoundShot) => void
}

type ShotsTableProps = RowActions & {
  name: string
  shots: readonly RoundShot[]
  roundId: string
  shotSwing: ShotSwing
}

/** Apart from the map, which is drawn again whenever a row is pointed at. */
const ShotsTable = memo(function ShotsTable({
  name,
  shots,
  roundId,
  shotSwing,
  ...actions
}: ShotsTableProps) {
  const selection = useShotSelection(roundId, shots)
  return (
    <div className={tableStyles.place}>
      <ShotSelectionToolbar selection={selection} />
      <Table className={tableStyles.table}>
        <thead>
          <tr>
            <th>
              <SelectCheckbox
                checked={selection.allSelected}
                onChange={selection.toggleAll}
                label={selection.allSelected ? 'Unselect every shot' : `Select every ${name} shot`}
              />
            </th>
            {rangeShotColumns.map(({ key, heading }) => (
              <th key={key} data-number={key === 'shotNumber' ? undefined : true}>
                {heading}
              </th>
            ))}
            {shotSwing.showClips && <th>Clip</th>}
            <th aria-label="Actions" />
          </tr>
        </thead>
        <tbody>
          {shots.map(shot => (
            <ShotRows
              key={shot.id}
              shot={shot}
              selection={selection}
              shotSwing={shotSwing}
              {...actions}
            />
          ))}
        </tbody>
      </Table>
    </div>
  )
})

type ShotRowsProps = RowActions & {
  shot: RoundShot
  selection: ShotSelection
  shotSwing: ShotSwing
}

function ShotRows({
  shot,
  selection,
  shotSwing: { clipsByShot, showClips, onPlayClip, swingByShot, inches },
  onEnter,
  onLeave,
  onEdit,
  onDelete,
}: ShotRowsProps) {
  const swing = swingByShot.get(shot.id)
  return (
    <Fragment>
      <tr
        className={classNames(shot.ignored && shared.ignored, swing && tableStyles.measured)}
        onPointerEnter={() => onEnter(shot.id)}
        onPointerLeave={() => onLeave(shot.id)}
      >
        <td>
          <SelectCheckbox
            checked={selection.isSelected(shot.id)}
            onChange={() => selection.toggle(shot.id)}
            label={`Select shot ${shot.shotNumber}`}
          />
        </td>
        {rangeShotColumns.map(({ key, textOf }) => (
          <td
            key={key}
            data-number={key === 'shotNumber' ? undefined : true}
            className={shared.figure}
          >
            {textOf(shot)}
          </td>
        ))}
        {showClips && (
          <td>
            <PlayClipButtons
              clips={clipsByShot.get(shot.id)}
              onPlay={clip => onPlayClip(clip, shot)}
            />
          </td>
        )}
        <td className={tableStyles.actions}>
          <Button
            size="sm"
            variant="quiet"
            title="Change this shot's club or swing length, or discard it from stats"
            onClick={() => onEdit(shot)}
          >
            Edit
          </Button>
          <Button
            size="sm"
            variant="quiet"
            title="Delete this shot from the session"
            onClick={() => onDelete(shot)}
          >
            Delete
          </Button>
        </td>
      </tr>
      {swing && (
        <tr>
          <td colSpan={rangeShotColumns.length + (showClips ? 3 : 2)} className={tableStyles.swing}>
            <SwingMeasurementRow metrics={swing} inches={inches} />
          </td>
        </tr>
      )}
    </Fragment>
  )
}
