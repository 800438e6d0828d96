/**
 * Pia Player's season: forty rounds on the large course, from the first hesitant ones to one that
 * is being played right now, and an evening a week on the range. Some ten thousand shots.
 */

import { once } from '../../../../course/once'
import type { Round, RoundSettings, RoundShot } from '../../../../server/types/rounds'
import type { SwingLength } from '../../../../server/types/stats'
import type { SwingMeasurement } from '../../../../server/types/swing-measurement'
import { type Dice, diceOf } from '../../../course-rows/map-drawing'
import { daysAgo } from '../calendar'
import { type Course, greatHeathBuild, greatHeathName } from '../course/course'
import { type Club, clubOf, clubs, trialDriverId } from './bag'
import { liesOf } from './lies'
import { bell, gamePosition, playHole } from './play-hole'
import { clipsOf, measureSwing, type StoredClip } from './swing'

export type StoredRound = Round & {
  ownerId: string
  swings: SwingMeasurement[]
  clips: StoredClip[]
  /** The bag entry that a shot was hit with, where it is not the usual one of its club. */
  builds: Map<string, string>
  /** Of a round under way: when each shot is over. */
  shotTimes?: number[]
}

const roundCount = 40
const sessionCount = 25
const shotSeconds = 35

const everyRound: RoundSettings = {
  presetId: 'tour',
  gameFormat: 'individual',
  scoringType: 'strokePlay',
  pinSelectionMode: 'random',
  gimmeRadius: 'off',
  shotPreviewMode: 'off',
  puttPreviewMode: 'manual',
  enableMulligans: false,
  enableLieAngles: true,
  enableSurfacePenalties: true,
  unitOfMeasure: 'imperial',
  weatherSource: 'manual',
  timeSource: 'manual',
  timeOfDayHours: 10.5,
  cloudCover: 'partlyCloudy',
  precipitation: 'none',
  fogLevel: 'none',
  stormLevel: 'none',
  temperature: 68,
  elevationMode: 'course',
  altitudeFeet: 499,
  windDirection: 'course',
  windTowardDeg: 65,
  windSpeed: 'breezy',
  windSpeedMph: 8,
  windSpeedMinMph: 5,
  windSpeedMaxMph: 12,
  windDirectionRangeDeg: 20,
  windGustMph: 4,
  windGustChancePct: 15,
  physicsModel: 'standard',
  greenStimp: 10.5,
  greenFirmness: 'normal',
  fairwayFirmness: 'normal',
  puttRollPercent: 100,
  useMonitorPuttLaunch: true,
  lieAngleStrengthPct: 100,
  turfWetnessPct: 10,
  rainWetnessPct: 0,
  bunkerGreensideYd: 40,
  bunkerFairwayYd: 160,
  surfaceSettings: [
    { surface: 'green', firmnessIn: 0.4, speedFt: 10.5, grassMm: 3 },
    { surface: 'fairway', firmnessIn: 0.6, speedFt: 6.5, grassMm: 12 },
    { surface: 'rough', grassMm: 55, lieSpeedKeptPct: 91, lieSpinKeptPct: 70 },
    { surface: 'deepRough', grassMm: 110, lieSpeedKeptPct: 80, lieSpinKeptPct: 50 },
    { surface: 'sand', lieSpeedKeptPct: 80, lieSpinKeptPct: 85 },
  ],
}

/** What some rounds were played with instead. */
const variants: RoundSettings[] = [
  { gimmeRadius: 'autoPutt', presetId: 'casual', autoPuttOnePuttDistanceFeet: 5 },
  { enableMulligans: true, presetId: 'casual', windSpeed: 'calm', windSpeedMph: 2 },
  { scoringType: 'stableford', precipitation: 'lightRain', turfWetnessPct: 45, rainWetnessPct: 20 },
  { unitOfMeasure: 'metric', windSpeed: 'windy', windSpeedMph: 17, windGustMph: 9 },
  { gameFormat: 'scramble', greenStimp: 9 },
]

const days = ['thursday', 'friday', 'saturday', 'sunday'] as const

