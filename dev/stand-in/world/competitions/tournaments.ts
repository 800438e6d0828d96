/** A season of weekly events in three branches: played, under way, announced and still in draft. */
import type {
  Division,
  EntryRound,
  EventRecord,
  EventStatus,
  EventTier,
  Season,
  SeasonRecord,
  SettingsPreset,
  TournamentBranch,
  TournamentSetup,
} from '../../../../server/types/tournaments'
import { type Dice, diceOf } from '../../../course-rows/map-drawing'
import { onDay } from '../calendar'
import { type Course, greatHeathBuild } from '../course/course'
import { people } from '../players/people'
import { bell } from '../players/play-hole'

export type StoredEvent = EventRecord & {
  id: string
  status: EventStatus
  courseVersionId: string | null
}

export type StoredEntry = {
  id: string
  /** Of one division at one event. */
  eventDivisionId: string
  userId: string
  status: 'entered' | 'complete' | 'withdrawn' | 'disqualified'
  rounds: (EntryRound & { holes: { holeNumber: number; strokes: number }[] })[]
}

export type Tournaments = {
  seasons: (Season & Partial<SeasonRecord>)[]
  setups: TournamentSetup[]
  divisions: Division[]
  events: StoredEvent[]
  entries: StoredEntry[]
}

const rules = {
  greenStimp: 11,
  greenFirmness: 'firm',
  fairwayFirmness: 'normal',
  gimmeRadius: 'off',
  pinSelectionMode: 'random',
  windDirection: 'course',
  windSpeed: 'breezy',
  temperature: 68,
  elevationMode: 'course',
  scoringType: 'strokePlay',
  gameFormat: 'individual',
  enableMulligans: false,
  enableLieAngles: true,
  enableSurfacePenalties: true,
} as const

export const settingsPresets: SettingsPreset[] = [
  { id: 'tour', name: 'Tour', ranked: true, settings: { ...rules } },
  { id: 'club', name: 'Club', ranked: true, settings: { ...rules, greenStimp: 9.5 } },
  {
    id: 'casual',
    name: 'Casual',
    ranked: false,
    settings: { ...rules, gimmeRadius: 'sixFeet', enableMulligans: true, windSpeed: 'calm' },
  },
]

const setups: TournamentSetup[] = [
  {
    id: 'setup-tour',
    name: 'Tour rules',
    presetId: 'tour',
    teeRule: 'furthest',
    teeTargetYards: null,
  },
  {
    id: 'setup-handicap',
    name: 'Friendly tees',
    presetId: null,
    teeRule: 'targetYards',
    teeTargetYards: 6200,
    ...rules,
    greenStimp: 10,
  },
  {
    id: 'setup-auto',
    name: 'Auto-putt',
    presetId: null,
    teeRule: 'targetYards',
    teeTargetYards: 6500,
    ...rules,
    gimmeRadius: 'autoPuttTour',
    autoPuttOnePuttDistanceFeet: 8,
    autoPuttTwoPuttDistanceFeet: 35,
  },
  {
    id: 'setup-par3',
    name: 'Par 3',
    presetId: null,
    teeRule: 'par3',
    teeTargetYards: null,
    ...rules,
  },
]

const divisionRows: [
  branch: TournamentBranch,
  name: string,
  minIndex: number | null,
  setup: string,
][] = [
  ['tour', 'Open', null, 'setup-tour'],
  ['tour', 'Handicap 10+', 10, 'setup-handicap'],
  ['autoPutt', 'Open', null, 'setup-auto'],
  ['par3', 'Open', null, 'setup-par3'],
]

const tiers: EventTier[] = ['standard', 'major', 'standard', 'side']
const names: Record<TournamentBranch, string> = {
  tour: 'Classic',
  autoPutt: 'Auto-putt Classic',
  par3: 'Par 3 Cup',
}
/** Not of other places, as all begin at Great Heath. */
const titles = ['Heather', 'Lakeside', 'Silver Birch', 'Kingfisher', 'Clubhouse', 'Old Oak']

export const weekStart = (weeks: number) => {
  const weekday = (new Date(onDay(0)).getUTCDay() + 6) % 7
  return weeks * 7 - weekday
}

