import type { CourseCard } from './courses'
import type { SwingLength } from './stats'

export type RoundHole = { id: string; holeNumber: number; pinX: number; pinY: number }

/** Distances are yards, speeds mph, angles degrees, spin rpm, positions game centimetres. */
export type RoundShot = {
  id: string
  holeNumber: number
  shotNumber: number
  isMulligan: boolean
  /** The game added the stroke, such as an auto-putt. */
  isAuto: boolean
  isPutt: boolean
  /** Entered by hand. */
  isMock: boolean
  /** Left out of the player's statistics. */
  ignored: boolean
  penaltyType: string | null
  clubUsed: string | null
  swingLength: SwingLength | null
  startSurface: string | null
  endSurface: string | null
  distanceToPin: number | null
  distanceToPinAfter: number | null
  carryYards: number | null
  totalYards: number | null
  rawCarryYards: number | null
  rawOfflineYards: number | null
  offlineYards: number | null
  ballSpeed: number | null
  vla: number | null
  hla: number | null
  totalSpin: number | null
  startX: number | null
  startY: number | null
  endX: number | null
  endY: number | null
}

export type SurfaceSetting = {
  surface: string
  firmnessIn?: number
  speedFt?: number
  grassMm?: number
  lieSpeedKeptPct?: number
  lieSpinKeptPct?: number
}

/** The conditions a round was played in. Older games left out what they did not know. */
export type RoundSettings = Partial<{
  presetId: string
  gameFormat: string
  scoringType: string
  selectedHoleNumbers: number[]
  pinSelectionMode: string
  selectedPinDay: string
  gimmeRadius: string
  autoPuttOnePuttDistanceFeet: number
  autoPuttTwoPuttDistanceFeet: number
  shotPreviewMode: string
  puttPreviewMode: string
  enableMulligans: boolean
  enableLieAngles: boolean
  enableSurfacePenalties: boolean
  unitOfMeasure: string
  weatherSource: string
  timeSource: string
  timeOfDayHours: number
  cloudCover: string
  precipitation: string
  fogLevel: string
  stormLevel: string
  temperature: number
  elevationMode: string
  altitudeFeet: number
  windTowardDeg: number
  windDirection: string
  windSpeed: string
  windSpeedMph: number
  windSpeedMinMph: number
  windSpeedMaxMph: number
  windDirectionRangeDeg: number
  windGustMph: number
  windGustChancePct: number
  windSwirlChancePct: number
  physicsModel: string
  greenStimp: number
  greenFirmness: string
  fairwayFirmness: string
  puttRollPercent: number
  useMonitorPuttLaunch: boolean
  lieAngleStrengthPct: number
  turfWetnessPct: number
  rainWetnessPct: number
  bunkerGreensideYd: number
  bunkerFairwayYd: number
  surfaceSettings: SurfaceSetting[]
}>

export type Round = RoundSettings & {
  id: string
  /** `user` for a course built by a player. */
  courseKind: string
  courseId: string
  courseVersionId: string | null
  courseName: string
  teeId: string | null
  startedAt: string
  /** Missing while the round is under way. */
  completedAt?: string | null
  isPractice: boolean
  isPracticeFacility: boolean
  abandoned: boolean
  holes: RoundHole[]
  shots: RoundShot[]
}

export type RoundDetail = {
  round: Round
  card?: CourseCard
  differential: number | null
  countsTowardIndex: boolean
  handicapExclusion: string | null
}

export type ShotUpdate = Partial<Pick<RoundShot, 'clubUsed' | 'ignored' | 'swingLength'>>

export type ServerClip = {
  id: string
  shotId: string
  view: string
  url: string
  trackUrl?: string | null
  drawingUrl?: string | null
}

export type RecordStatus = {
  evaluation: {
    eligible: boolean
    reason?: string | null
    detail?: string | null
    strokes?: number
    toPar?: number
    isCourseRecord?: boolean
    rank?: number | null
  }
  isCurrentBest: boolean
}
