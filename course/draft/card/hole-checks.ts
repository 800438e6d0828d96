/** What the card and the hole layout of a course still lack, and the words for it. */

import { insideOrNear, passesThrough, toPoint } from '../../geometry/meets-ring'
import type { Point, Ring } from '../../geometry/point'
import type { HoleLayout } from '../../layout/layout-document'

export type HoleCheck = {
  number: number
  par: number | null
  /** Has a tee and a pin. */
  placed: boolean
  /** Every pin stands on a green; null before the hole is placed. */
  green: boolean | null
  /** A fairway lies on the line of play; null where none has to. */
  fairway: boolean | null
}

export type StepToDo = { message: string; holes: number[] }

export type CheckedHole = { number: number; par: number | null; yardages: number }

/** Metres that a pin may stand off its green. */
const pinReach = 2

export function checkHolePlacements(
  { greens, fairways }: { greens: readonly Ring[]; fairways: readonly Ring[] },
  holes: readonly Pick<HoleCheck, 'number' | 'par'>[],
  layouts: readonly HoleLayout[],
): HoleCheck[] {
  const greenTests = greens.map(insideOrNear)
  const fairwayTests = fairways.map(passesThrough)
  const isOnGreen = (pin: Point) => greenTests.some(isOn => isOn(pin, pinReach))
  return holes.map(({ number, par }) => {
    const layout = layouts.find(({ holeNumber }) => holeNumber === number)
    const pins = (layout?.pins ?? []).map(toPoint)
    const tees = (layout?.teeBoxes ?? []).map(toPoint)
    if (pins.length === 0 || tees.length === 0) {
      return { number, par, placed: false, green: null, fairway: null }
    }
    const aim = layout?.aimPoint ? [toPoint(layout.aimPoint)] : []
    const meetsFairway = () =>
      tees.some(tee => pins.some(pin => fairwayTests.some(isMet => isMet([tee, ...aim, pin]))))
    return {
      number,
      par,
      placed: true,
      green: pins.every(isOnGreen),
      fairway: (par ?? 4) < 4 ? null : meetsFairway(),
    }
  })
}

/** Null when the step has nothing left to do, or is none that is checked. */
export function stepToDo(
  stepId: string,
  card: readonly CheckedHole[],
  checks: readonly HoleCheck[],
  expectedHoles: number,
): StepToDo | null {
  const known = new Set(card.map(({ number }) => number))
  const missing = Array.from({ length: expectedHoles }, (_, index) => index + 1).filter(
    number => !known.has(number),
  )
  const cardHoles = (isOpen: (hole: CheckedHole) => boolean) =>
    ascending(card.filter(isOpen).map(({ number }) => number))
  const checkedHoles = (isOpen: (check: HoleCheck) => boolean) =>
    ascending(checks.filter(isOpen).map(({ number }) => number))

  switch (stepId) {
    case 'scorecard': {
      const holes = ascending([...missing, ...cardHoles(({ par }) => !par)])
      return toDo({ holes, one: 'needs its par', several: 'need their par' })
    }
    case 'teeCard': {
      const holes = cardHoles(({ yardages }) => yardages === 0)
      const ending = 'no yardage from any tee'
      return toDo({ holes, one: `has ${ending}`, several: `have ${ending}` })
    }
    case 'holes': {
      const holes = ascending([
        ...missing,
        ...cardHoles(({ par, yardages }) => !par || yardages === 0),
      ])
      const ending = 'card filled in'
      return toDo({ holes, one: `needs its ${ending}`, several: `need their ${ending}` })
    }
    case 'layout':
      return toDo(
        {
          holes: checkedHoles(({ placed }) => !placed),
          one: 'needs its tees and pins placed',
          several: 'need their tees and pins placed',
        },
        {
          holes: checkedHoles(({ green }) => green === false),
          one: "has a pin that isn't on a green",
          several: "have a pin that isn't on a green",
        },
        {
          holes: checkedHoles(({ fairway }) => fairway === false),
          one: 'has no fairway on its line of play',
          several: 'have no fairway on their line of play',
        },
      )
    default:
      return null
  }
}

type Clause = { holes: number[]; one: string; several: string }

function toDo(...clauses: Clause[]): StepToDo | null {
  const open = clauses.filter(({ holes }) => holes.length > 0)
  if (open.length === 0) return null
  const sentences = open.map(
    ({ holes, one, several }) => `${holeListWords(holes)} ${holes.length === 1 ? one : several}.`,
  )
  return { message: sentences.join(' '), holes: ascending(open.flatMap(({ holes }) => holes)) }
}

const ascending = (numbers: readonly number[]) => [...new Set(numbers)].sort((a, b) => a - b)

/** Takes rising numbers; says "Holes 1-3 and 5". */
export function holeListWords(numbers: readonly number[]): string {
  if (numbers.length === 1) return `Hole ${numbers[0]}`
  const runs: number[][] = []
  for (const number of numbers) {
    const run = runs.at(-1)
    if (run && run.at(-1) === number - 1) run.push(number)
    else runs.push([number])
  }
  const items = runs.flatMap(run => (run.length > 2 ? `${run[0]}-${run.at(-1)}` : run.map(String)))
  const last = items.pop()
  return items.length > 0 ? `Holes ${items.join(', ')} and ${last}` : `Holes ${last}`
}
