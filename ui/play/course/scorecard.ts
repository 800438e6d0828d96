/** A course's card laid out as a table, and the colours of its tees. */
import type { CourseCard, TeeBox, TeeColor } from '../../../server/types/courses'

export type ScoreRow = { label: string; cells: (number | null)[] }
export type Scorecard = { head: string[]; rows: ScoreRow[] }

type Values = readonly (number | null | undefined)[]

const positive = (value: number | null | undefined) => (value && value > 0 ? value : null)
const sum = (values: Values) =>
  values.reduce<number>((total, value) => total + (positive(value) ?? 0), 0)

export function scorecardTable({ holes, teeBoxes }: CourseCard): Scorecard {
  const isFull = holes.length >= 18
  /** Sums after the ninth and the eighteenth hole, and at the end. */
  const withSums = <Cell>(cells: Cell[], out: Cell, back: Cell, total: Cell): Cell[] =>
    isFull
      ? [...cells.slice(0, 9), out, ...cells.slice(9, 18), back, ...cells.slice(18), total]
      : [...cells, total]
  const row = (label: string, values: Values, isSummed = true): ScoreRow => {
    const nines = [values.slice(0, 9), values.slice(9, 18), values]
    const [out, back, total] = nines.map(nine => (isSummed ? sum(nine) : null))
    return { label, cells: withSums(values.map(positive), out!, back!, total!) }
  }
  const tees = teeBoxes
    .map(({ teeId }) => ({
      teeId,
      yards: holes.map(hole => hole.yardages.find(one => one.teeId === teeId)?.yardage),
    }))
    .filter(({ yards }) => sum(yards) > 0)
    .sort((a, b) => sum(b.yards) - sum(a.yards))
  return {
    head: withSums(
      holes.map(({ number }) => String(number)),
      'Out',
      'In',
      'Tot',
    ),
    rows: [
      row(
        'Par',
        holes.map(({ par }) => par),
      ),
      row(
        'HCP',
        holes.map(({ handicapIndex }) => handicapIndex),
        false,
      ),
      row(
        'HCP (W)',
        holes.map(({ handicapIndexWomen }) => handicapIndexWomen),
        false,
      ),
      ...tees.map(({ teeId, yards }) => row(teeId, yards)),
    ],
  }
}

const css = ({ r, g, b }: TeeColor) =>
  `rgb(${[r, g, b].map(part => Math.round(part * 255)).join(' ')})`

/** A combined tee, such as "Blue/White", is striped in the colours of its tees. */
export function teeColours(tee: TeeBox, all: readonly TeeBox[]): string[] {
  const names = tee.teeId.split('/').flatMap(name => name.trim() || [])
  if (!tee.isCombo || names.length < 2) return [css(tee.color)]
  return names.map(name => {
    const own = all.find(({ teeId }) => teeId.toLowerCase() === name.toLowerCase())
    return css((own ?? tee).color)
  })
}

export const stripes = (colours: readonly string[]) =>
  `linear-gradient(90deg, ${colours
    .map(
      (colour, at) =>
        `${colour} ${(at * 100) / colours.length}% ${((at + 1) * 100) / colours.length}%`,
    )
    .join(', ')})`
