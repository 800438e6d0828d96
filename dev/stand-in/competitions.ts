/** Tournaments and challenges: what players enter, and what administrators set up. */
import type { Account } from './accounts'
import { Refusal, type RouteGroup } from './routing'
import { editing, findRow } from './rows'
import type { Row, State } from './state'
import { type Course, findCourse } from './world/course/course'

export type CompetitionState = {
  seasons: Row[]
  setups: Row[]
  divisions: Row[]
  events: Row[]
  /** Of players in the divisions of events. */
  entries: (Row & { divisionId: string; userId: string; rounds: object[] })[]
  challenges: Row[]
  runs: (Row & { challengeId: string; userId: string; score: number })[]
  favourites: Set<string>
}

const open = { opensAt: '2026-01-01T00:00:00.000Z', closesAt: '2099-01-01T00:00:00.000Z' }

export const seedCompetitions = (course: Course): CompetitionState => ({
  seasons: [{ id: 'season-1', name: 'Season 2026', year: 2026 }],
  setups: [
    {
      id: 'setup-1',
      name: 'Tour',
      presetId: 'preset-1',
      teeRule: 'furthest',
      teeTargetYards: null,
    },
  ],
  divisions: [
    {
      id: 'division-1',
      seasonId: 'season-1',
      branch: 'tour',
      name: 'Open',
      sortOrder: 0,
      minIndex: null,
      setupId: 'setup-1',
    },
  ],
  events: [
    {
      id: 'event-1',
      seasonId: 'season-1',
      branch: 'tour',
      tier: 'standard',
      name: 'Teskmouth Classic',
      roundCount: 1,
      directoryCourseId: course.id,
      ...open,
      rounds: [{ roundNumber: 1, pinSelectionMode: null, windDirection: null, windSpeed: null }],
      status: 'published',
    },
  ],
  entries: [],
  challenges: [
    {
      id: 'challenge-1',
      name: 'Closest on the second',
      icon: null,
      description: 'Three balls at the par 3.',
      type: 'closestToPin',
      tier: 'standard',
      isPublic: true,
      verified: false,
      courseId: course.id,
      ...open,
      status: 'published',
      courseVersionId: null,
      windSpeed: 'calm',
      windDirection: 'north',
      temperature: 18,
      altitudeFeet: null,
      greenStimp: 10,
      greenFirmness: 'normal',
      fairwayFirmness: 'normal',
      lockClub: false,
      forcedClub: null,
      targetToleranceYards: 0,
      measureTotalDistance: false,
      fairwayWidthYards: null,
      greenWidthYards: null,
      greenDepthYards: null,
      stations: [
        {
          stationNumber: 1,
          attempts: 3,
          holeNumber: 2,
          teeId: 'White',
          pinDay: 'thursday',
          distanceYards: null,
          greenWidthYards: null,
          greenDepthYards: null,
          fairwayWidthYards: null,
          targetYards: null,
        },
      ],
    },
  ],
  runs: [{ id: 'run-1', challengeId: 'challenge-1', userId: 'player-2', score: 4.2 }],
  favourites: new Set(),
})

const nameOf = (state: State, userId: string) =>
  state.accounts.find(({ id }) => id === userId)?.displayName ?? 'A player'

/** The name of a course in the directory; other courses are built into the game. */
const courseNames = (state: State, id: unknown) => {
  const course = state.courses.find(one => one.id === id)
  return { courseName: course?.name ?? null, clubName: course?.club.name ?? null }
}

const isRunning = ({ status, opensAt, closesAt }: Row, now = new Date().toISOString()) =>
  status === 'published' && String(opensAt) <= now && (!closesAt || String(closesAt) > now)
const isUpcoming = ({ status, opensAt }: Row) =>
  status === 'published' && String(opensAt) > new Date().toISOString()

/** A division of a season takes part in each event of its branch. */
const divisionsOf = ({ competitions }: State, event: Row) =>
  competitions.divisions
    .filter(({ seasonId, branch }) => seasonId === event.seasonId && branch === event.branch)
    .map(division => ({ ...division, eventDivisionId: `${event.id}.${division.id}` }) as Row)

