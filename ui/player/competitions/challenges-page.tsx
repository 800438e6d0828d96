import { Fragment, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { CurrentChallenges } from '../../../server/types/challenges'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { classNames } from '../../kit/class-names'
import { drawableSign } from '../../kit/drawable-sign'
import { PageHeader } from '../../kit/page-header'
import { useNow } from '../../kit/use-now'
import { challengeTypeLabel } from '../../play/game-settings/game-settings'
import shared from '../shared/player.module.css'
import { ChallengeLeaderboard } from './challenge-board'
import { ChallengeCard } from './challenge-card'
import { useChallengeStandings, useCurrentChallenges } from './challenge-queries'
import { formatOpensAt } from './challenge-texts'
import styles from './competitions.module.css'
import { SignInNotice } from './sign-in-notice'
import { StandingsTable } from './standings-table'

export function ChallengesPage() {
  const current = useCurrentChallenges()
  const { data } = current
  // For texts that tell how much time is left.
  const now = useNow(true, minuteMs)
  const challenges = data?.challenges ?? []
  const weekly = challenges.filter(({ closesAt }) => closesAt)
  const always = challenges.filter(({ closesAt }) => !closesAt)
  const cards = (some: typeof challenges) => (
    <div className={styles.cards}>
      {some.map(challenge => (
        <ChallengeCard key={challenge.id} challenge={challenge} now={now} />
      ))}
    </div>
  )
  return (
    <Page>
      <PageHeader
        title="Challenges"
        description="Closest to the pin, long drive and distance ladders, on real holes and on the range. Play as many runs as you like; your best one counts."
      />
      <SignInNotice to="play" />
      {!data && <ReadState read={current} failed="The challenges couldn't be loaded." />}
      {data && (
        <section className={shared.section}>
          <h2>This week</h2>
          {weekly.length === 0 && (
            <p className={shared.note}>No weekly challenge is open right now.</p>
          )}
          {cards(weekly)}
        </section>
      )}
      {always.length > 0 && (
        <section className={shared.section}>
          <h2>Always on</h2>
          {cards(always)}
        </section>
      )}
      {data?.upcoming && data.upcoming.length > 0 && <ComingUp upcoming={data.upcoming} />}
      {data?.recent && data.recent.length > 0 && (
        <RecentChallengeResults challenges={data.recent} />
      )}
      {data?.season && <ChallengeSeasonStandings season={data.season} />}
    </Page>
  )
}

const minuteMs = 60_000

type Named = { icon?: string | null; name: string; courseName: string | null }

const NameAndCourse = ({ icon, name, courseName }: Named) => (
  <span>
    {[drawableSign(icon), name].filter(Boolean).join(' ')}{' '}
    <span className={shared.muted}>{`· ${courseName ?? '—'}`}</span>
  </span>
)

function ComingUp({ upcoming }: { upcoming: NonNullable<CurrentChallenges['upcoming']> }) {
  return (
    <section className={shared.section}>
      <h2>Coming up</h2>
      <ul className={classNames(shared.panel, styles.list)}>
        {upcoming.map(challenge => (
          <li key={challenge.id} className={shared.between}>
            <NameAndCourse {...challenge} />
            <span className={shared.muted}>
              {`${challengeTypeLabel(challenge.type)} · opens ${formatOpensAt(challenge.opensAt)}`}
            </span>
          </li>
        ))}
      </ul>
    </section>
  )
}

type RecentChallengeResultsProps = { challenges: NonNullable<CurrentChallenges['recent']> }

export function RecentChallengeResults({ challenges }: RecentChallengeResultsProps) {
  const [openId, open] = useState<string | null>(null)
  return (
    <section className={shared.section}>
      <h2>Recent results</h2>
      <div className={shared.panel}>
        {challenges.map(challenge => {
          const { id, viewer, players, stations } = challenge
          const isOpen = id === openId
          const rank = viewer?.rank
          return (
            <Fragment key={id}>
              <button
                type="button"
                className={styles.result}
                aria-expanded={isOpen}
                onClick={() => open(isOpen ? null : id)}
              >
                <NameAndCourse {...challenge} />
                <span className={shared.muted}>
                  {`${rank ? `you finished #${rank} · ` : ''}${countNoun(players, 'player')}`}
                </span>
              </button>
              {isOpen && <ChallengeLeaderboard challengeId={id} stationCount={stations.length} />}
            </Fragment>
          )
        })}
      </div>
    </section>
  )
}

type ChallengeSeasonStandingsProps = { season: NonNullable<CurrentChallenges['season']> }

export function ChallengeSeasonStandings({ season }: ChallengeSeasonStandingsProps) {
  const standings = useChallengeStandings(season.id)
  return (
    <section className={shared.section}>
      <div>
        <h2>{`Season standings — ${season.name}`}</h2>
        <p className={shared.note}>Points from every weekly challenge that awards them.</p>
      </div>
      {!standings.data ? (
        <ReadState read={standings} failed="The standings couldn't be loaded." />
      ) : (
        <StandingsTable
          rows={standings.data.standings}
          rankOf={({ tied, position }) => `${tied ? 'T' : ''}${position}`}
          played={['Challenges', ({ challenges }) => challenges]}
        />
      )}
    </section>
  )
}
