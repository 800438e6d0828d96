import type { TeeColor } from './courses'

export type TournamentBranch = 'tour' | 'autoPutt' | 'par3'
export type EventTier = 'major' | 'standard' | 'side'
export type EventStatus = 'draft' | 'published' | 'final'
export type Verdict = 'verified' | 'rejected'

export type EntryRound = {
  roundNumber: number
  roundId?: string | null
  /** Null while the round is under way or waits to sync. */
  verdict: Verdict | null
  strokes: number | null
  toPar: number | null
  reason?: string | null
}

export type EventDivision = {
  eventDivisionId: string
  name: string
  teeId: string
  roundTees?: { roundNumber: number; teeId: string }[]
  minIndex: number | null
  eligibility: { eligible: boolean; reason?: string | null }
  entry?: { entryId: string; status: string; rounds: EntryRound[] }
}

export type TournamentEvent = {
  id: string
  seasonId: string
  branch: TournamentBranch
  tier: EventTier
  name: string
  clubName: string
  courseName: string
  directoryCourseId: string
  roundCount: number
  opensAt: string
  closesAt: string
  rounds: {
    roundNumber: number
    /** Named when the round is played on another course than the event's. */
    courseName?: string
    directoryCourseId?: string
    pinSelectionMode?: string
    windSpeed?: string
  }[]
  divisions: EventDivision[]
}

export type CurrentTournaments = { events: TournamentEvent[]; upcoming?: TournamentEvent[] }

export type TournamentHandicap = {
  handicapIndex: number | null
  holesToEstablish: number
  seasonLow: number | null
  roundsCounted: number
}

export type TournamentHandicaps = { tour: TournamentHandicap; autoPutt: TournamentHandicap }
export type TournamentPlayer = TournamentHandicaps & { avatarUrl?: string | null }
export type StartedRound = { roundId: string; directoryCourseId: string }

/** Lists run by hole, hole 1 first; 0 stands for a value the card lacks. */
export type TournamentCard = {
  teeId: string
  pars: number[]
  handicaps: number[]
  yards: number[]
  color?: TeeColor
  courseRating?: number | null
  slopeRating?: number | null
}

export type LeaderboardEntry = {
  entryId: string
  userId: string
  displayName: string
  status: string
  position: number | null
  tied: boolean
  toPar: number
  strokes: number
  roundsCompleted: number
  points: number | null
  rounds: (EntryRound & { holes: { holeNumber: number; strokes: number }[] })[]
}

export type Leaderboard = {
  total: number
  entries: LeaderboardEntry[]
  viewerEntry?: LeaderboardEntry | null
  roundCount: number
  final: boolean
  card?: TournamentCard
  /** Rounds that have a card of their own. */
  roundCards: { roundNumber: number; card: TournamentCard }[]
}

export type SeasonStandings = {
  divisions: {
    divisionId: string
    divisionName: string
    entries: {
      userId: string
      rank: number
      displayName: string
      events: number
      wins: number
      points: number
    }[]
  }[]
}

export type SettingValue = string | number | boolean | null

export type SettingsPreset = {
  id: string
  name: string
  ranked: boolean
  settings: Record<string, SettingValue>
}

export type Season = { id: string; name: string }
export type SeasonRecord = { year: number; name: string; startsOn: string; endsOn: string }

/** The game's settings stand beside these members, under their own names. */
export type TournamentSetupRecord = {
  name: string
  presetId: string | null
  teeRule: 'furthest' | 'targetYards' | 'par3'
  teeTargetYards: number | null
  [setting: string]: SettingValue | undefined
}
export type TournamentSetup = TournamentSetupRecord & { id: string }

export type DivisionRecord = {
  seasonId: string
  branch: TournamentBranch
  name: string
  sortOrder: number
  minIndex: number | null
  setupId: string
}
export type Division = DivisionRecord & { id: string }

export type AdminEvent = {
  id: string
  seasonId: string
  name: string
  tier: EventTier
  branch: TournamentBranch
  clubName: string
  courseName: string
  roundCount: number
  status: EventStatus
  opensAt: string
  closesAt: string
  courseVersionId?: string | null
}

export type EventRecord = {
  seasonId: string
  branch: TournamentBranch
  tier: EventTier
  name: string
  roundCount: number
  directoryCourseId: string
  opensAt: string
  closesAt: string
  rounds: {
    roundNumber: number
    pinSelectionMode: string | null
    windDirection: string | null
    windSpeed: string | null
    directoryCourseId?: string
  }[]
}

export type EventSpecs = {
  divisions: {
    eventDivisionId: string
    name: string
    teeId: string
    rounds: {
      roundNumber: number
      teeId?: string | null
      settings: { pinSelectionMode?: string; windSpeed?: string; windDirection?: string }
    }[]
  }[]
}
