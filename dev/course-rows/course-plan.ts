/** Where everything lies: the holes, the waters, the club's land and the river beside it. */
import type { Line, Point, Ring } from '../../course/geometry/point'
import { beside, curveThrough, pacesOf, ringThrough } from './curves'
import { blob, type Dice } from './map-drawing'

export type PlannedHole = {
  number: number
  par: number
  handicap: number
  /** From the back tee over the turning points to the middle of the green. */
  line: Line
  /** How far to the right of the line its cart path runs. */
  pathM: number
}

type HoleRow = [par: number, handicap: number, pathM: number, ...line: Point[]]

// Two loops that both begin and end at the clubhouse.
const holeRows: HoleRow[] = [
  [4, 7, 31, [-60, 400], [-112, 190], [-60, 40]],
  [5, 3, 31, [-45, -65], [-85, -260], [-170, -405], [-270, -460]],
  [3, 17, 29, [-325, -485], [-480, -525]],
  [4, 11, 31, [-545, -490], [-606, -300], [-560, -130]],
  [4, 1, 30, [-605, -80], [-628, 130], [-520, 290]],
  [3, 15, 29, [-470, 335], [-318, 392]],
  [5, 5, 31, [-335, 325], [-282, 120], [-325, -60], [-410, -165]],
  [4, 13, 29, [-345, -240], [-212, -160], [-175, 40]],
  [4, 9, -29, [-185, 100], [-205, 290], [-120, 460]],
  [4, 8, -30, [40, 400], [108, 205], [80, 32]],
  [3, 16, -29, [70, -62], [112, -222]],
  [5, 4, -31, [60, -272], [52, -410], [190, -520], [335, -500]],
  [4, 12, -31, [398, -518], [562, -450], [612, -275]],
  [4, 2, -31, [630, -212], [682, -25], [605, 158]],
  [4, 10, -30, [600, 220], [565, 400], [420, 500]],
  [3, 18, 75, [370, 462], [330, 315]],
  [4, 14, 30, [388, 262], [425, 80], [380, -105]],
  [5, 6, -30, [268, -120], [256, 70], [242, 235], [148, 385]],
]

export const plannedHoles = (dice: Dice): PlannedHole[] =>
  holeRows.map(([par, handicap, pathM, ...line], index) => ({
    number: index + 1,
    par,
    handicap,
    pathM,
    line: line.map(([x, y]): Point => [x + dice.between(-3, 3), y + dice.between(-3, 3)]),
  }))

export const boundary: Ring = ringThrough([
  [-640, -560],
  [-430, -600],
  [-230, -545],
  [-70, -470],
  [50, -560],
  [200, -610],
  [380, -595],
  [580, -535],
  [690, -380],
  [735, -200],
  [765, 0],
  [700, 230],
  [665, 440],
  [540, 580],
  [440, 690],
  [240, 705],
  [60, 690],
  [-90, 640],
  [-170, 530],
  [-330, 460],
  [-560, 400],
  [-680, 250],
  [-710, 60],
  [-670, -90],
  [-685, -320],
])

/** The clubhouse and what belongs to it stand around this place. */
export const clubhouse: Point = [0, 530]
export const carPark: Point = [-15, 600]
export const practiceRange: Line = [
  [130, 625],
  [395, 600],
]

export const clubDrive = curveThrough(
  [
    [-15, 622],
    [-25, 700],
    [40, 830],
    [10, 980],
    [0, 1130],
  ],
  6,
)

export type Lake = { shore: Ring; islands: Ring[]; tags: Record<string, string> }

/** The seventh and the fourteenth bend around a lake; the green of the sixteenth is an island. */
export function plannedLakes(dice: Dice): Lake[] {
  const wide = ringThrough([
    [-455, -35],
    [-370, -42],
    [-308, 40],
    [-300, 130],
    [-335, 215],
    [-410, 235],
    [-452, 170],
    [-520, 130],
    [-535, 50],
  ])
  const long = ringThrough([
    [560, -135],
    [620, -120],
    [660, -40],
    [650, 50],
    [590, 85],
    [545, 60],
    [490, 75],
    [470, 10],
    [515, -55],
  ])
  const greenLake = blob(dice, [330, 315], 104, 92, 32)
  return [
    {
      shore: wide,
      islands: [blob(dice, [-420, 95], 42, 30, 16)],
      tags: { 'teskgolf:hazard': 'red', 'teskgolf:edge': 'reeds' },
    },
    {
      shore: long,
      islands: [blob(dice, [570, -30], 26, 40, 16), blob(dice, [590, 25], 16, 14, 10)],
      tags: { 'teskgolf:hazard': 'yellow', 'teskgolf:edge': 'wall' },
    },
    {
      shore: greenLake,
      islands: [blob(dice, [330, 315], 46, 42, 24)],
      tags: { 'teskgolf:hazard': 'red', 'teskgolf:edge': 'rocks', water: 'pond' },
    },
  ]
}

/** Through both large lakes, across eight holes and into the river. */
export const creek = curveThrough(
  [
    [1150, -900],
    [960, -660],
    [850, -430],
    [800, -270],
    [745, -195],
    [690, -172],
    [645, -158],
    [600, -105],
    [548, 0],
    [490, 20],
    [400, 8],
    [300, -25],
    [180, -20],
    [75, -14],
    [-50, -14],
    [-190, -35],
    [-310, 10],
    [-400, 60],
    [-500, 90],
    [-620, 62],
    [-760, 120],
    [-960, 90],
    [-1180, 170],
    [-1452, 210],
  ],
  8,
)

export const river: Line = Array.from({ length: 151 }, (_, index) => {
  const y = -3000 + index * 40
  return [-1500 + 110 * Math.sin(y / 420), y]
})

/** It grows downstream and is never the same for long. */
export const riverWidthAt = (y: number) => 20 + y / 500 + 3 * Math.sin(y / 190)

/** It ends straight across the water, where its line runs on. */
export function riverBand(line: Line, marginM = 0): Ring {
  const side = (sign: 1 | -1) =>
    pacesOf(line, 40).map(({ at, heading }) =>
      beside(at, heading, sign * (riverWidthAt(at[1]) / 2 + marginM)),
    )
  return [...side(1), ...side(-1).reverse()]
}