/** What a round leaves to its division is missing from it. */
const withoutNulls = (round: object) =>
  Object.fromEntries(Object.entries(round).filter(([, value]) => value !== null))

function shownEvent(state: State, event: Row, account: Account | null) {
  return {
    ...event,
    ...courseNames(state, event.directoryCourseId),
    rounds: ((event.rounds ?? []) as object[]).map(withoutNulls),
    divisions: divisionsOf(state, event).map(({ eventDivisionId, name, minIndex }) => {
      const entry = state.competitions.entries.find(
        ({ divisionId, userId }) => divisionId === eventDivisionId && userId === account?.id,
      )
      return {
        eventDivisionId,
        name,
        teeId: 'White',
        minIndex,
        eligibility: { eligible: account !== null, reason: account ? null : 'signedOut' },
        ...(entry && { entry: { entryId: entry.id, status: entry.status, rounds: entry.rounds } }),
      }
    }),
  }
}

const handicap = { handicapIndex: 8.4, holesToEstablish: 0, seasonLow: 7.9, roundsCounted: 2 }
const handicaps = { tour: handicap, autoPutt: handicap }

function leaderboardEntry(state: State, entry: Row) {
  return {
    entryId: entry.id,
    userId: entry.userId,
    displayName: nameOf(state, String(entry.userId)),
    status: entry.status,
    position: null,
    tied: false,
    toPar: 0,
    strokes: 0,
    roundsCompleted: 0,
    points: null,
    rounds: [],
  }
}

const rankedRuns = (state: State, challengeId: string | undefined) =>
  state.competitions.runs
    .filter(run => run.challengeId === challengeId && run.verdict !== 'rejected')
    .sort((a, b) => a.score - b.score)
    .map((run, index) => ({
      runId: run.id,
      userId: run.userId,
      displayName: nameOf(state, run.userId),
      rank: index + 1,
      tied: false,
      score: run.score,
      stations: [run.score],
      points: null,
    }))

function shownChallenge(state: State, challenge: Row, account: Account | null) {
  const { windSpeed, windDirection, temperature } = challenge
  const board = rankedRuns(state, challenge.id)
  const own = board.find(({ userId }) => userId === account?.id)
  return {
    ...challenge,
    ...courseNames(state, challenge.courseId),
    courseKind: 'directory',
    settings: { windSpeed, windDirection, temperature },
    players: new Set(board.map(({ userId }) => userId)).size,
    ...(account && {
      viewer: {
        runs: own ? 1 : 0,
        bestScore: own?.score ?? null,
        rank: own?.rank ?? null,
        lastRun: null,
      },
    }),
  }
}

function setStatus(row: Row, status: string) {
  row.status = status
}

const tournaments = '/api/tournaments'
const challenges = '/api/challenges'

