/** Challenges of every type and in every state, with the runs that were sent in. */
import type {
  ChallengeRecord,
  ChallengeStation,
  ChallengeType,
  RunConditions,
} from '../../../../server/types/challenges'
import type { EventStatus, EventTier, Verdict } from '../../../../server/types/tournaments'
import { type Dice, diceOf } from '../../../course-rows/map-drawing'
import { onDay } from '../calendar'
import { type Course, greatHeathBuild } from '../course/course'
import { people } from '../players/people'
import { weekStart } from './tournaments'

export type StoredChallenge = ChallengeRecord & {
  id: string
  status: EventStatus
  courseVersionId: string | null
}

export type StoredRun = {
  id: string
  challengeId: string
  userId: string
  submittedAt: string | null
  score: number
  stations: (number | null)[]
  verdict: Verdict | null
  reason: string | null
  detail: string | null
  roundId: string | null
}

export type Challenges = { challenges: StoredChallenge[]; runs: StoredRun[] }

/** Practice facilities that come with the game. */
export const facilities = [
  { id: 'range', name: 'Driving Range' },
  { id: 'stadium-range', name: 'Stadium Range' },
]

const conditions: RunConditions = {
  windDirection: 'north',
  windSpeed: 'noWind',
  temperature: 80,
  altitudeFeet: null,
  greenStimp: 10,
  greenFirmness: 'normal',
  fairwayFirmness: 'normal',
  lockClub: false,
  forcedClub: null,
  targetToleranceYards: 5,
  measureTotalDistance: false,
  fairwayWidthYards: null,
  greenWidthYards: null,
  greenDepthYards: null,
}

const station = (more: Partial<ChallengeStation>): ChallengeStation => ({
  attempts: 3,
  holeNumber: null,
  teeId: null,
  pinDay: null,
  distanceYards: null,
  greenWidthYards: null,
  greenDepthYards: null,
  fairwayWidthYards: null,
  targetYards: null,
  ...more,
})
const hole = (holeNumber: number, more: Partial<ChallengeStation> = {}) =>
  station({ holeNumber, teeId: 'White', pinDay: 'sunday', ...more })
const target = (yards: number) => station({ distanceYards: yards, targetYards: yards })

type Row = [
  name: string,
  icon: string,
  type: ChallengeType,
  week: number | 'always',
  tier: EventTier | null,
  stations: ChallengeStation[],
  more?: Partial<StoredChallenge>,
]

const rows: Row[] = [
  [
    'Island Green',
    '🏝️',
    'closestToPin',
    0,
    'major',
    [hole(16)],
    { description: 'Three balls at the green in the lake. Nearest one counts.' },
  ],
  [
    'Short and Sweet',
    '🎯',
    'closestToPin',
    0,
    'standard',
    [hole(3), hole(6), hole(11)],
    { windSpeed: 'breezy', windDirection: 'course' },
  ],
  [
    'Long Drive Thursday',
    '💥',
    'longDrive',
    0,
    'side',
    [hole(12, { attempts: 5, pinDay: null, fairwayWidthYards: 45 })],
    { measureTotalDistance: true, lockClub: true, forcedClub: 'Driver' },
  ],
  [
    'Wedge Ladder',
    '🪜',
    'distanceLadder',
    'always',
    null,
    [40, 60, 80, 100].map(target),
    { courseId: 'range', description: 'Land it on the number, four times over.' },
  ],
  [
    'Range Bomber',
    '🚀',
    'longDrive',
    'always',
    null,
    [station({ attempts: 5, fairwayWidthYards: 50 })],
    { courseId: 'stadium-range' },
  ],
  ['Water Carry', '🌊', 'closestToPin', 1, 'standard', [hole(3, { teeId: 'Blue' })]],
  ['Second Chance', '⛳', 'closestToPin', -1, 'standard', [hole(6)]],
  [
    'Ladder Week',
    '📏',
    'distanceLadder',
    -1,
    'side',
    [50, 90, 130].map(target),
    { courseId: 'range' },
  ],
  ['Big Dog', '🐕', 'longDrive', -2, 'major', [hole(2, { attempts: 5, pinDay: null })]],
  ['Opening Tee Shot', '🌅', 'closestToPin', -3, 'standard', [hole(11)]],
  [
    'Next Month’s Puzzle',
    '🧩',
    'distanceLadder',
    3,
    null,
    [target(75)],
    { status: 'draft', courseId: 'range' },
  ],
]

export function seedChallenges([large]: Course[]): Challenges {
  const challenges = rows.map(
    ([name, icon, type, week, tier, stations, more], index): StoredChallenge => {
      const isAlways = week === 'always'
      const status = !isAlways && week < 0 ? 'final' : 'published'
      return {
        ...conditions,
        id: `challenge-${index + 1}`,
        name,
        icon,
        description: null,
        type,
        tier,
        isPublic: true,
        verified: true,
        opensAt: onDay(isAlways ? -60 : weekStart(week)),
        closesAt: isAlways
          ? null
          : new Date(Date.parse(onDay(weekStart(week + 1))) - 1000).toISOString(),
        courseId: large!.id,
        stations: stations.map((one, place) => ({ ...one, stationNumber: place + 1 })),
        status,
        courseVersionId: more?.courseId || more?.status === 'draft' ? null : greatHeathBuild,
        ...more,
      }
    },
  )
  const runs = challenges
    .filter(({ opensAt, status }) => status !== 'draft' && opensAt <= onDay(0))
    .flatMap((challenge, index) => runsOf(diceOf(5000 + index), challenge))
  return { challenges, runs }
}

function runsOf(dice: Dice, challenge: StoredChallenge): StoredRun[] {
  const { id, type, stations, opensAt, closesAt } = challenge
  const opened = Date.parse(opensAt)
  const ended = Math.min(Date.now(), Date.parse(closesAt ?? '9999-12-31'))
  const players = [...people.slice(0, 31), { id: 'player-1', displayName: '', handicap: 5 }]
  return players.flatMap(({ id: userId, handicap }, place) =>
    Array.from({ length: 1 + ((place * 3) % 3) }, (_, attempt): StoredRun => {
      const scores = stations.map(() => {
        if (dice.chance(0.06)) return null
        const yards =
          type === 'longDrive'
            ? dice.between(248, 312) - handicap * 1.6
            : dice.between(0.6, type === 'closestToPin' ? 9 : 6) * (1 + handicap / 22)
        return Math.round(yards * 100) / 100
      })
      const counted = scores.filter(score => score !== null)
      const isRefused = (place + attempt) % 13 === 9
      const isPending = !isRefused && (place + attempt) % 17 === 5
      return {
        id: `${id}-run-${place}-${attempt}`,
        challengeId: id,
        userId,
        submittedAt: new Date(dice.between(opened, ended)).toISOString(),
        score:
          type === 'longDrive'
            ? Math.max(0, ...counted)
            : Math.round(scores.reduce<number>((sum, score) => sum + (score ?? 30), 0) * 100) / 100,
        stations: scores,
        verdict: isRefused ? 'rejected' : isPending ? null : 'verified',
        reason: isRefused ? 'settings_mismatch' : null,
        detail: isRefused ? 'greenStimp was 12, not 10' : null,
        roundId: place % 5 === 0 ? null : `${id}-round-${place}-${attempt}`,
      }
    }),
  )
}
