/** Skill challenges: runs, boards and season standings, and what administrators make of them. */
import type {
  AdminChallenge,
  Challenge,
  ChallengeBoardRow,
  ChallengeCourseCard,
  ChallengeRun,
  ChallengeStandings,
} from '../../../server/types/challenges'
import { Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import { findDraft, findRow, pageOf } from '../rows'
import type { State } from '../state'
import type { Account } from '../world/accounts'
import { dateOnly } from '../world/calendar'
import { facilities, type StoredChallenge, type StoredRun } from '../world/competitions/challenges'
import { rank, rankSeason } from '../world/competitions/points'
import { findCourse, yardsOf } from '../world/course/course'
import { nameOfPlayer, namesOfCourse, pinBuild } from './tournaments'

const facilityOf = (courseId: string) => facilities.find(({ id }) => id === courseId)

const courseNameOf = (state: State, { courseId }: StoredChallenge) =>
  facilityOf(courseId)?.name ?? namesOfCourse(state, courseId).courseName

/** Every player's best verified run, best first. */
function boardOf(state: State, challenge: StoredChallenge): ChallengeBoardRow[] {
  const worth = ({ score }: StoredRun) => (challenge.type === 'longDrive' ? -score : score)
  const best = new Map<string, StoredRun>()
  for (const run of state.challenges.runs) {
    if (run.challengeId !== challenge.id || run.verdict !== 'verified') continue
    const earlier = best.get(run.userId)
    if (!earlier || worth(run) < worth(earlier)) best.set(run.userId, run)
  }
  const tier = challenge.status === 'final' ? challenge.tier : null
  return rank([...best.values()], worth, tier).map(({ item, rank: place, tied, points }) => ({
    runId: item.id,
    userId: item.userId,
    displayName: nameOfPlayer(state, item.userId),
    rank: place,
    tied,
    score: item.score,
    stations: item.stations,
    points,
  }))
}

function shownChallenge(
  state: State,
  challenge: StoredChallenge,
  account: Account | null,
): Challenge {
  const { windSpeed, windDirection, temperature } = challenge
  const board = boardOf(state, challenge)
  const own = board.find(({ userId }) => userId === account?.id)
  const runs = state.challenges.runs
    .filter(run => run.challengeId === challenge.id && run.userId === account?.id)
    .sort((a, b) => (a.submittedAt ?? '9').localeCompare(b.submittedAt ?? '9'))
  const last = runs.at(-1)
  return {
    ...challenge,
    courseName: courseNameOf(state, challenge),
    courseKind: facilityOf(challenge.courseId) ? 'builtin' : 'directory',
    settings: { windSpeed, windDirection, temperature },
    players: board.length,
    ...(account && {
      viewer: {
        runs: runs.length,
        bestScore: own?.score ?? null,
        rank: own?.rank ?? null,
        lastRun: last ? { verdict: last.verdict, reason: last.reason } : null,
      },
    }),
  }
}

/** Administrators read a far-off year where players read no end at all. */
const adminChallenge = (state: State, challenge: StoredChallenge): AdminChallenge => ({
  ...challenge,
  closesAt: challenge.closesAt ?? '9999-12-31T23:59:59.000Z',
  players: boardOf(state, challenge).length,
})

const numbered = (stations: StoredChallenge['stations']) =>
  stations.map((station, index) => ({ ...station, stationNumber: index + 1 }))

function standings(state: State): ChallengeStandings {
  const results = state.challenges.challenges
    .filter(({ status }) => status === 'final')
    .flatMap(challenge => boardOf(state, challenge))
    .map(({ userId, rank: place, points }) => ({ userId, place, points }))
  return {
    standings: rankSeason(results).map(
      ({ item: { played: challenges, ...sums }, rank: position, tied }) => ({
        ...sums,
        challenges,
        displayName: nameOfPlayer(state, sums.userId),
        position,
        tied,
      }),
    ),
  }
}

function courseCard(state: State, courseId: string | undefined): ChallengeCourseCard {
  const facility = facilityOf(courseId ?? '')
  if (facility) return { kind: 'builtin', title: facility.name, currentBuildId: null, holes: [] }
  const course = findCourse(state, courseId)
  return {
    kind: 'directory',
    title: course.name,
    currentBuildId: state.packages.has(course.id) ? `${course.id.slice(24, 28)}b1d7-now` : null,
    holes: course.holes.map(hole => ({
      number: hole.number,
      par: hole.par,
      tees: course.tees.map(({ name }) => ({ teeId: name, yardage: yardsOf(course, hole, name) })),
    })),
  }
}

const path = '/api/challenges'
const admin = `${path}/admin`

export const challengeRoutes: RouteGroup = {
  everyone: {
    [`GET ${path}/current`]: ({ state, account, query }) => {
      const now = new Date().toISOString()
      const open = state.challenges.challenges.filter(({ isPublic }) => isPublic)
      const shown = (challenge: StoredChallenge) => shownChallenge(state, challenge, account)
      const isOpen = ({ status, opensAt, closesAt }: StoredChallenge) =>
        status === 'published' && opensAt <= now && (!closesAt || closesAt > now)
      const recent = Number(query.get('recent') ?? 0)
      const today = dateOnly(now)
      const season = state.tournaments.seasons.find(
        ({ startsOn = '', endsOn = '' }) => startsOn <= today && endsOn >= today,
      )
      return {
        challenges: open.filter(isOpen).map(shown),
        ...(query.get('upcoming') && {
          upcoming: open
            .filter(({ status, opensAt }) => status === 'published' && opensAt > now)
            .map(shown),
        }),
        ...(recent > 0 && {
          recent: open
            .filter(({ status }) => status === 'final')
            .slice(0, recent)
            .map(shown),
        }),
        season: season ? { id: season.id, name: season.name } : null,
      }
    },
    [`GET ${path}/:id/leaderboard`]: ({ state, params, account, query }) => {
      const challenge = findRow(state.challenges.challenges, params.id, 'Challenge')
      const board = boardOf(state, challenge)
      const { items: entries, total } = pageOf(board, query)
      return {
        total,
        final: challenge.status === 'final',
        entries,
        viewerEntry: board.find(({ userId }) => userId === account?.id) ?? null,
      }
    },
    [`GET ${path}/seasons/:id/standings`]: ({ state }) => standings(state),
  },

  signedIn: {
    [`POST ${path}/:id/runs`]: ({ state, params, account }) => {
      const challenge = findRow(state.challenges.challenges, params.id, 'Challenge')
      const run: StoredRun = {
        id: state.nextId('run'),
        challengeId: challenge.id,
        userId: account.id,
        submittedAt: null,
        score: 0,
        stations: challenge.stations.map(() => null),
        verdict: null,
        reason: null,
        detail: null,
        roundId: null,
      }
      state.challenges.runs.push(run)
      return { runId: run.id, courseId: challenge.courseId }
    },
    // No reply tells of them.
    [`PUT ${path}/:id/favourite`]: () => undefined,
    [`DELETE ${path}/:id/favourite`]: () => undefined,
  },

  admin: {
    [`GET ${admin}`]: ({ state }) => ({
      challenges: state.challenges.challenges
        .map(one => adminChallenge(state, one))
        .sort((a, b) => b.opensAt.localeCompare(a.opensAt)),
    }),
    [`GET ${admin}/facilities`]: () => ({ facilities }),
    [`GET ${admin}/courses/:id/card`]: ({ state, params }) => courseCard(state, params.id),
    [`POST ${admin}`]: ({ state, body }) => {
      if (!body?.name) throw new Refusal(400, 'The challenge needs a name', 'bad_request')
      const challenge: StoredChallenge = {
        ...body,
        stations: numbered(body.stations ?? []),
        id: state.nextId('challenge'),
        status: 'draft',
        courseVersionId: null,
      }
      state.challenges.challenges.unshift(challenge)
      return adminChallenge(state, challenge)
    },
    [`PUT ${admin}/:id`]: ({ state, params, body }) => {
      const challenge = findRow(state.challenges.challenges, params.id, 'Challenge')
      if (challenge.status !== 'draft' && body.stations) {
        throw new Refusal(409, 'Players may already have runs on it', 'challenge_published')
      }
      const { id } = challenge
      const stations = numbered(body.stations ?? challenge.stations)
      return adminChallenge(state, Object.assign(challenge, body, { id, stations }))
    },
    [`DELETE ${admin}/:id`]: ({ state, params }) => {
      const { challenges } = state.challenges
      challenges.splice(challenges.indexOf(findDraft(challenges, params.id, 'Challenge')), 1)
    },
    [`POST ${admin}/:id/publish`]: ({ state, params, body }) => {
      const challenge = findDraft(state.challenges.challenges, params.id, 'Challenge')
      if (!facilityOf(challenge.courseId)) {
        challenge.courseVersionId = pinBuild(state, challenge.courseId, body?.courseVersionId)
      }
      challenge.status = 'published'
    },
    [`POST ${admin}/:id/finalize`]: ({ state, params }) => {
      findRow(state.challenges.challenges, params.id, 'Challenge').status = 'final'
    },
    [`POST ${admin}/:id/duplicate`]: ({ state, params, body }) => {
      const { challenges } = state.challenges
      const copy: StoredChallenge = {
        ...findRow(challenges, params.id, 'Challenge'),
        ...body,
        id: state.nextId('challenge'),
        status: 'draft',
        courseVersionId: null,
      }
      challenges.unshift(copy)
      return adminChallenge(state, copy)
    },
    [`GET ${admin}/:id/runs`]: ({ state, params, query }): { runs: ChallengeRun[] } => ({
      runs: state.challenges.runs
        .filter(({ challengeId }) => challengeId === params.id)
        .sort((a, b) => (b.submittedAt ?? '9').localeCompare(a.submittedAt ?? '9'))
        .slice(0, Number(query.get('limit') ?? 50))
        .map(({ id, challengeId: _, userId, stations: __, ...run }) => ({
          ...run,
          runId: id,
          displayName: nameOfPlayer(state, userId),
        })),
    }),
    [`POST ${admin}/runs/:id/reject`]: ({ state, params, body }) => {
      const run = findRow(state.challenges.runs, params.id, 'Run')
      Object.assign(run, { verdict: 'rejected', reason: body.reason, detail: null })
    },
    [`POST ${admin}/runs/:id/reinstate`]: ({ state, params }) => {
      const run = findRow(state.challenges.runs, params.id, 'Run')
      Object.assign(run, { verdict: 'verified', reason: null, detail: null })
    },
  },
}
