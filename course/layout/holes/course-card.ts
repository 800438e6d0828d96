/** A course's card: its tees and what each hole plays to. */
import type { Projector } from '../../geometry/point'
import { isComboTee } from './tee-boxes'
import { type Color, cardTeeColor } from './tee-colors'
import { holeGeometry, type VectorCourse, vectorHoleNumber, vectorHoles } from './vector-course'

export const yardsPerMetre = 1.09361

export interface CardTee {
  name: string
  colorHex: string | null
  ratingMen: number | null
  ratingWomen: number | null
  slopeMen: number | null
  slopeWomen: number | null
}

export interface CardYardage {
  /**
   * Has to equal the name of a CardTee once both are normalized, as the two are joined by name
   * alone.
   */
  tee: string
  yardage: number
  /** The tee whose ground this one uses here. */
  playsFrom?: string
}

export interface CardHole {
  number: number
  par: number
  parWomen?: number | null
  handicapIndexMen: number | null
  handicapIndexWomen: number | null
  yardages: CardYardage[]
}

export interface CourseCard {
  tees: CardTee[]
  holes: CardHole[]
}

export interface CourseScorecard {
  teeBoxes: {
    teeId: string
    color: Color
    courseRating: number | null
    slopeRating: number | null
    courseRatingWomen: number | null
    slopeRatingWomen: number | null
    isCombo?: true
  }[]
  holes: {
    number: number
    par: number
    /**
     * Left out when it is unknown or the same as par.
     */
    parWomen?: number
    handicapIndex: number | null
    handicapIndexWomen: number | null
    yardages: { teeId: string; yardage: number; scorecardYardage?: number }[]
  }[]
}

/** Writes names in capitals, as cards print them, like the others. */
export function normalizeTeeName(name: string): string {
  // BLUE/WHITE becomes Blue/White. Names with a small letter, or without a capital from A to Z,
  // are returned as they are.
  if (!/[A-Z]/.test(name) || name !== name.toUpperCase()) return name
  return name.toLowerCase().replace(/(^|[\s\-/(])[a-z]/g, start => start.toUpperCase())
}

const ratings = ['ratingMen', 'slopeMen', 'ratingWomen', 'slopeWomen'] as const

/** Evens out the tee names and joins tees that play the same yardage on every hole. */
export function normalizeCard(card: CourseCard): CourseCard {
  const holes = card.holes.map(hole => ({
    ...hole,
    yardages: hole.yardages.map(entry => ({
      ...entry,
      tee: normalizeTeeName(entry.tee),
      ...(entry.playsFrom && { playsFrom: normalizeTeeName(entry.playsFrom) }),
    })),
  }))
  const tees: CardTee[] = []
  const teesByYardages = new Map<string, CardTee>()
  const merged = new Set<string>()
  for (const { name, ...tee } of card.tees) {
    const own = { name: normalizeTeeName(name), ...tee }
    // A tee without an entry on a hole counts as 0 there, so the key has one place for each hole,
    // as in 380,0,510.
    const yardages = holes.map(
      hole => hole.yardages.find(entry => entry.tee === own.name)?.yardage ?? 0,
    )
    const key = yardages.join(',')
    const twin = teesByYardages.get(key)
    if (twin) {
      // The tee listed first keeps its own ratings, and a later twin fills just the empty ones. A
      // White rated 71.2 for men and a second White rated 73.5 for women thus become one tee with
      // both.
      for (const rating of ratings) twin[rating] ??= own[rating]
      merged.add(own.name)
      continue
    }
    tees.push(own)
    // Tees without yardages share a key of zeros. Leaving them out of the map keeps them from
    // being joined as twins.
    if (yardages.some(yardage => yardage > 0)) teesByYardages.set(key, own)
  }
  if (merged.size === 0) return { tees, holes }

  // A card may list one tee for men and again for women. The tee that stays then bears the
  // merged one's name, and must keep its yardages, once.
  const staying = new Set(tees.map(tee => tee.name))
  // If Gold was merged into Blue, Gold's entries go. If a second White was merged into the first,
  // the name is in both sets, and each hole keeps its first White entry.
  return {
    tees,
    holes: holes.map(hole => ({
      ...hole,
      yardages: hole.yardages.filter(
        (entry, index, all) =>
          !merged.has(entry.tee) ||
          (staying.has(entry.tee) && all.findIndex(({ tee }) => tee === entry.tee) === index),
      ),
    })),
  }
}

export function scorecardOf(card: CourseCard): CourseScorecard {
  // Tee boxes and yardages both take their teeId from the normalized names, so this has to come
  // first.
  const { tees, holes } = normalizeCard(card)
  return {
    teeBoxes: tees.map(tee => ({
      teeId: tee.name,
      color: cardTeeColor(tee),
      courseRating: tee.ratingMen ?? null,
      slopeRating: tee.slopeMen ?? null,
      courseRatingWomen: tee.ratingWomen ?? null,
      slopeRatingWomen: tee.slopeWomen ?? null,
      ...(isComboTee(tee.name) && { isCombo: true }),
    })),
    holes: holes.map(hole => ({
      number: hole.number,
      par: hole.par,
      ...(hole.parWomen != null && hole.parWomen !== hole.par && { parWomen: hole.parWomen }),
      handicapIndex: hole.handicapIndexMen,
      handicapIndexWomen: hole.handicapIndexWomen,
      yardages: hole.yardages.map(({ tee, yardage }) => ({
        teeId: tee,
        yardage,
        ...(yardage > 0 && { scorecardYardage: yardage }),
      })),
    })),
  }
}

/** A card measured from the tee positions, for a vector course that comes without one. */
export function cardFromVector(course: VectorCourse, project: Projector): CourseCard {
  const holes = vectorHoles(course).map((hole, index): CardHole => {
    const { teesBackToFwd, greenCenter } = holeGeometry(hole, project)
    // Tee positions tell neither par nor handicap index, so par is 4 throughout and the index
    // follows the order of the holes. Yardage is the straight distance from tee to green centre:
    // 150 m gives 164.
    return {
      number: vectorHoleNumber(hole, index),
      par: 4,
      handicapIndexMen: index + 1,
      handicapIndexWomen: index + 1,
      yardages: teesBackToFwd.map(([x, y], tee) => ({
        tee: `Tee ${tee + 1}`,
        yardage: Math.round(Math.hypot(x - greenCenter[0], y - greenCenter[1]) * yardsPerMetre),
      })),
    }
  })
  // The 0 covers a course without holes, where Math.max would give -Infinity. A hole with fewer
  // tees lacks entries for the highest numbers, which normalizeCard counts as 0.
  const teeCount = Math.max(0, ...holes.map(hole => hole.yardages.length))
  const tees = Array.from({ length: teeCount }, (_, index) => ({
    name: `Tee ${index + 1}`,
    colorHex: null,
    ratingMen: null,
    ratingWomen: null,
    slopeMen: null,
    slopeWomen: null,
  }))
  return { tees, holes }
}
