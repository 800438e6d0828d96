import type { TournamentBranch, TournamentEvent } from '../../../server/types/tournaments'
import { useAuth } from '../../frame/auth-provider'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { useVisitState } from '../../frame/use-visit-state'
import { PageHeader } from '../../kit/page-header'
import { Tabs } from '../../kit/tabs'
import { shownMoment } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './competitions.module.css'
import { DivisionCard } from './division-card'
import { HandicapTile, hasHandicapHoles } from './handicap-tile'
import { SeasonStandings } from './season-standings'
import { SignInNotice } from './sign-in-notice'
import { useCurrentTournaments, useTournamentHandicaps } from './tournament-queries'
import {
  branchBlurbs,
  eventTierLabels,
  roundCountText,
  roundsLine,
  tourBranches,
  tourBranchLabels,
  venueName,
} from './tournament-texts'

export function TournamentsPage() {
  const [branch, setBranch] = useVisitState<TournamentBranch>('tournaments', 'tour')
  return (
    <Page>
      <PageHeader
        title="Tournaments"
        description="A new event every week, Monday to Sunday. Play your rounds whenever you like; each one counts once it's started."
        actions={<OwnHandicaps />}
      />
      <Tabs
        label="Kind of event"
        value={branch}
        onChange={setBranch}
        tabs={tourBranches.map(id => ({
          id,
          label: tourBranchLabels[id],
          content: <Branch branch={id} />,
        }))}
      />
    </Page>
  )
}

function OwnHandicaps() {
  const { isAuthenticated } = useAuth()
  const { data } = useTournamentHandicaps()
  if (!isAuthenticated || !data) return null
  return (
    <>
      <HandicapTile label="Tournament Handicap" record={data.tour} />
      {hasHandicapHoles(data.autoPutt) && (
        <HandicapTile label="Auto-putt Handicap" record={data.autoPutt} />
      )}
    </>
  )
}

function Branch({ branch }: { branch: TournamentBranch }) {
  const current = useCurrentTournaments()
  const { data } = current
  const events = data?.events ?? []
  const upcoming = data?.upcoming ?? []
  const ofBranch = (all: TournamentEvent[]) => all.filter(event => event.branch === branch)
  const open = ofBranch(events)
  const seasonId = (events[0] ?? upcoming[0])?.seasonId
  return (
    <div className={shared.page}>
      <p className={shared.note}>{branchBlurbs[branch]}</p>
      <SignInNotice to="register" />
      {!data && <ReadState read={current} failed="The events couldn't be loaded." />}
      {data && open.length === 0 && (
        <p className={shared.note}>{`No ${tourBranchLabels[branch]} event is open this week.`}</p>
      )}
      {open.map(event => (
        <EventSection key={event.id} event={event} />
      ))}
      <ComingUp events={ofBranch(upcoming)} />
      {seasonId && <SeasonStandings key={branch} seasonId={seasonId} branch={branch} />}
    </div>
  )
}

export function EventSection({ event }: { event: TournamentEvent }) {
  return (
    <section className={shared.panel}>
      <header className={styles.head}>
        <div>
          <h2>{event.name}</h2>
          <p className={styles.subline}>{venueName(event)}</p>
        </div>
        <div className={styles.right}>
          <p>{`${roundCountText(event.roundCount)} · closes ${shownMoment(event.closesAt)}`}</p>
          <p className={styles.subline}>{roundsLine(event)}</p>
        </div>
      </header>
      {event.divisions.map(division => (
        <DivisionCard key={division.eventDivisionId} event={event} division={division} />
      ))}
    </section>
  )
}

function ComingUp({ events }: { events: TournamentEvent[] }) {
  if (events.length === 0) return null
  return (
    <section className={shared.section}>
      <h2>Coming up</h2>
      <ul className={`${shared.panel} ${styles.list}`}>
        {events.map(event => (
          <li key={event.id} className={shared.between}>
            <span>
              {event.name} <span className={shared.muted}>{`· ${venueName(event)}`}</span>
            </span>
            <span className={shared.muted}>
              {`${eventTierLabels[event.tier]} · ${roundCountText(event.roundCount)} · opens ${shownMoment(event.opensAt)}`}
            </span>
          </li>
        ))}
      </ul>
    </section>
  )
}
