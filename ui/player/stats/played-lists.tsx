import type { UseQueryResult } from '@tanstack/react-query'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { Link } from 'react-router'
import type { Page, RoundSummary } from '../../../server/types/stats'
import { ReadState } from '../../frame/read-state'
import { useReadPage } from '../../frame/use-read-page'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { formatAndScoring } from '../../play/game-settings/game-settings'
import {
  countsTowardIndexText,
  handicapExclusionText,
  handicapStatusText,
  notCountedText,
} from '../../play/game-settings/handicap-texts'
import { shownDate } from '../shared/figures'
import { LinkRow } from '../shared/link-row'
import { RoundBadge } from '../shared/live-badge'
import { PageSteps } from '../shared/page-steps'
import shared from '../shared/player.module.css'
import { useDrivingRangeSessions, useRoundsSummary } from '../shared/stats-queries'
import { useListInView } from '../shared/use-list-in-view'
import styles from './played-lists.module.css'

export const statsPageSize = 20

export type PendingDelete = { id: string; label: string; kind: 'round' | 'session' }

type ListProps = { onDelete: (doomed: PendingDelete) => void }

type Paged<Item> = (limit: number, offset: number) => UseQueryResult<Page<Item>>

type ListWords = { loading: string; failed: string; none: string }

function useListPage<Item>(usePaged: Paged<Item>, { none, ...words }: ListWords) {
  const [page, onPage] = useState(0)
  const read = usePaged(statsPageSize, page * statsPageSize)
  const { data } = read
  const { total } = useReadPage(read)
  // While the next page loads, and if it fails, the buttons to turn pages stay where they are.
  const panel = useRef<HTMLDivElement>(null)
  const [height, keepHeight] = useState<number>()
  function turnTo(next: number) {
    keepHeight(panel.current?.offsetHeight)
    onPage(next)
  }
  useListInView(panel, data ? page : null)
  const lastPage = Math.max(0, Math.ceil(total / statsPageSize) - 1)
  // The only row of the last page was deleted.
  if (total > 0 && page > lastPage) onPage(lastPage)
  return {
    items: data?.items ?? [],
    placeholder: data ? data.items.length === 0 && none : <ReadState read={read} {...words} />,
    place: { panel, height },
    pager: <PageSteps page={page} pageSize={statsPageSize} total={total} onPage={turnTo} />,
  }
}

type ColumnHead = [heading: string, isNumber?: boolean]

type PlayedTableProps = {
  title: string
  columns: readonly ColumnHead[]
  /** Stands in the table while it has no rows. */
  placeholder: ReactNode
  place: { panel: RefObject<HTMLDivElement | null>; height?: number }
  children: ReactNode
  footer: ReactNode
}

function PlayedTable({ title, columns, placeholder, place, children, footer }: PlayedTableProps) {
  return (
    <section className={shared.section}>
      <h2>{title}</h2>
      <div
        ref={place.panel}
        className={classNames(shared.panel, styles.list)}
        style={{ minHeight: placeholder ? place.height : undefined }}
      >
        <Table aria-label={title}>
          <thead>
            <tr>
              {columns.map(([heading, isNumber]) => (
                <th key={heading} data-number={isNumber}>
                  {heading}
                  {heading === 'Diff' && <span className={styles.starPlace} />}
                </th>
              ))}
              <th aria-label="Actions" />
            </tr>
          </thead>
          <tbody>
            {placeholder ? (
              <tr>
                <td colSpan={columns.length + 1} className={shared.empty}>
                  {placeholder}
                </td>
              </tr>
            ) : (
              children
            )}
          </tbody>
        </Table>
        {footer}
      </div>
    </section>
  )
}

function DateCell({
  to,
  played,
}: {
  to: string
  played: { startedAt: string; completedAt: string | null; abandoned?: boolean }
}) {
  return (
    <td>
      <span className={styles.date}>
        <Link to={to}>{shownDate(played.startedAt)}</Link>
        <RoundBadge {...played} />
      </span>
    </td>
  )
}

const DeleteCell = ({ what, onClick }: { what: string; onClick: () => void }) => (
  <td className={styles.action}>
    <Button size="sm" variant="quiet" onClick={onClick} title={`Delete ${what}`}>
      Delete
    </Button>
  </td>
)

