/** Weekly tournaments: what players enter, and what administrators set up. */
import { parseHexColor } from '../../../course/layout/holes/tee-colors'
import type {
  Division,
  EventSpecs,
  Leaderboard,
  LeaderboardEntry,
  SeasonStandings,
  TournamentCard,
  TournamentEvent,
  TournamentHandicaps,
} from '../../../server/types/tournaments'
import { Refusal } from '../refusal'
import type { Call, RouteGroup, Routes } from '../routing'
import { checkedRecord, findDraft, findRow, pageOf } from '../rows'
import type { State } from '../state'
import type { Account } from '../world/accounts'
import { rank, rankSeason } from '../world/competitions/points'
import {
  type StoredEntry,
  type StoredEvent,
  settingsPresets,
} from '../world/competitions/tournaments'
import { type Course, findCourse, yardsOf } from '../world/course/course'
import { people } from '../world/players/people'

export const nameOfPlayer = ({ accounts }: State, userId: string) =>
  [...accounts, ...people].find(({ id }) => id === userId)?.displayName ?? 'A player'

/** Names of a course that somebody may have taken out of the directory since. */
export const namesOfCourse = ({ courses }: State, courseId: string) => {
  const course = courses.find(({ id }) => id === courseId)
  return { courseName: course?.name ?? 'A former course', clubName: course?.club.name ?? '' }
}

const idOf = (event: { id: string }, division: { id: string }) => `${event.id}.${division.id}`

/** A division of a season takes part in each event of its branch. */
const divisionsOf = ({ tournaments }: State, { seasonId, branch }: StoredEvent) =>
  tournaments.divisions.filter(one => one.seasonId === seasonId && one.branch === branch)

function eventAndDivision({ tournaments }: State, eventDivisionId: string | undefined) {
  const [eventId, divisionId] = (eventDivisionId ?? '').split('.')
  return {
    event: findRow(tournaments.events, eventId, 'Event'),
    division: findRow(tournaments.divisions, divisionId, 'Division'),
  }
}

const indexes = new Map([['player-1', 5.2]])

function handicapsOf(userId: string | undefined): TournamentHandicaps {
  const index = indexes.get(userId ?? '') ?? people.find(({ id }) => id === userId)?.handicap
  const none = { handicapIndex: null, holesToEstablish: 54, seasonLow: null, roundsCounted: 0 }
  if (index === undefined) return { tour: none, autoPutt: none }
  const seasonLow = Math.round((index - 0.7) * 10) / 10
  return {
    tour: { handicapIndex: index, holesToEstablish: 0, seasonLow, roundsCounted: 9 },
    autoPutt: { ...none, holesToEstablish: 18, roundsCounted: 2 },
  }
}

function eligibilityOf({ minIndex }: Division, account: Account | null) {
  if (!account) return { eligible: false, reason: 'signed_out' }
  if (minIndex === null) return { eligible: true, reason: null }
  const { handicapIndex } = handicapsOf(account.id).tour
  if (handicapIndex === null) return { eligible: false, reason: 'no_tournament_handicap' }
  return handicapIndex >= minIndex
    ? { eligible: true, reason: null }
    : { eligible: false, reason: 'index_too_low' }
}

/** The tee that the division's setup picks on a course. */
function teeOf({ tournaments, courses }: State, courseId: string, { setupId }: Division): string {
  const { teeRule, teeTargetYards } = findRow(tournaments.setups, setupId, 'Setup')
  if (teeRule === 'par3') return 'Par 3'
  const course = courses.find(({ id }) => id === courseId)
  if (!course) return 'White'
  const wanted = teeRule === 'targetYards' ? (teeTargetYards ?? 0) : 10_000
  const missedBy = ({ name }: { name: string }) =>
    Math.abs(course.holes.reduce((sum, hole) => sum + yardsOf(course, hole, name), -wanted))
  return course.tees.toSorted((a, b) => missedBy(a) - missedBy(b))[0]?.name ?? 'White'
}

const withoutNulls = <Item extends object>(item: Item) =>
  Object.fromEntries(Object.entries(item).filter(([, value]) => value !== null)) as {
    [Key in keyof Item]: NonNullable<Item[Key]>
  }

