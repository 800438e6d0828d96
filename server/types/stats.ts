export type SwingLength = 'quarter' | 'half' | 'threeQuarter' | 'full'

export type StatsOverview = {
  scoringAverage: number | null
  roundsPlayed: number | null
  girPercentage: number | null
  firPercentage: number | null
  averagePutts: number | null
  averageDrivingDistance: number | null
}

/** Strokes gained against the tour average; positive is better. */
export type StrokesGained = {
  roundCount: number
  offTee: number | null
  approach: number | null
  aroundGreen: number | null
  putting: number | null
  total: number | null
}

export type Handicap = {
  /** Null until established; negative for a plus handicap. */
  handicapIndex: number | null
  lowHandicapIndex: number | null
  holesToEstablish: number
}

export type RoundSummary = {
  id: string
  startedAt: string
  completedAt: string | null
  abandoned: boolean
  courseName: string
  gameFormat: string | null
  scoringType: string | null
  totalScore: number | null
  holesPlayed: number
  girCount: number | null
  firCount: number | null
  totalPutts: number | null
  differential: number | null
  handicapExclusion: string | null
  countsTowardIndex: boolean
}

export type RangeSessionSummary = {
  id: string
  startedAt: string
  completedAt: string | null
  courseName: string
  shotCount: number
  clubsUsed: string[]
}

export type Page<Item> = { items: Item[]; total: number }

export type ClubDistance = {
  club: string
  averageRawCarry: number | null
  averageBallSpeed: number | null
  shotCount: number
}

export type WedgeRow = {
  club: string
  cells: {
    swingLength: SwingLength
    carryYards: number
    shots: number
    carrySpreadYards: number | null
  }[]
}

/** A shot of a round or a range session, told by club. */
export type ClubShot = {
  id: string
  roundId: string
  isPractice: boolean
  courseName: string
  createdAt: string
  clubUsed: string
  startSurface: string | null
  swingLength: SwingLength | null
  ignored: boolean
  rawCarryYards: number | null
  rawOfflineYards: number | null
  carryYards: number | null
  totalYards: number | null
  ballSpeed: number | null
  totalSpin: number | null
  vla: number | null
  hla: number | null
}

export type ClubBuildStats = {
  shots: ClubShot[]
  distance?: {
    shotCount: number
    averageRawCarry: number | null
    averageTotalYards: number | null
    averageBallSpeed: number | null
    averageTotalSpin: number | null
    averageLaunchAngle: number | null
  }
  dispersion?: { stdCarryYards: number | null; stdOfflineYards: number | null }
}

export type SwingTrendRow = {
  id: string
  roundId: string
  shotAt: string
  clubUsed: string | null
  courseName: string
  isPractice: boolean
  tempo: number | null
  pelvisTurnTop: number | null
  thoraxTurnTop: number | null
  xFactorTop: number | null
}
