import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import type { ClubShot } from '../../../server/types/stats'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { meanOf, sampleDeviation } from '../shared/averages'
import { formatRounded, isFigure, shownDate } from '../shared/figures'
import { flightColumns } from '../shared/flight-columns'
import { PageSteps } from '../shared/page-steps'
import shared from '../shared/player.module.css'
import { isCountedShot, pageOfShot } from '../shared/shot-facts'
import { ShotSpread } from '../shared/shot-spread'
import tableStyles from '../shared/shot-table.module.css'
import { useClubShots } from '../shared/stats-queries'
import { swingLengthLabel } from '../shared/swing-length'
import { useShotEditing } from '../shared/use-shot-editing'
import { ClubDispersionChart } from './club-dispersion-chart'
import styles from './club-shots-panel.module.css'
import { isDispersionShot, landingGroups } from './dispersion'

export const clubShotsPageSize = 10

const lieLabels = new Map([
  ['tee', 'Tee'],
  ['fairway', 'Fairway'],
  ['semi_rough', 'Semi-Rough'],
  ['rough', 'Rough'],
  ['deep_rough', 'Deep Rough'],
  ['green', 'Green'],
  ['fringe', 'Fringe'],
  ['tree', 'Tree'],
  ['sand', 'Sand'],
  ['pine_straw', 'Pine Straw'],
  ['cart_path', 'Cart Path'],
  ['water', 'Water'],
  ['concrete', 'Concrete'],
  ['dirt', 'Dirt'],
  ['rocks', 'Rocks'],
  ['wood', 'Wood'],
])

export const lieText = (surface: string | null): string =>
  surface ? (lieLabels.get(surface) ?? surface) : '--'

export function ClubShotsPanel({ clubCode }: { clubCode: string }) {
  const shots = useClubShots(clubCode)
  const { data } = shots
  if (!data) {
    return <ReadState read={shots} loading="Loading shots…" failed="Failed to load shots." />
  }
  if (data.items.length === 0) {
    return <p className={shared.note}>No shots recorded with this club yet.</p>
  }
  return <ClubShots clubCode={clubCode} shots={data.items} />
}

const everyShot = 'all'

function ClubShots({ clubCode, shots }: { clubCode: string; shots: ClubShot[] }) {
  const groups = useMemo(() => {
    const { clusters } = landingGroups(shots.filter(isDispersionShot))
    return clusters.length >= 2 ? clusters : []
  }, [shots])
  const start = { shots, filter: String(groups[0]?.id ?? everyShot), page: 0 }
  const [chosen, choose] = useState(start)
  // Changed shots are grouped anew, and the numbers of the groups may have moved.
  const { filter, page } = chosen.shots === shots ? chosen : start
  const shown: readonly ClubShot[] = useMemo(
    () => groups.find(({ id }) => String(id) === filter)?.shots ?? shots,
    [groups, filter, shots],
  )
  const [highlighted, setHighlighted] = useState<string | null>(null)
  const chip = (id: string, label: string, count: number) => (
    <ShotGroupChip
      key={id}
      active={filter === id}
      count={count}
      label={label}
      onClick={() => choose({ shots, filter: id, page: 0 })}
    />
  )

  return (
    <div className={styles.panel}>
      {groups.length > 0 && (
        <>
          <p className={shared.note}>
            We grouped your shots by landing pattern. Each group probably represents a different
            swing type (full, half, chip, etc.) — pick one to see its dispersion.
          </p>
          <div className={shared.row}>
            {groups.map(({ id, shots: own, medianCarryYards }) =>
              chip(String(id), formatRounded(medianCarryYards, 'y carry'), own.length),
            )}
            {chip(everyShot, 'All shots', shots.length)}
          </div>
        </>
      )}
      <ClubShotsSummary shots={shown} />
      <ClubDispersionChart clubCode={clubCode} shots={shown} highlightShotId={highlighted} />
      <ShotsTable
        shots={shown.slice(page * clubShotsPageSize, (page + 1) * clubShotsPageSize)}
        onEnter={setHighlighted}
        onLeave={id => setHighlighted(current => (current === id ? null : current))}
      />
      <PageSteps
        page={page}
        pageSize={clubShotsPageSize}
        total={shown.length}
        what="shots"
        onPage={next => choose({ shots, filter, page: next })}
      />
    </div>
  )
}

type ShotGroupChipProps = { active: boolean; count: number; label: string; onClick: () => void }

export const ShotGroupChip = ({ active, count, label, onClick }: ShotGroupChipProps) => (
  <button type="button" className={shared.chip} aria-pressed={active} onClick={onClick}>
    {`${label} (${count})`}
  </button>
)

type SummaryShot = Pick<ClubShot, 'ignored' | 'swingLength' | 'rawCarryYards' | 'rawOfflineYards'>

export function ClubShotsSummary({ shots }: { shots: readonly SummaryShot[] }) {
  const counting = shots.filter(isCountedShot)
  const carries = counting.map(shot => shot.rawCarryYards).filter(isFigure)
  const offlines = counting.map(shot => shot.rawOfflineYards).filter(isFigure)
  return (
    <ShotSpread
      count={counting.length}
      avgCarry={meanOf(carries)}
      avgOffline={meanOf(offlines)}
      stdCarry={sampleDeviation(carries)}
      stdOffline={sampleDeviation(offlines)}
    />
  )
}

type ShotsTableProps = {
  shots: readonly ClubShot[]
  onEnter: (shotId: string) => void
  onLeave: (shotId: string) => void
}

function ShotsTable({ shots, onEnter, onLeave }: ShotsTableProps) {
  const { edit, askToDelete, dialogs } = useShotEditing<ClubShot>(({ roundId, isPractice }) => ({
    id: roundId,
    name: isPractice ? 'driving range session' : 'round',
  }))
  return (
    <>
      <Table className={styles.table}>
        <thead>
          <tr>
            <th>Date</th>
            <th>Course</th>
            <th>Lie</th>
            <th>Swing</th>
            {flightColumns.map(({ heading }) => (
              <th key={heading} data-number>
                {heading}
              </th>
            ))}
            <th aria-label="Actions" />
          </tr>
        </thead>
        <tbody>
          {shots.map(shot => (
            <tr
              key={shot.id}
              className={classNames(shot.ignored && shared.ignored)}
              onPointerEnter={() => onEnter(shot.id)}
              onPointerLeave={() => onLeave(shot.id)}
            >
              <td className={shared.figure}>{shownDate(shot.createdAt)}</td>
              <td className={shared.figure}>
                <Link to={pageOfShot(shot)}>
                  {shot.isPractice ? 'Driving Range' : shot.courseName || 'Round'}
                </Link>
              </td>
              <td className={shared.figure}>{lieText(shot.startSurface)}</td>
              <td className={shared.figure}>{swingLengthLabel(shot.swingLength)}</td>
              {flightColumns.map(({ heading, textOf }) => (
                <td key={heading} data-number className={shared.figure}>
                  {textOf(shot)}
                </td>
              ))}
              <td className={tableStyles.actions}>
                <Button size="sm" variant="quiet" onClick={() => edit(shot)}>
                  Edit
                </Button>
                <Button size="sm" variant="quiet" onClick={() => askToDelete(shot)}>
                  Delete
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </Table>
      {dialogs}
    </>
  )
}
