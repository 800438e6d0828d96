/**
 * Fairways and fringes are mapped with openings where other golf lies on them. Nobody sees these until that golf
 * is gone or lies elsewhere: then they would show as patches of rough.
 */
import { byId } from '../../basics/by-id'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import { MostlyInside } from '../../geometry/mostly-inside'
import type {
  PreparedSources,
  SourceEdit,
  SourceUnit,
} from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'

/** In the order in which they are painted. */
const golfAreas = ['fairways', 'fringes', 'tees', 'bunkers', 'greens', 'paths'] as const
const heights = new Map<SourceSlot, number>(
  golfAreas.map((area, height) => [`osmGolf.${area}`, height]),
)
const openingHeights = new Map<string, number>(
  golfAreas.map((area, height) => [`osmGolf.islands.${area}`, height]),
)

/** By opening, the golf that hides it. */
export const hiddenOpenings = memoizePerRecord(({ units, pointLists }: PreparedSources) => {
  const hidden = new Map<string, SourceUnit>()
  const openings = units.filter(({ slot }) => openingHeights.has(slot))
  if (openings.length === 0) return hidden
  const lists = byId(pointLists)
  const outlineOf = ({ value }: SourceUnit) =>
    lists.get(pointListRefsOf(value)[0] ?? '')?.points ?? []
  const isles = new MostlyInside(
    units.filter(({ slot }) => slot === 'osmCtx.waterIslandRings').map(outlineOf),
  )
  const golf = units.flatMap(unit => {
    const height = heights.get(unit.slot)
    return height === undefined ? [] : { unit, height, area: new MostlyInside([outlineOf(unit)]) }
  })
  for (const opening of openings) {
    const outline = outlineOf(opening)
    // The golf of islands is painted over the water, and their openings under it.
    if (isles.holds(outline)) continue
    const own = openingHeights.get(opening.slot)!
    const over = golf.find(({ height, area }) => height > own && area.holds(outline))
    if (over) hidden.set(opening.id, over.unit)
  }
  return hidden
})

/**
 * Fills the openings whose golf the edits take away, move or reshape. They stay so: under that golf, nobody sees it.
 * `stored` is the course as it was opened.
 */
export function openingEdits(
  stored: PreparedSources,
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): SourceEdit[] {
  const touched = new Set(
    edits.map(edit =>
      edit.op === 'points' ? edit.pointsId : edit.op === 'remove' ? edit.unitId : null,
    ),
  )
  const isTouched = ({ id, value }: SourceUnit) =>
    [id, ...pointListRefsOf(value)].some(one => touched.has(one))
  const filled = [...hiddenOpenings(stored)].flatMap(([opening, golf]) =>
    isTouched(golf) && !touched.has(opening) ? opening : [],
  )
  if (filled.length === 0) return []
  const there = byId(sources.units)
  return filled.flatMap(unitId => (there.has(unitId) ? { op: 'remove', unitId } : []))
}
