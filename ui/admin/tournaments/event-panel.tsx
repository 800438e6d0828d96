/*
 * Shows one opened event: its lifecycle actions on top and, once it is no longer a draft, each
 * division with its round settings and entries. EventPanel gives useLifecycle the server calls to
 * publish, delete and finalize, and LifecycleHead and FailureLine both read the object it returns.
 * Each division gets its own EventEntries, which loads a board and lets an admin disqualify or
 * reinstate its players. Both verdicts share one list of stale queries, while rows disqualified
 * here are also held in local state so that they stay within reach for a reinstatement.
 */
import { useState } from 'react'
import type { AdminEvent, LeaderboardEntry } from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Table } from '../../kit/table'
import { isOut } from '../../player/competitions/tournament-texts'
import tables from '../competitions/competitions.module.css'
import { LifecycleHead, useLifecycle } from '../competitions/lifecycle'
import { ReasonAction, useReason } from '../competitions/reason-action'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { latestOf } from '../shared/latest-of'
import {
  entryOutcome,
  entryPosition,
  entryRounds,
  entryToPar,
  eventWindow,
  roundSpecs,
} from './event-texts'
import {
  staleAfterEventChange,
  staleAfterVerdict,
  useEventEntries,
  useEventSpecs,
} from './tournament-queries'
import styles from './tournaments.module.css'

export function EventPanel({ event }: { event: AdminEvent }) {
  const { id, status, seasonId, closesAt } = event
  const specs = useEventSpecs(id, status === 'draft')
  const life = useLifecycle({
    of: ['Event', id],
    status,
    closesAt,
    stale: staleAfterEventChange(seasonId),
    // Reads the season's events from the server again, because the status in the prop is only as
    // recent as the list that rendered this panel.
    readStatus: async () =>
      latestOf((await tournamentsApi.adminEvents(seasonId)).events, event).status,
    publish: () => tournamentsApi.adminPublishEvent(id),
    remove: () => tournamentsApi.adminDeleteEvent(id),
    finalize: again => tournamentsApi.adminFinalizeEvent(id, again),
  })

  return (
    <div className={tables.panel}>
      <LifecycleHead
        of={life}
        summary={eventWindow(event)}
        tooEarly="Rounds can still finish until six hours after the close"
      />
      <FailureLine of={[life.publish, life.remove, life.finalize]} />
      {status !== 'draft' && !specs.data && (
        <ReadState read={specs} failed="The event's divisions couldn't be loaded." />
      )}
      {status !== 'draft' &&
        specs.data?.divisions.map(division => (
          <section key={division.eventDivisionId} className={styles.division}>
            <div className={styles.divisionHead}>
              <h3 className={admin.subheading}>
                {division.name} <span className={admin.muted}>· {division.teeId} tee</span>
              </h3>
              <span className={admin.muted}>
                {division.rounds.map(round => roundSpecs(division, round)).join(' · ')}
              </span>
            </div>
            <EventEntries eventDivisionId={division.eventDivisionId} />
          </section>
        ))}
    </div>
  )
}

/**
 * The rows are the loaded board plus the entries disqualified since this component mounted that
 * the board doesn't contain. That local list is lost on unmount; from then on only the board
 * decides what is shown.
 */
function EventEntries({ eventDivisionId }: { eventDivisionId: string }) {
  const board = useEventEntries(eventDivisionId)
  const asked = useReason()
  // They sink to the end of the board, which may be past the entries shown here.
  const [disqualified, setDisqualified] = useState<LeaderboardEntry[]>([])
  // The write takes the whole entry, though the server call needs just its id, because onSaved
  // builds the held row from it.
  const disqualify = useWrite({
    write: ({ entry, reason }: { entry: LeaderboardEntry; reason: string }) =>
      tournamentsApi.adminDisqualify(entry.entryId, reason),
    stale: staleAfterVerdict,
    onSaved({ entry }) {
      // The held copy has to look like a disqualified row without waiting for the server: a null
      // position makes entryPosition show a dash, and the changed status is what the action column
      // tests to choose between the two buttons.
      const out = { ...entry, status: 'disqualified', position: null, tied: false, points: null }
      setDisqualified(others => [...others, out])
    },
  })
  const reinstate = useWrite({
    write: (entryId: string) => tournamentsApi.adminReinstate(entryId),
    stale: staleAfterVerdict,
    // The variable of this write is the bare entry id, so every held copy of that entry goes, even
    // if it was disqualified more than once.
    onSaved: back => setDisqualified(all => all.filter(({ entryId }) => entryId !== back)),
  })

  // This return has to stay below the hooks above, which React needs to run in the same order on
  // every render.
  if (!board.data) return <ReadState read={board} failed="The entries couldn't be loaded." />
  const onBoard = new Set(board.data.entries.map(({ entryId }) => entryId))
  // The board's own row wins over the held copy, which keeps the row keys unique and the figures
  // current. With A and B on the board and B and C held, the table shows A, B, C.
  const sunken = disqualified.filter(({ entryId }) => !onBoard.has(entryId))
  const entries = [...board.data.entries, ...sunken]
  if (entries.length === 0) return <p className={admin.muted}>No entries yet.</p>

  // A pending write is matched by entry id, so only the row it concerns is blocked while the
  // others stay usable.
  const action = (entry: LeaderboardEntry) =>
    isOut(entry.status) ? (
      <Button
        size="sm"
        disabled={reinstate.isPending && reinstate.variables === entry.entryId}
        onClick={() => reinstate.mutate(entry.entryId)}
      >
        Reinstate
      </Button>
    ) : (
      <ReasonAction
        label="DQ"
        row={entry.entryId}
        asked={asked}
        isBusy={disqualify.isPending && disqualify.variables.entry.entryId === entry.entryId}
        onConfirm={reason => disqualify.mutate({ entry, reason })}
      />
    )

  return (
    <>
      <Table className={tables.results}>
        <tbody>
          {entries.map(entry => (
            <tr key={entry.entryId}>
              <td data-number className={tables.place}>
                {entryPosition(entry)}
              </td>
              <th scope="row">{entry.displayName}</th>
              <td data-number>{entryToPar(entry)}</td>
              <td data-number>{entryRounds(entry)}</td>
              <td data-number>{entryOutcome(entry)}</td>
              <td className={tables.action}>{action(entry)}</td>
            </tr>
          ))}
        </tbody>
      </Table>
      <FailureLine of={[disqualify, reinstate]} />
    </>
  )
}