export function seedTournaments([large, ...others]: Course[]): Tournaments {
  const year = new Date(onDay(0)).getUTCFullYear()
  const seasons = [year, year - 1].map(one => ({
    id: `season-${one}`,
    name: `Season ${one}`,
    year: one,
    startsOn: `${one}-01-01`,
    endsOn: `${one}-12-31`,
  }))
  const seasonId = seasons[0]!.id
  const divisions = divisionRows.map(
    ([branch, name, minIndex, setupId], sortOrder): Division => ({
      id: `division-${sortOrder + 1}`,
      seasonId,
      branch,
      name,
      sortOrder,
      minIndex,
      setupId,
    }),
  )
  const second = others.find(({ name }) => name === 'Millbrook')!
  const events = [-3, -2, -1, 0, 1, 2].flatMap(week =>
    (['tour', 'autoPutt', 'par3'] as const).map((branch): StoredEvent => {
      const roundCount = branch === 'par3' ? 1 : 2
      const status = week < 0 ? 'final' : week === 2 ? 'draft' : 'published'
      const title = titles[(week + 9) % titles.length]!
      return {
        id: `event-${branch}-${week + 4}`,
        seasonId,
        branch,
        tier: tiers[(week + 4) % tiers.length]!,
        name: `${title} ${names[branch]}`,
        roundCount,
        directoryCourseId: large!.id,
        opensAt: onDay(weekStart(week)),
        closesAt: new Date(Date.parse(onDay(weekStart(week + 1))) - 1000).toISOString(),
        rounds: Array.from({ length: roundCount }, (_, index) => ({
          roundNumber: index + 1,
          pinSelectionMode: index === 1 ? 'sunday' : 'random',
          windDirection: 'course',
          windSpeed: index === 1 ? 'windy' : 'breezy',
          // One event moves to the neighbours for its last round.
          ...(index === 1 && branch === 'autoPutt' && { directoryCourseId: second.id }),
        })),
        status,
        courseVersionId: status === 'draft' ? null : greatHeathBuild,
      }
    }),
  )
  const entries = events
    .filter(({ status, opensAt }) => status !== 'draft' && opensAt <= onDay(0))
    .flatMap((event, index) =>
      divisions
        .filter(({ branch }) => branch === event.branch)
        .flatMap(division => entriesOf(diceOf(3000 + index), event, division, large!)),
    )
  return {
    seasons,
    setups,
    divisions,
    events,
    entries: [...entries, ...ownEntries(events, divisions, large!)],
  }
}

function entriesOf(
  dice: Dice,
  event: StoredEvent,
  division: Division,
  course: Course,
): StoredEntry[] {
  const field = people.filter(({ handicap }) => handicap >= (division.minIndex ?? -9)).slice(0, 30)
  return field.map(({ id, handicap }, index) => {
    const isFinal = event.status === 'final'
    const left = dice.between(0, 1)
    const played = isFinal
      ? left < 0.08
        ? event.roundCount - 1
        : event.roundCount
      : Math.floor(left * (event.roundCount + 1))
    const rounds = Array.from({ length: played }, (_, round) =>
      playedRound(dice, course, round + 1, `${event.id}-${division.id}-${id}`, handicap, division),
    )
    const last = rounds.at(-1)
    // Some scores are still on their way, some were refused.
    if (last && !isFinal && index % 7 === 3) {
      Object.assign(last, { verdict: null, strokes: null, toPar: null, holes: [] })
    }
    if (last && index % 11 === 6) {
      Object.assign(last, {
        verdict: 'rejected',
        reason: index % 2 ? 'mulligan_used' : 'settings_mismatch',
      })
    }
    const isIn =
      rounds.length === event.roundCount && rounds.every(({ verdict }) => verdict === 'verified')
    return {
      id: `entry-${event.id}-${division.id}-${id}`,
      eventDivisionId: `${event.id}.${division.id}`,
      userId: id,
      status:
        index === 24 ? 'withdrawn' : index === 27 ? 'disqualified' : isIn ? 'complete' : 'entered',
      rounds,
    }
  })
}

function playedRound(
  dice: Dice,
  course: Course,
  roundNumber: number,
  id: string,
  handicap: number,
  { branch }: Division,
): StoredEntry['rounds'][number] {
  const isPar3 = branch === 'par3'
  const chance = (handicap * (isPar3 ? 0.6 : 1) + bell(dice, 2)) / 18
  const holes = course.holes.map(({ number, par }) => {
    const over = chance + bell(dice, 0.62) + (branch === 'autoPutt' ? -0.12 : 0)
    return { holeNumber: number, strokes: Math.max(2, (isPar3 ? 3 : par) + Math.round(over)) }
  })
  const strokes = holes.reduce((sum, hole) => sum + hole.strokes, 0)
  const par = isPar3 ? 54 : course.holes.reduce((sum, hole) => sum + hole.par, 0)
  const roundId = `${id}-round-${roundNumber}`
  return { roundNumber, roundId, verdict: 'verified', strokes, toPar: strokes - par, holes }
}

/** Pia has a round left in one event this week, and has finished another. */
function ownEntries(events: StoredEvent[], divisions: Division[], course: Course): StoredEntry[] {
  const own = (branch: TournamentBranch, rounds: number, week: number): StoredEntry => {
    const event = events.find(({ id }) => id === `event-${branch}-${week + 4}`)!
    const division = divisions.find(one => one.branch === branch)!
    const dice = diceOf(4000 + week + rounds)
    const id = `${event.id}-${division.id}-player-1`
    return {
      id: `entry-${id}`,
      eventDivisionId: `${event.id}.${division.id}`,
      userId: 'player-1',
      status: rounds === event.roundCount ? 'complete' : 'entered',
      rounds: Array.from({ length: rounds }, (_, index) =>
        playedRound(dice, course, index + 1, id, 5.2, division),
      ),
    }
  }
  return [
    own('tour', 1, 0),
    own('par3', 1, 0),
    own('tour', 2, -1),
    own('tour', 2, -2),
    own('autoPutt', 2, -3),
  ]
}