const roundColumns: ColumnHead[] = [
  ['Date'],
  ['Course'],
  ['Format'],
  ['Score', true],
  ['Holes', true],
  ['GIR', true],
  ['FIR', true],
  ['Putts', true],
  ['Diff', true],
]

export function RoundsList({ onDelete }: ListProps) {
  const { items, pager, ...list } = useListPage(useRoundsSummary, {
    loading: 'Loading rounds...',
    failed: "Your rounds couldn't be loaded.",
    none: 'No rounds yet',
  })
  return (
    <PlayedTable
      title="Rounds"
      columns={roundColumns}
      {...list}
      footer={
        <>
          {items.some(({ countsTowardIndex }) => countsTowardIndex) && (
            <p className={shared.subtle}>
              <span className={styles.star}>★</span> Counts toward your Handicap Index
            </p>
          )}
          {pager}
        </>
      }
    >
      {items.map(round => {
        const to = `/app/rounds/${round.id}`
        const label = `the ${round.courseName || 'round'} on ${shownDate(round.startedAt)}`
        return (
          <LinkRow key={round.id} to={to}>
            <DateCell to={to} played={round} />
            <td>{round.courseName || 'Unknown'}</td>
            <td className={shared.muted}>
              {formatAndScoring(round.gameFormat, round.scoringType)}
            </td>
            <td data-number className={styles.score}>
              {round.totalScore ?? '--'}
            </td>
            <td data-number>{round.holesPlayed ?? '--'}</td>
            <td data-number>{round.girCount ?? '--'}</td>
            <td data-number>{round.firCount ?? '--'}</td>
            <td data-number>{round.totalPutts ?? '--'}</td>
            <DifferentialCell round={round} />
            <DeleteCell
              what={label}
              onClick={() => onDelete({ id: round.id, label, kind: 'round' })}
            />
          </LinkRow>
        )
      })}
    </PlayedTable>
  )
}

function DifferentialCell({ round }: { round: RoundSummary }) {
  const { differential, handicapExclusion, countsTowardIndex } = round
  if (typeof differential !== 'number') {
    const status = handicapStatusText(handicapExclusion)
    return (
      <td data-number>
        {status === '--' ? (
          status
        ) : (
          <span className={styles.reason} title={handicapExclusionText(handicapExclusion)}>
            {status}
          </span>
        )}
      </td>
    )
  }
  return (
    <td data-number title={countsTowardIndex ? countsTowardIndexText : notCountedText}>
      {differential.toFixed(1)}
      {/* Keeps its place in every row, so that the digits stand below each other. */}
      <span className={styles.starPlace}>
        {countsTowardIndex && (
          <span className={styles.star} role="img" aria-label={countsTowardIndexText}>
            ★
          </span>
        )}
      </span>
    </td>
  )
}

const sessionColumns: ColumnHead[] = [['Date'], ['Course'], ['Shots', true], ['Clubs Used']]

export function PracticeSessions({ onDelete }: ListProps) {
  const { items, pager, ...list } = useListPage(useDrivingRangeSessions, {
    loading: 'Loading sessions...',
    failed: "Your practice sessions couldn't be loaded.",
    none: 'No practice sessions yet',
  })
  return (
    <PlayedTable title="Practice Sessions" columns={sessionColumns} {...list} footer={pager}>
      {items.map(session => {
        const to = `/app/range-sessions/${session.id}`
        const label = `the practice session from ${shownDate(session.startedAt)}`
        return (
          <LinkRow key={session.id} to={to}>
            <DateCell to={to} played={session} />
            <td>{session.courseName || 'Driving Range'}</td>
            <td data-number>{session.shotCount ?? '--'}</td>
            <td className={shared.muted}>{clubsUsedText(session.clubsUsed)}</td>
            <DeleteCell
              what={label}
              onClick={() => onDelete({ id: session.id, label, kind: 'session' })}
            />
          </LinkRow>
        )
      })}
    </PlayedTable>
  )
}

/** Some servers send how many there were, or a text. */
export const clubsUsedText = (clubs: string[] | string | number): string =>
  Array.isArray(clubs) ? clubs.join(', ') : String(clubs ?? '')
