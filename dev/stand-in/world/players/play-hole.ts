/** Plays a hole shot by shot: clubs chosen by distance and lie, with their natural spread. */

import type { Point } from '../../../../course/geometry/point'
import { yardsPerMetre } from '../../../../course/layout/holes/course-card'
import type { RoundShot } from '../../../../server/types/rounds'
import type { SwingLength } from '../../../../server/types/stats'
import type { Dice } from '../../../course-rows/map-drawing'
import type { StoredHole } from '../course/furnish-hole'
import { type Club, clubOf, clubs } from './bag'
import type { Lies } from './lies'

const feetPerYard = 3

type HoleToPlay = {
  hole: StoredHole
  tee: string
  pin: Point
  lies: Lies
  canvasSize: number
  /** Shots carry it before the hole's number. */
  roundId: string
  /** Putts from so many feet are given, as a stroke the game adds. */
  givenFeet: number
  mayRetake: boolean
  /** How much wider she scatters than on the range: less as the season goes on. */
  nerves: number
}

/** How much of a full carry each lie leaves, and how much wider the ball flies. */
const lieEffects = new Map<string, [carry: number, spread: number]>([
  ['semi_rough', [0.97, 1.15]],
  ['rough', [0.91, 1.4]],
  ['deep_rough', [0.8, 1.9]],
  ['pine_straw', [0.88, 1.4]],
  ['sand', [0.8, 1.6]],
])
const longestFrom = new Map([
  ['fairway', 'W3'],
  ['semi_rough', 'W5'],
  ['rough', 'H4'],
  ['deep_rough', 'I7'],
  ['pine_straw', 'I6'],
  ['sand', 'I7'],
])
const swings: [length: SwingLength, share: number][] = [
  ['quarter', 0.46],
  ['half', 0.66],
  ['threeQuarter', 0.84],
]

/** Two fair draws make one of a bell curve. */
export const bell = (dice: Dice, spread: number) =>
  spread * Math.sqrt(-2 * Math.log(dice.between(1e-9, 1))) * Math.cos(dice.between(0, 2 * Math.PI))

const tenth = (value: number) => Math.round(value * 10) / 10
const away = ([ax, ay]: Point, [bx, by]: Point) => Math.hypot(ax - bx, ay - by) * yardsPerMetre

export function playHole(dice: Dice, game: HoleToPlay): RoundShot[] {
  const { hole, tee, pin, lies, canvasSize, roundId, givenFeet, mayRetake, nerves } = game
  const box = hole.layout.teeBoxes.find(({ label }) => label === tee) ?? hole.layout.teeBoxes[0]!
  const shots: RoundShot[] = []
  let ball: Point = [box.x, box.y]
  let number = 1

  const record = (shot: Partial<RoundShot>, from: Point, to: Point) => {
    const isHoled = shot.distanceToPinAfter === 0
    const [startX, startY] = gamePosition(from, canvasSize)
    const [endX, endY] = gamePosition(to, canvasSize)
    shots.push({
      id: `${roundId}-${hole.number}-${shots.length + 1}`,
      holeNumber: hole.number,
      shotNumber: number,
      isMulligan: false,
      isAuto: false,
      isPutt: false,
      isMock: false,
      ignored: false,
      penaltyType: null,
      clubUsed: 'PT',
      swingLength: null,
      startSurface: lies.at(from),
      endSurface: lies.at(to),
      distanceToPin: tenth(away(from, pin)),
      distanceToPinAfter: isHoled ? 0 : Math.max(0.1, tenth(away(to, pin))),
      carryYards: null,
      totalYards: tenth(away(from, to)),
      rawCarryYards: null,
      rawOfflineYards: null,
      offlineYards: null,
      ballSpeed: null,
      vla: null,
      hla: null,
      totalSpin: null,
      startX,
      startY,
      endX,
      endY,
      ...shot,
    })
    return shots.at(-1)!
  }

  while (number < 13) {
    const surface = number === 1 ? 'tee' : lies.at(ball)
    const left = away(ball, pin)
    if (surface === 'green' || left < 4) {
      const feet = left * feetPerYard
      const isGiven = feet <= givenFeet
      const isIn = isGiven || dice.chance(1 / (1 + (feet / 7.4) ** 1.9)) || number === 12
      const rest = Math.max(0.13, Math.abs(bell(dice, left * 0.11 + 0.2)))
      const angle = dice.between(0, 2 * Math.PI)
      const next: Point = isIn
        ? pin
        : [
            pin[0] + (Math.cos(angle) * rest) / yardsPerMetre,
            pin[1] + (Math.sin(angle) * rest) / yardsPerMetre,
          ]
      const putt = { isPutt: true, isAuto: isGiven, ...(isIn && { distanceToPinAfter: 0 }) }
      const rolled = isGiven
        ? {}
        : { ballSpeed: tenth(2.2 + Math.sqrt(left) * 2), vla: 0, hla: tenth(bell(dice, 0.9)) }
      record({ ...putt, ...rolled }, ball, next)
      if (isIn) break
      ball = next
      number++
      continue
    }

    const { club, swingLength, share } = chooseClub(surface, left, number, hole.par)
    const [kept, wider] = lieEffects.get(surface) ?? [1, 1]
    const target = targetFrom(ball, hole, pin, club.carry * kept + club.roll, number)
    // Nobody hits every ball as on the range.
    const isMishit = dice.chance(0.05 * nerves)
    const rawCarry = club.carry * share * (isMishit ? dice.between(0.5, 0.85) : 1)
    const flown = Math.max(
      3,
      rawCarry + bell(dice, nerves * club.carrySpread * (0.45 + 0.55 * share)),
    )
    const raw = bell(
      dice,
      nerves * club.offlineSpread * (0.35 + 0.65 * share) * (isMishit ? 1.6 : 1),
    )
    const [carry, offline] = [flown * kept, raw * wider]
    const heading = Math.atan2(target[1] - ball[1], target[0] - ball[0])
    const along = (forward: number, aside: number): Point => [
      ball[0] + (Math.cos(heading) * forward - Math.sin(heading) * aside) / yardsPerMetre,
      ball[1] + (Math.sin(heading) * forward + Math.cos(heading) * aside) / yardsPerMetre,
    ]
    const landing = lies.at(along(carry, offline))
    const roll = landing === 'fairway' ? club.roll : landing === 'sand' ? 0 : club.roll * 0.4
    const end = along(carry + roll, offline * 1.04)
    const endSurface = lies.at(end)
    const penaltyType = lies.isOut(end) ? 'ob' : endSurface === 'water' ? 'water' : null
    const speed = club.speedMph * (0.25 + 0.75 * share) * (flown / (club.carry * share)) ** 0.4
    const isRetaken = mayRetake && number === 1 && (penaltyType !== null || isMishit)
    record(
      {
        clubUsed: club.code,
        swingLength,
        isMulligan: isRetaken,
        startSurface: surface,
        endSurface,
        penaltyType: isRetaken ? null : penaltyType,
        carryYards: tenth(carry),
        totalYards: tenth(carry + roll),
        rawCarryYards: tenth(flown),
        rawOfflineYards: tenth(raw),
        offlineYards: tenth(offline),
        ballSpeed: tenth(speed),
        vla: tenth(club.launchDeg + bell(dice, 1.1)),
        hla: tenth((Math.atan2(raw, flown) * 180) / Math.PI),
        totalSpin: Math.round(club.spinRpm * (0.5 + 0.5 * share) + bell(dice, 260)),
      },
      ball,
      end,
    )
    if (isRetaken) continue
    number++
    if (penaltyType === 'water') ball = dropBehind(ball, end, lies)
    else if (!penaltyType) ball = end
  }
  return shots
}