let played: StoredRound[] | undefined

/** Played once; each world gets a copy of it. */
export function seedSeason(courses: Course[]): StoredRound[] {
  played ??= playSeason(courses)
  return structuredClone(played)
}

function playSeason(courses: Course[]): StoredRound[] {
  const course = courses.find(({ name }) => name === greatHeathName)!
  const practice = courses.find(({ club, isPractice }) => isPractice && club === course.club)!
  const project = courses.find(({ projectId }) => projectId)!
  const lies = once(() => liesOf(course))
  const rounds = Array.from({ length: roundCount }, (_, index) => {
    // The first is the one under way, the last the oldest.
    const dice = diceOf(500 + index)
    const progress = 1 - index / roundCount
    return playRound(dice, course, lies(), index, progress)
  })
  const sessions = Array.from({ length: sessionCount }, (_, index) =>
    practise(diceOf(900 + index), practice, index),
  )
  const night = playRound(diceOf(777), project, liesOf(project), roundCount, 0.5)
  Object.assign(night, { courseKind: 'user', courseId: project.projectId })
  return [...rounds, night, ...sessions]
}

function playRound(
  dice: Dice,
  course: Course,
  lies: ReturnType<typeof liesOf>,
  index: number,
  progress: number,
): StoredRound {
  const id = `round-${index + 1}`
  const settings = {
    ...everyRound,
    ...(index % 4 === 3 && variants[(index >> 2) % variants.length]),
  }
  const isLive = index === 0
  const isAbandoned = index === 17
  const day = days[index % 4]!
  const { canvasSize } = course.frame
  const teeId = index === 22 ? 'Blue' : 'White'
  const holes = isAbandoned ? course.holes.slice(0, 6) : course.holes
  const pinOf = ({ layout }: Course['holes'][number]) =>
    layout.pins.find(({ pinDay }) => pinDay === day) ?? layout.pins[0]!
  const givenFeet = settings.gimmeRadius === 'autoPutt' ? 5 : 0
  const nerves = 1.95 - progress * 0.45 + bell(dice, 0.08)
  const shots = holes.flatMap(hole => {
    const { x, y } = pinOf(hole)
    const game = { hole, tee: teeId, lies, canvasSize, roundId: id, givenFeet }
    return playHole(dice, { ...game, pin: [x, y], mayRetake: settings.enableMulligans!, nerves })
  })
  // One was entered by hand, after the launch monitor had lost it.
  if (index === 9) shots[20]!.isMock = true
  const startedAt = isLive
    ? new Date(Date.now() - 34 * shotSeconds * 1000).toISOString()
    : daysAgo(3 + index * 6, 8 + (index % 9), (index * 17) % 60)
  const ended = Date.parse(startedAt) + shots.length * shotSeconds * 1000
  const measured = fullSwings(shots).filter(() => index < 12 && dice.chance(0.35))
  return {
    id,
    ownerId: 'player-1',
    courseKind: 'directory',
    courseId: course.id,
    courseVersionId: course.name === greatHeathName ? greatHeathBuild : null,
    courseName: course.name,
    teeId,
    startedAt,
    completedAt: isLive ? null : new Date(ended).toISOString(),
    isPractice: false,
    isPracticeFacility: false,
    abandoned: isAbandoned,
    ...settings,
    selectedPinDay: day,
    holes: holes.map(hole => {
      const { x, y } = pinOf(hole)
      const [pinX, pinY] = gamePosition([x, y], canvasSize)
      return { id: `${id}-hole-${hole.number}`, holeNumber: hole.number, pinX, pinY }
    }),
    shots,
    swings: measured.map(shot => measureSwing(dice, shot.id, progress)),
    clips: measured.filter(() => index < 5).flatMap(shot => clipsOf(shot.id)),
    builds: new Map(),
    ...(isLive && {
      shotTimes: shots.map((_, shot) => Date.parse(startedAt) + (shot + 1) * shotSeconds * 1000),
    }),
  }
}