function shownEvent(state: State, event: StoredEvent, account: Account | null): TournamentEvent {
  return {
    ...event,
    ...namesOfCourse(state, event.directoryCourseId),
    rounds: event.rounds.map(round => ({
      ...withoutNulls(round),
      ...(round.directoryCourseId && {
        courseName: namesOfCourse(state, round.directoryCourseId).courseName,
      }),
    })),
    divisions: divisionsOf(state, event).map(division => {
      const entry = state.tournaments.entries.find(
        one => one.eventDivisionId === idOf(event, division) && one.userId === account?.id,
      )
      const teeId = teeOf(state, event.directoryCourseId, division)
      const roundTees = event.rounds.map(({ roundNumber, directoryCourseId }) => ({
        roundNumber,
        teeId: teeOf(state, directoryCourseId ?? event.directoryCourseId, division),
      }))
      return {
        eventDivisionId: idOf(event, division),
        name: division.name,
        teeId,
        ...(roundTees.some(round => round.teeId !== teeId) && { roundTees }),
        minIndex: division.minIndex,
        eligibility: eligibilityOf(division, account),
        ...(entry && {
          entry: {
            entryId: entry.id,
            status: entry.status,
            rounds: entry.rounds.map(({ holes: _, ...round }) => round),
          },
        }),
      }
    }),
  }
}

function cardOf(state: State, course: Course, division: Division): TournamentCard {
  const teeId = teeOf(state, course.id, division)
  const isPar3 = teeId === 'Par 3'
  const tee = course.tees.find(({ name }) => name === teeId)
  return {
    teeId,
    pars: course.holes.map(({ par }) => (isPar3 ? 3 : par)),
    handicaps: course.holes.map(({ handicap }) => handicap),
    yards: course.holes.map((hole, index) =>
      isPar3 ? 95 + ((index * 37) % 90) : yardsOf(course, hole, teeId),
    ),
    ...(tee && { color: parseHexColor(tee.colorHex)! }),
    ...(tee?.men && { courseRating: tee.men.rating, slopeRating: tee.men.slope }),
  }
}

const isOut = ({ status }: StoredEntry) => status === 'withdrawn' || status === 'disqualified'

function boardOf(state: State, event: StoredEvent, division: Division): LeaderboardEntry[] {
  const all = state.tournaments.entries.filter(
    ({ eventDivisionId }) => eventDivisionId === idOf(event, division),
  )
  const rows = all.map((entry): LeaderboardEntry => {
    const counted = entry.rounds.filter(({ verdict }) => verdict === 'verified')
    const sum = (field: 'strokes' | 'toPar') =>
      counted.reduce((total, round) => total + (round[field] ?? 0), 0)
    return {
      entryId: entry.id,
      userId: entry.userId,
      displayName: nameOfPlayer(state, entry.userId),
      status: entry.status,
      position: null,
      tied: false,
      toPar: sum('toPar'),
      strokes: sum('strokes'),
      roundsCompleted: counted.length,
      points: null,
      rounds: entry.rounds,
    }
  })
  const outs = new Set(all.filter(isOut).map(({ id }) => id))
  const isFinal = event.status === 'final'
  const needed = isFinal ? event.roundCount : 1
  const placed = rows.filter(row => !outs.has(row.entryId) && row.roundsCompleted >= needed)
  return [
    ...rank(placed, ({ toPar }) => toPar, isFinal ? event.tier : null).map(
      ({ item, rank: position, tied, points }) => ({ ...item, position, tied, points }),
    ),
    ...rows.filter(row => !placed.includes(row) && !outs.has(row.entryId)),
    ...rows.filter(row => outs.has(row.entryId)),
  ]
}

function leaderboard({
  state,
  params,
  account,
  query,
}: Call & { account: Account | null }): Leaderboard {
  const { event, division } = eventAndDivision(state, params.id)
  const board = boardOf(state, event, division)
  const { items: entries, total } = pageOf(board, query)
  const course = state.courses.find(({ id }) => id === event.directoryCourseId)
  return {
    total,
    entries,
    viewerEntry: board.find(({ userId }) => userId === account?.id) ?? null,
    roundCount: event.roundCount,
    final: event.status === 'final',
    ...(course && { card: cardOf(state, course, division) }),
    roundCards: event.rounds.flatMap(({ roundNumber, directoryCourseId }) => {
      const own = state.courses.find(({ id }) => id === directoryCourseId)
      return own ? [{ roundNumber, card: cardOf(state, own, division) }] : []
    }),
  }
}

function standings({ state, params, query }: Call): SeasonStandings {
  const { divisions, events } = state.tournaments
  const finals = events.filter(({ status }) => status === 'final')
  return {
    divisions: divisions
      .filter(({ seasonId, branch }) => seasonId === params.id && branch === query.get('branch'))
      .map(division => {
        const results = finals
          .filter(({ branch }) => branch === division.branch)
          .flatMap(event => boardOf(state, event, division))
          .map(({ userId, position: place, points }) => ({ userId, place, points }))
        return {
          divisionId: division.id,
          divisionName: division.name,
          entries: rankSeason(results).map(
            ({ item: { played: events, ...sums }, rank: place }) => ({
              ...sums,
              events,
              rank: place,
              displayName: nameOfPlayer(state, sums.userId),
            }),
          ),
        }
      }),
  }
}

