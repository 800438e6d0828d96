/*
 * Lists a season's events in a table whose rows open to the event's panel, with the form for a new
 * event below. SchedulePanel owns the query and the id of the open row; ScheduleRow only renders
 * one event and reports toggles back up. The form sits outside the table and gets just the season
 * id, so it can be used while the list is loading, empty or failed. The table itself changes once
 * the query has new data.
 */
import { useState } from 'react'
import type { AdminEvent } from '../../../server/types/tournaments'
import { ReadState } from '../../frame/read-state'
import { Card } from '../../kit/card'
import { Table } from '../../kit/table'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { tourBranchLabels, venueName } from '../../player/competitions/tournament-texts'
import tables from '../competitions/competitions.module.css'
import { OpeningRow, RowToggle } from '../competitions/opening-row'
import { StatusBadge } from '../competitions/status-badge'
import { shortDayUtc } from '../competitions/weeks'
import admin from '../shared/admin.module.css'
import { EventPanel } from './event-panel'
import { NewEventForm } from './new-event-form'
import { useSeasonEvents } from './tournament-queries'

/**
 * The names follow the order of the cells in ScheduleRow, and their count sets the width of both
 * the placeholder row and the opened panel. A cell added there needs a name here. The header
 * aligns "Rounds" as a number by comparing this very text, so renaming it means changing that
 * comparison too.
 */
const columns = ['Week', 'Event', 'Branch', 'Venue', 'Rounds', 'Status']

export function SchedulePanel({ seasonId }: { seasonId: string }) {
  const events = useSeasonEvents(seasonId)
  // Holding a single id means at most one row is open: opening another closes the first, and
  // toggling the open one sets null. An id that is no longer in the list simply matches no row.
  const [openId, setOpenId] = useState<string | null>(null)
  // Empty both for a season without events and while there is no data. The placeholder row tells
  // the two apart by looking at the data again, so "Nothing scheduled" appears only after a
  // successful read.
  const list = events.data?.events ?? []

  return (
    <Card
      title="Schedule"
      description="One event per branch per week, Monday to Sunday UTC. Publishing pins the course's current runtime build for the whole week and resolves each division's tee on it; a draft is invisible to players. The rollover job finalizes events six hours after they close."
    >
      <Table className={tables.rows}>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={column} data-number={column === 'Rounds' || undefined}>
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {list.map(event => (
            <ScheduleRow
              key={event.id}
              event={event}
              isOpen={event.id === openId}
              onToggle={() => setOpenId(open => (open === event.id ? null : event.id))}
            />
          ))}
          {list.length === 0 && (
            <tr>
              <td colSpan={columns.length} className={admin.muted}>
                {events.data ? (
                  'Nothing scheduled.'
                ) : (
                  <ReadState read={events} failed="The schedule couldn't be loaded." />
                )}
              </td>
            </tr>
          )}
        </tbody>
      </Table>
      <NewEventForm seasonId={seasonId} />
    </Card>
  )
}

type RowProps = { event: AdminEvent; isOpen: boolean; onToggle: () => void }

/**
 * Renders the cells in the order of the column names and hands EventPanel over as the content to
 * open. A branch without a label shows its stored value, so an unknown one still reads as
 * something.
 */
function ScheduleRow({ event, isOpen, onToggle }: RowProps) {
  return (
    <OpeningRow
      isOpen={isOpen}
      onToggle={onToggle}
      columns={columns.length}
      panel={<EventPanel event={event} />}
    >
      <td className={admin.nowrap}>{shortDayUtc(event.opensAt)}</td>
      <td>
        <RowToggle isOpen={isOpen}>{event.name}</RowToggle>{' '}
        <span className={admin.muted}>{humanizeValue(event.tier)}</span>
      </td>
      <td className={admin.nowrap}>{tourBranchLabels[event.branch] ?? event.branch}</td>
      <td>{venueName(event)}</td>
      <td data-number>{event.roundCount}</td>
      <td>
        <StatusBadge status={event.status} />
      </td>
    </OpeningRow>
  )
}