const fullSwings = (shots: RoundShot[]) =>
  shots.filter(
    ({ isPutt, isMulligan, swingLength }) => !isPutt && !isMulligan && swingLength === 'full',
  )

const lengths: [SwingLength, number][] = [
  ['quarter', 0.46],
  ['half', 0.66],
  ['threeQuarter', 0.84],
  ['full', 1],
]

/** Through the bag, or each wedge through its swings; now and then with the driver on trial. */
function practise(dice: Dice, { id: courseId, name }: Course, index: number): StoredRound {
  const id = `session-${index + 1}`
  const isWedgeGame = index % 5 === 2
  const isTrial = index === 1 || index === 4
  const builds = new Map<string, string>()
  const shots: RoundShot[] = []
  const hit = (club: Club, swingLength: SwingLength | null, share: number) => {
    const isMishit = dice.chance(0.05)
    const carry = Math.max(
      2,
      club.carry * share * (isMishit ? dice.between(0.5, 0.8) : 1) +
        bell(dice, club.carrySpread * (0.4 + 0.6 * share)),
    )
    const offline = bell(dice, club.offlineSpread * (isMishit ? 2 : 0.3 + 0.7 * share))
    const round = (value: number) => Math.round(value * 10) / 10
    const number = shots.length + 1
    shots.push({
      id: `${id}-${number}`,
      holeNumber: 1,
      shotNumber: number,
      isMulligan: false,
      isAuto: false,
      isPutt: false,
      isMock: false,
      ignored: isMishit && dice.chance(0.3),
      penaltyType: null,
      clubUsed: club.code,
      swingLength,
      startSurface: 'tee',
      endSurface: 'fairway',
      distanceToPin: null,
      distanceToPinAfter: null,
      carryYards: round(carry * 1.01),
      totalYards: round(carry * 1.01 + club.roll),
      rawCarryYards: round(carry),
      rawOfflineYards: round(offline),
      offlineYards: round(offline * 1.05),
      ballSpeed: round(
        club.speedMph * (0.25 + 0.75 * share) * (carry / (club.carry * share)) ** 0.4,
      ),
      vla: round(club.launchDeg + bell(dice, 1)),
      hla: round((Math.atan2(offline, carry) * 180) / Math.PI),
      totalSpin: Math.round(club.spinRpm * (0.5 + 0.5 * share) + bell(dice, 230)),
      startX: null,
      startY: null,
      endX: null,
      endY: null,
    })
    return shots.at(-1)!
  }
  if (isWedgeGame) {
    for (const code of ['PW', 'WD50', 'WD54', 'WD58']) {
      for (const [length, share] of lengths) {
        for (let ball = 0; ball < 14; ball++) hit(clubOf(code), length, share)
      }
    }
  }
  if (isTrial) {
    const demo = { ...clubs[0]!, carry: 232, speedMph: 144.6, spinRpm: 2390, offlineSpread: 18 }
    for (let ball = 0; ball < 45; ball++) builds.set(hit(demo, null, 1).id, trialDriverId)
  }
  const bag = clubs.filter((_, place) => !isWedgeGame && (place + index) % 3 !== 0)
  for (const club of bag) {
    const balls = Math.round(dice.between(24, 38))
    for (let ball = 0; ball < balls; ball++) hit(club, null, 1)
  }
  const startedAt = daysAgo(1 + index * 9, 18, (index * 11) % 60)
  const measured = shots.filter(() => index < 4 && dice.chance(0.12))
  return {
    id,
    ownerId: 'player-1',
    courseKind: 'directory',
    courseId,
    courseVersionId: null,
    courseName: name,
    teeId: 'Practice',
    startedAt,
    completedAt: new Date(Date.parse(startedAt) + shots.length * 18_000).toISOString(),
    isPractice: true,
    isPracticeFacility: true,
    abandoned: false,
    unitOfMeasure: 'imperial',
    holes: [],
    shots,
    swings: measured.map(shot => measureSwing(dice, shot.id, 1 - index / sessionCount)),
    clips: measured.filter(() => index < 2).flatMap(shot => clipsOf(shot.id)),
    builds,
  }
}