const isRunning = ({ status, opensAt, closesAt }: StoredEvent, now = new Date().toISOString()) =>
  status === 'published' && opensAt <= now && closesAt > now
const isUpcoming = ({ status, opensAt }: StoredEvent) =>
  status === 'published' && opensAt > new Date().toISOString()

/** Publishing needs the package of the course, which is built when it is first asked for. */
export function pinBuild(state: State, courseId: string, wanted: unknown): string {
  if (typeof wanted === 'string') return wanted
  const { id } = findCourse(state, courseId)
  if (!state.packages.has(id)) {
    state.packages.add(id)
    const text = 'The course’s package is being built. Try again once it’s ready.'
    throw new Refusal(409, text, 'package_building')
  }
  return `${id.slice(24, 28)}b1d7-${state.nextId('build')}`
}

const path = '/api/tournaments'
const admin = `${path}/admin`

const adminRoutes: Routes = {
  [`GET ${admin}/seasons`]: ({ state }) => ({ seasons: state.tournaments.seasons }),
  [`POST ${admin}/seasons`]: ({ state, body }) => {
    const season = { ...checkedRecord(body), id: state.nextId('season') }
    state.tournaments.seasons.unshift(season)
    return season
  },
  [`GET ${admin}/setups`]: ({ state }) => ({ setups: state.tournaments.setups }),
  [`POST ${admin}/setups`]: ({ state, body }) => {
    const setup = { ...checkedRecord(body), id: state.nextId('setup') }
    state.tournaments.setups.push(setup)
    return setup
  },
  [`PUT ${admin}/setups/:id`]: ({ state, params, body }) => {
    const { setups, divisions, events } = state.tournaments
    const setup = findRow(setups, params.id, 'Setup')
    const branches = divisions.filter(({ setupId }) => setupId === setup.id).map(one => one.branch)
    if (events.some(({ status, branch }) => status !== 'draft' && branches.includes(branch))) {
      const text = 'A published event plays this setup. Make a new one instead.'
      throw new Refusal(409, text, 'setup_frozen')
    }
    return Object.assign(setup, body, { id: setup.id })
  },
  [`GET ${admin}/seasons/:id/divisions`]: ({ state, params }) => ({
    divisions: state.tournaments.divisions.filter(({ seasonId }) => seasonId === params.id),
  }),
  [`POST ${admin}/divisions`]: ({ state, body }) => {
    const division = { ...checkedRecord(body), id: state.nextId('division') }
    state.tournaments.divisions.push(division)
    return division
  },
  [`GET ${admin}/seasons/:id/events`]: ({ state, params }) => ({
    events: state.tournaments.events
      .filter(({ seasonId }) => seasonId === params.id)
      .map(event => ({ ...event, ...namesOfCourse(state, event.directoryCourseId) }))
      .sort((a, b) => b.opensAt.localeCompare(a.opensAt)),
  }),
  [`POST ${admin}/events`]: ({ state, body }) => {
    const id = state.nextId('event')
    const record = checkedRecord(body)
    const rounds = allRounds(record as StoredEvent)
    const event = { ...record, rounds, id, status: 'draft', courseVersionId: null }
    findCourse(state, event.directoryCourseId)
    state.tournaments.events.push(event as StoredEvent)
    return event
  },
  [`PUT ${admin}/events/:id`]: ({ state, params, body }) => {
    const event = findRow(state.tournaments.events, params.id, 'Event')
    return Object.assign(event, body, { id: event.id })
  },
  [`DELETE ${admin}/events/:id`]: ({ state, params }) => {
    const { events } = state.tournaments
    events.splice(events.indexOf(findDraft(events, params.id, 'Event')), 1)
  },
  [`POST ${admin}/events/:id/publish`]: ({ state, params, body }) => {
    const event = findDraft(state.tournaments.events, params.id, 'Event')
    if (divisionsOf(state, event).length === 0) {
      throw new Refusal(409, 'Its branch has no division this season', 'no_divisions')
    }
    event.courseVersionId = pinBuild(state, event.directoryCourseId, body?.courseVersionId)
    event.status = 'published'
  },
  [`POST ${admin}/events/:id/finalize`]: ({ state, params }) => {
    findRow(state.tournaments.events, params.id, 'Event').status = 'final'
  },
  [`GET ${admin}/events/:id/specs`]: ({ state, params }): EventSpecs => {
    const event = findRow(state.tournaments.events, params.id, 'Event')
    return {
      divisions: divisionsOf(state, event).map(division => {
        const setup = findRow(state.tournaments.setups, division.setupId, 'Setup')
        const preset = settingsPresets.find(({ id }) => id === setup.presetId)
        const { windSpeed, windDirection } = preset?.settings ?? setup
        return {
          eventDivisionId: idOf(event, division),
          name: division.name,
          teeId: teeOf(state, event.directoryCourseId, division),
          rounds: event.rounds.map(round => ({
            roundNumber: round.roundNumber,
            teeId: teeOf(state, round.directoryCourseId ?? event.directoryCourseId, division),
            settings: {
              pinSelectionMode: round.pinSelectionMode ?? 'random',
              windSpeed: round.windSpeed ?? String(windSpeed ?? 'breezy'),
              windDirection: round.windDirection ?? String(windDirection ?? 'course'),
            },
          })),
        }
      }),
    }
  },
  [`POST ${admin}/entries/:id/disqualify`]: ({ state, params }) => {
    findRow(state.tournaments.entries, params.id, 'Entry').status = 'disqualified'
  },
  [`POST ${admin}/entries/:id/reinstate`]: ({ state, params }) => {
    const entry = findRow(state.tournaments.entries, params.id, 'Entry')
    const { event } = eventAndDivision(state, entry.eventDivisionId)
    entry.status = entry.rounds.length === event.roundCount ? 'complete' : 'entered'
  },
}

