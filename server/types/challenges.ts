import type { EventStatus, EventTier, Verdict } from './tournaments'

/** Scores are yards in every type of challenge. */
export type ChallengeType = 'closestToPin' | 'longDrive' | 'distanceLadder'

export type ChallengeStation = {
  stationNumber?: number
  attempts: number
  /** Null for a station on a range. */
  holeNumber: number | null
  teeId: string | null
  pinDay: string | null
  distanceYards: number | null
  greenWidthYards: number | null
  greenDepthYards: number | null
  fairwayWidthYards: number | null
  targetYards: number | null
}

export type ChallengeViewer = {
  runs: number
  bestScore: number | null
  rank: number | null
  lastRun: { verdict: Verdict | null; reason: string | null } | null
}

export type Challenge = {
  id: string
  name: string
  icon?: string | null
  description?: string | null
  type: ChallengeType
  courseName: string | null
  /** `directory` for a course of the directory; else a built-in facility. */
  courseKind: string
  opensAt: string
  /** Null for a challenge that never closes. */
  closesAt: string | null
  settings: { windSpeed: string; windDirection: string; temperature: number }
  lockClub: boolean
  forcedClub: string | null
  players: number
  stations: ChallengeStation[]
  viewer?: ChallengeViewer
}

export type CurrentChallenges = {
  challenges: Challenge[]
  upcoming?: Pick<Challenge, 'id' | 'icon' | 'name' | 'courseName' | 'type' | 'opensAt'>[]
  recent?: (Pick<Challenge, 'id' | 'icon' | 'name' | 'courseName' | 'players' | 'stations'> & {
    viewer?: Pick<ChallengeViewer, 'rank'>
  })[]
  season: { id: string; name: string } | null
}

export type ChallengeBoardRow = {
  runId: string
  userId: string
  displayName: string
  rank: number
  tied: boolean
  score: number
  /** One score a station; null where no shot counted. */
  stations: (number | null)[]
  points: number | null
}

export type ChallengeBoard = {
  total: number
  final: boolean
  entries: ChallengeBoardRow[]
  viewerEntry: ChallengeBoardRow | null
}

export type ChallengeStandings = {
  standings: {
    userId: string
    displayName: string
    position: number
    tied: boolean
    challenges: number
    wins: number
    points: number
  }[]
}

export type StartedRun = { runId: string; courseId: string }

export type RunConditions = {
  windDirection: string
  windSpeed: string
  temperature: number
  altitudeFeet: number | null
  greenStimp: number
  greenFirmness: string
  fairwayFirmness: string
  lockClub: boolean
  forcedClub: string | null
  targetToleranceYards: number
  measureTotalDistance: boolean
  fairwayWidthYards: number | null
  greenWidthYards: number | null
  greenDepthYards: number | null
}

export type ChallengeRecord = RunConditions & {
  name: string
  icon: string | null
  description: string | null
  type: ChallengeType
  tier: EventTier | null
  isPublic: boolean
  verified: boolean
  opensAt: string
  closesAt: string | null
  courseId: string
  stations: ChallengeStation[]
}

export type AdminChallenge = ChallengeRecord & {
  id: string
  status: EventStatus
  courseVersionId: string | null
  players: number
}

export type ChallengeRun = {
  runId: string
  submittedAt: string | null
  displayName: string
  score: number
  verdict: Verdict | null
  roundId: string | null
  reason: string | null
  detail: string | null
}

export type ChallengeCourseCard = {
  kind: 'directory' | 'builtin'
  title: string
  currentBuildId: string | null
  holes: { number: number; par: number; tees: { teeId: string; yardage: number }[] }[]
}