/** The game counts centimetres from the far corner of the canvas. */
export const gamePosition = ([x, y]: Point, canvasSize: number): Point => [
  Math.round((canvasSize - x) * 100),
  Math.round((canvasSize - y) * 100),
]

type Choice = { club: Club; swingLength: SwingLength; share: number }

function chooseClub(surface: string, left: number, number: number, par: number): Choice {
  if (number === 1 && par > 3) return { club: clubs[0]!, swingLength: 'full', share: 1 }
  const kept = lieEffects.get(surface)?.[0] ?? 1
  const wanted = left / kept
  const longest = clubOf(longestFrom.get(surface) ?? 'W3')
  const playable = clubs.filter(({ carry }) => carry <= longest.carry)
  const full = playable.find(({ carry, roll }) => carry + roll * 0.4 <= wanted + 4)
  if (full) return { club: full, swingLength: 'full', share: 1 }
  const lob = playable.at(-1)!
  const [swingLength, share] = swings.reduce((best, swing) =>
    Math.abs(swing[1] * lob.carry - wanted) < Math.abs(best[1] * lob.carry - wanted) ? swing : best,
  )
  // A chip is as short as it has to be.
  return { club: lob, swingLength, share: Math.min(share, Math.max(0.08, wanted / lob.carry)) }
}

/** The aim point, the flag, or as far along the hole as the club goes. */
function targetFrom(
  ball: Point,
  { layout: { aimPoint, playLine = [] } }: StoredHole,
  pin: Point,
  reachYards: number,
  number: number,
): Point {
  if (number === 1 && aimPoint) return [aimPoint.x, aimPoint.y]
  if (away(ball, pin) <= reachYards + 15) return pin
  const ahead = playLine.filter(node => away(node, pin) < away(ball, pin) - 40)
  const next = ahead[0] ?? pin
  const room = reachYards - away(ball, next)
  const after = ahead[1] ?? pin
  if (room <= 0) return next
  const share = Math.min(1, room / Math.max(1, away(next, after)))
  return [next[0] + (after[0] - next[0]) * share, next[1] + (after[1] - next[1]) * share]
}

function dropBehind(from: Point, wet: Point, lies: Lies): Point {
  for (let share = 0.95; share > 0; share -= 0.04) {
    const place: Point = [
      from[0] + (wet[0] - from[0]) * share,
      from[1] + (wet[1] - from[1]) * share,
    ]
    if (lies.at(place) !== 'water') return place
  }
  return from
}