/** Forms send only the rounds that somebody set; pins go with the days, up to Sunday's. */
const allRounds = ({ roundCount, rounds }: StoredEvent): StoredEvent['rounds'] =>
  Array.from({ length: roundCount }, (_, index) => {
    const roundNumber = index + 1
    const set = rounds.find(one => one.roundNumber === roundNumber)
    const pins = roundNumber === roundCount ? 'sunday' : 'random'
    return {
      windDirection: null,
      windSpeed: null,
      ...set,
      roundNumber,
      pinSelectionMode: set?.pinSelectionMode ?? pins,
    }
  })

export const tournamentRoutes: RouteGroup = {
  everyone: {
    'GET /api/settings-presets': () => ({ presets: settingsPresets }),
    [`GET ${path}/current`]: ({ state, account, query }) => {
      const { events } = state.tournaments
      const shown = (event: StoredEvent) => shownEvent(state, event, account)
      return {
        events: events.filter(event => isRunning(event)).map(shown),
        ...(query.get('upcoming') && { upcoming: events.filter(isUpcoming).map(shown) }),
      }
    },
    [`GET ${path}/events/:id`]: ({ state, params, account }) =>
      shownEvent(state, findRow(state.tournaments.events, params.id, 'Event'), account),
    [`GET ${path}/event-divisions/:id/leaderboard`]: leaderboard,
    [`GET ${path}/seasons/:id/standings`]: standings,
    [`GET ${path}/players/:id`]: ({ params }) => ({ avatarUrl: null, ...handicapsOf(params.id) }),
  },
  signedIn: {
    [`GET ${path}/handicap`]: ({ account }) => handicapsOf(account.id),
    [`POST ${path}/event-divisions/:id/entries`]: ({ state, params, account }) => {
      const { division } = eventAndDivision(state, params.id)
      const { entries } = state.tournaments
      if (entries.some(one => one.eventDivisionId === params.id && one.userId === account.id)) {
        throw new Refusal(409, 'You have entered already', 'already_entered')
      }
      if (!eligibilityOf(division, account).eligible) {
        throw new Refusal(403, 'You don’t qualify for this division', 'not_eligible')
      }
      const entry: StoredEntry = {
        id: state.nextId('entry'),
        eventDivisionId: params.id!,
        userId: account.id,
        status: 'entered',
        rounds: [],
      }
      entries.push(entry)
      return entry
    },
    [`POST ${path}/entries/:id/rounds`]: ({ state, params, account }) => {
      const entry = findRow(state.tournaments.entries, params.id, 'Entry')
      if (entry.userId !== account.id) throw new Refusal(403, 'Not your entry', 'forbidden')
      const { event } = eventAndDivision(state, entry.eventDivisionId)
      const last = entry.rounds.at(-1)
      if (last && !last.verdict)
        throw new Refusal(409, 'Its last round is still open', 'round_open')
      const roundNumber = entry.rounds.length + 1
      if (roundNumber > event.roundCount) {
        throw new Refusal(409, 'All its rounds have been started', 'no_round_left')
      }
      const roundId = state.nextId('round')
      entry.rounds.push({
        roundNumber,
        roundId,
        verdict: null,
        strokes: null,
        toPar: null,
        holes: [],
      })
      const own = event.rounds.find(round => round.roundNumber === roundNumber)?.directoryCourseId
      return { roundId, directoryCourseId: own ?? event.directoryCourseId }
    },
  },
  admin: adminRoutes,
}