export const competitionRoutes: RouteGroup = {
  everyone: {
    'GET /api/settings-presets': () => ({
      presets: [
        { id: 'preset-1', name: 'Standard', ranked: true, settings: { greenStimp: 10 } },
        { id: 'preset-2', name: 'Relaxed', ranked: false, settings: { greenStimp: 8 } },
      ],
    }),
    [`GET ${tournaments}/current`]: ({ state, account, query }) => {
      const { events } = state.competitions
      const shown = (event: Row) => shownEvent(state, event, account)
      return {
        events: events.filter(event => isRunning(event)).map(shown),
        ...(query.get('upcoming') && { upcoming: events.filter(isUpcoming).map(shown) }),
      }
    },
    [`GET ${tournaments}/events/:id`]: ({ state, params, account }) =>
      shownEvent(state, findRow(state.competitions.events, params.id, 'Event'), account),
    [`GET ${tournaments}/event-divisions/:id/leaderboard`]: ({ state, params, account }) => {
      const entries = state.competitions.entries
        .filter(({ divisionId }) => divisionId === params.id)
        .map(entry => leaderboardEntry(state, entry))
      return {
        total: entries.length,
        entries,
        viewerEntry: entries.find(({ userId }) => userId === account?.id) ?? null,
        roundCount: 1,
        final: false,
        roundCards: [],
      }
    },
    [`GET ${tournaments}/seasons/:id/standings`]: ({ state, params, query }) => ({
      divisions: state.competitions.divisions
        .filter(({ seasonId, branch }) => seasonId === params.id && branch === query.get('branch'))
        .map(({ id, name }) => ({ divisionId: id, divisionName: name, entries: [] })),
    }),
    [`GET ${tournaments}/players/:id`]: () => handicaps,

    [`GET ${challenges}/current`]: ({ state, account, query }) => {
      const { challenges: all, seasons } = state.competitions
      const shown = (challenge: Row) => shownChallenge(state, challenge, account)
      return {
        challenges: all.filter(one => isRunning(one)).map(shown),
        ...(query.get('upcoming') && { upcoming: all.filter(isUpcoming).map(shown) }),
        ...(query.get('recent') && {
          recent: all.filter(({ status }) => status === 'final').map(shown),
        }),
        season: seasons[0] ?? null,
      }
    },
    [`GET ${challenges}/:id/leaderboard`]: ({ state, params, account, query }) => {
      const challenge = findRow(state.competitions.challenges, params.id, 'Challenge')
      const board = rankedRuns(state, challenge.id)
      const start = Number(query.get('offset') ?? 0)
      return {
        total: board.length,
        final: challenge.status === 'final',
        entries: board.slice(start, start + Number(query.get('limit') ?? 25)),
        viewerEntry: board.find(({ userId }) => userId === account?.id) ?? null,
      }
    },
    [`GET ${challenges}/seasons/:id/standings`]: () => ({ standings: [] }),
  },

  signedIn: {
    [`GET ${tournaments}/handicap`]: () => handicaps,
    [`POST ${tournaments}/event-divisions/:id/entries`]: ({ state, params, account }) => {
      const { entries } = state.competitions
      const [eventId, divisionId] = params.id!.split('.')
      findRow(state.competitions.events, eventId, 'Event')
      findRow(state.competitions.divisions, divisionId, 'Division')
      if (entries.some(one => one.divisionId === params.id && one.userId === account.id)) {
        throw new Refusal(409, 'You have entered already', 'already_entered')
      }
      const entry = { divisionId: params.id!, userId: account.id, status: 'entered', rounds: [] }
      entries.push({ id: state.nextId('entry'), ...entry })
      return entries.at(-1)
    },
    [`POST ${tournaments}/entries/:id/rounds`]: ({ state, params }) => {
      const entry = findRow(state.competitions.entries, params.id, 'Entry')
      const event = findRow(
        state.competitions.events,
        String(entry.divisionId).split('.')[0],
        'Event',
      )
      const roundId = state.nextId('round')
      entry.rounds = [{ roundNumber: 1, roundId, verdict: null, strokes: null, toPar: null }]
      return { roundId, directoryCourseId: event.directoryCourseId }
    },
    [`POST ${challenges}/:id/runs`]: ({ state, params }) => {
      const { courseId } = findRow(state.competitions.challenges, params.id, 'Challenge')
      return { runId: state.nextId('run'), courseId }
    },
    [`PUT ${challenges}/:id/favourite`]: ({ state, params, account }) => {
      state.competitions.favourites.add(`${account.id} ${params.id}`)
    },
    [`DELETE ${challenges}/:id/favourite`]: ({ state, params, account }) => {
      state.competitions.favourites.delete(`${account.id} ${params.id}`)
    },
  },

  admin: {
    [`GET ${tournaments}/admin/seasons`]: ({ state }) => ({ seasons: state.competitions.seasons }),
    ...editing(`${tournaments}/admin/seasons`, 'season', state => state.competitions.seasons),
    [`GET ${tournaments}/admin/setups`]: ({ state }) => ({ setups: state.competitions.setups }),
    ...editing(`${tournaments}/admin/setups`, 'setup', state => state.competitions.setups),
    [`GET ${tournaments}/admin/seasons/:id/divisions`]: ({ state, params }) => ({
      divisions: state.competitions.divisions.filter(({ seasonId }) => seasonId === params.id),
    }),
    ...editing(`${tournaments}/admin/divisions`, 'division', state => state.competitions.divisions),
    [`GET ${tournaments}/admin/seasons/:id/events`]: ({ state, params }) => ({
      events: state.competitions.events
        .filter(({ seasonId }) => seasonId === params.id)
        .map(event => ({ ...event, ...courseNames(state, event.directoryCourseId) })),
    }),
    ...editing(`${tournaments}/admin/events`, 'event', state => state.competitions.events, {
      status: 'draft',
    }),
    [`POST ${tournaments}/admin/events/:id/publish`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.events, params.id, 'Event'), 'published'),
    [`POST ${tournaments}/admin/events/:id/finalize`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.events, params.id, 'Event'), 'final'),
    [`GET ${tournaments}/admin/events/:id/specs`]: ({ state, params }) => {
      const event = findRow(state.competitions.events, params.id, 'Event')
      return {
        divisions: divisionsOf(state, event).map(({ eventDivisionId, name }) => ({
          eventDivisionId,
          name,
          teeId: 'White',
          rounds: [{ roundNumber: 1, teeId: 'White', settings: {} }],
        })),
      }
    },
    [`POST ${tournaments}/admin/entries/:id/disqualify`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.entries, params.id, 'Entry'), 'disqualified'),
    [`POST ${tournaments}/admin/entries/:id/reinstate`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.entries, params.id, 'Entry'), 'entered'),

    [`GET ${challenges}/admin`]: ({ state }) => ({
      challenges: state.competitions.challenges.map(one => ({
        ...one,
        players: rankedRuns(state, one.id).length,
      })),
    }),
    [`GET ${challenges}/admin/facilities`]: () => ({
      facilities: [{ id: 'range', name: 'Driving range' }],
    }),
    [`GET ${challenges}/admin/courses/:id/card`]: ({ state, params }) => {
      const course = findCourse(state, params.id)
      return {
        kind: 'directory',
        title: course.name,
        currentBuildId: null,
        holes: course.holes.map(({ number, par, yardages }) => ({
          number,
          par,
          tees: [{ teeId: 'White', yardage: yardages.White }],
        })),
      }
    },
    ...editing(`${challenges}/admin`, 'challenge', state => state.competitions.challenges, {
      status: 'draft',
      courseVersionId: null,
    }),
    [`POST ${challenges}/admin/:id/publish`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.challenges, params.id, 'Challenge'), 'published'),
    [`POST ${challenges}/admin/:id/finalize`]: ({ state, params }) =>
      setStatus(findRow(state.competitions.challenges, params.id, 'Challenge'), 'final'),
    [`POST ${challenges}/admin/:id/duplicate`]: ({ state, params, body }) => {
      const { challenges: all } = state.competitions
      const original = findRow(all, params.id, 'Challenge')
      all.push({ ...original, ...body, id: state.nextId('challenge'), status: 'draft' })
      return all.at(-1)
    },
    [`GET ${challenges}/admin/:id/runs`]: ({ state, params }) => ({
      runs: state.competitions.runs
        .filter(({ challengeId }) => challengeId === params.id)
        .map(run => ({
          runId: run.id,
          submittedAt: '2026-06-14T18:00:00.000Z',
          displayName: nameOf(state, run.userId),
          score: run.score,
          verdict: run.verdict ?? 'verified',
          roundId: null,
          reason: run.reason ?? null,
          detail: null,
        })),
    }),
    [`POST ${challenges}/admin/runs/:id/reject`]: ({ state, params, body }) => {
      const run = findRow(state.competitions.runs, params.id, 'Run')
      Object.assign(run, { verdict: 'rejected', reason: body.reason })
    },
    [`POST ${challenges}/admin/runs/:id/reinstate`]: ({ state, params }) => {
      const run = findRow(state.competitions.runs, params.id, 'Run')
      Object.assign(run, { verdict: 'verified', reason: null })
    },
  },
}
