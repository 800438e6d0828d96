/** A gesture of the map editor does what it says, and nothing else. */
import { byId } from '../course/basics/by-id'
import { memoizePerRecord } from '../course/basics/memoize-per-record'
import { sameFeatureGeometry } from '../course/draft/shapes/feature-geometry'
import { ownSettings } from '../course/draft/shapes/own-settings'
import type { Point } from '../course/geometry/point'
import { distanceToRing } from '../course/geometry/pole-of-inaccessibility'
import type { FeatureSource, LayoutDocument, LayoutFeature } from '../course/layout/layout-document'
import type { PreparedSources } from '../course/sources/document/prepared-sources'
import { isClosed } from '../ui/editor/bezier/bezier-controls'
import type { FeatureEdits } from '../ui/editor/editor-inputs'
import { groupBy } from '../ui/player/shared/group-by'
import { factsThatDiffer } from './shown'
import { bendsOf, factsOf } from './shown-shapes'

/** Edges that lie close are fitted together. */
const reachM = 2

/** There and, along a line, back again. Houses, fences and car parks are straight. */
const pathOf = memoizePerRecord((shape: LayoutFeature): Point[] => {
  const bends = /^(houses|fence|parking_.*)$/.test(shape.surface) ? [] : bendsOf(shape)
  const path = shape.points.flatMap((at, node) => [at, ...bends.slice(node * 3, node * 3 + 3)])
  return shape.renderType === 'line' ? [...path, ...path.toReversed()] : path
})

const isOn = (path: readonly Point[], other: readonly Point[]) =>
  path.every(at => distanceToRing(at, other) < reachM)

const isAlike = (a: LayoutFeature, b: LayoutFeature) =>
  (a.surface === b.surface || !isClosed(a)) &&
  (sameFeatureGeometry(a, b) || (isOn(pathOf(a), pathOf(b)) && isOn(pathOf(b), pathOf(a))))

/**
 * The course finds by itself how wide a new path is, what grows in a desert, which boundary is played, which house is
 * the clubhouse, and what a new house, fence or way is; modes and materials show.
 */
const isFound = (fact: string, shape: LayoutFeature) =>
  /^(strokeWidth|desertGround|(plant|rock)Cover|notPlayed|boundary.mode|paths.surface)$/.test(
    fact,
  ) ||
  (fact === 'houseType' && shape.houseType === 'clubhouse') ||
  (/^(house|fence|path|road)Type$/.test(fact) && !shape[fact as 'pathType'])

const outlineOf = ({ pointsId, unitIds }: FeatureSource) => pointsId ?? unitIds[0]!

/** Also of a water, whose penalty area is drawn as a shape of its own. */
function settingsOf(sources: PreparedSources, outline: string) {
  const { hazardType, edgeType } = byId(sources.pointLists).get(outline)?.water ?? {}
  const own = Object.fromEntries(ownSettings(sources, outline))
  return { ...own, 'penalty area': hazardType, shore: edgeType }
}

type ShownMap = { shapes: LayoutDocument; sources: PreparedSources }

/**
 * The map shows what the editor showed as the gesture ended. `units` tells what the shapes became that are stored
 * anew, and `opened` is the map as it was at first.
 */
export function expectOnMap(
  { added, changed, removed }: FeatureEdits,
  { shapes: before, sources }: ShownMap,
  { shapes: after, sources: sourcesNow }: ShownMap,
  units: ReadonlyMap<string, string>,
  opened: LayoutDocument,
) {
  const there = groupBy(after.features, ({ id }) => {
    const source = after.sources.get(id)
    return source && outlineOf(source)
  })
  const outlineOfUnit = new Map(
    [...after.sources.values()].flatMap(source =>
      source.unitIds.map(unit => [unit, outlineOf(source)] as const),
    ),
  )
  const touched = [
    ...added,
    ...changed,
    ...before.features.filter(({ id }) => removed.includes(id)),
  ]
  const touches = (...surfaces: string[]) => touched.some(one => surfaces.includes(one.surface))
  /** Streams end at lakes, and paths at their bridges. */
  const isCutAnew = ({ surface }: LayoutFeature) =>
    surface === 'river' ? touches('lake', 'river') : /path|road/.test(surface) && touches('bridge')

  const shapes = byId(before.features)
  /** What was set for a shape alone, or for the one that it is a copy or a part of. */
  const settingsBefore = ({ id, surface, madeOf = [id] }: LayoutFeature) => {
    const [from = ''] = madeOf
    const isKept = madeOf.length === 1 && shapes.get(from)?.surface === surface
    return isKept ? settingsOf(sources, outlineOf(before.sources.get(from)!)) : {}
  }
  const expectAt = (outline: string | undefined, shape: LayoutFeature) => {
    const found = there.get(outline) ?? []
    // One that is brought to a bridge is cut there, too.
    const isInPieces = found.some(({ id }) => after.sources.get(id)?.piece)
    if (isCutAnew(shape) || isInPieces) return
    const same = found.find(one => isAlike(one, shape))
    const isTouched = touched.includes(shape)
    const what = isTouched ? 'What was edited' : 'What nobody touched'
    if (same && !isTouched) return
    if (same) {
      const was = shapes.get(shape.id)
      const wanted = { ...factsOf(shape), ...settingsBefore(shape) }
      const shown = { ...factsOf(same), ...settingsOf(sourcesNow, outline ?? '') }
      const chosen = factsThatDiffer(was ? factsOf(was) : {}, wanted)
      const lost = factsThatDiffer(wanted, shown).filter(
        fact => chosen.includes(fact) && !isFound(fact, shape),
      )
      // What is drawn as a wall, say, is a kind of fence then.
      if (lost.length === 0 || same.surface !== shape.surface) return
      throw new Error(`${what} has lost its ${lost}: ${shape.surface}`)
    }
    const how = found.length > 0 ? 'lies elsewhere' : 'is gone'
    throw new Error(`${what} ${how}: ${shape.surface} at ${shape.points[0]!.map(Math.round)}`)
  }
  const edited = new Map(changed.map(shape => [shape.id, shape]))
  const known = new Set<string>()
  for (const shape of before.features) {
    const source = before.sources.get(shape.id)
    if (!source) continue
    const outline = outlineOf(source)
    known.add(outline)
    if (!source.editable || source.derived) continue
    if (removed.includes(shape.id)) {
      const left = there.get(outline)
      if (left) throw new Error(`What was deleted is still there: ${left[0]!.surface}`)
    } else if (edited.has(shape.id)) {
      const unit = units.get(shape.id)
      expectAt(unit ? outlineOfUnit.get(unit) : outline, edited.get(shape.id)!)
    } else if (!source.role.endsWith('island')) {
      // An island shows only where nothing else covers it.
      expectAt(outline, shape)
    }
  }
  for (const shape of added) {
    const unit = units.get(shape.id)
    // Rows of objects are single ones by now.
    if (unit && !shape.surface.startsWith('library_object_'))
      expectAt(outlineOfUnit.get(unit), shape)
  }
  // A fairway is mapped with an opening under each tee that lies on it. Others show rough on the course, and do so again
  // once what was drawn over them is gone.
  const gone = before.features.filter(shape => removed.includes(shape.id) && isClosed(shape))
  const shownAtFirst = byId(opened.features)
  for (const { id, surface, points } of after.features) {
    const isOpening = after.sources.get(id)?.role.endsWith('island') && !shownAtFirst.has(id)
    if (isOpening && gone.some(shape => isOn(points, shape.points)))
      throw new Error(`What was deleted has left its opening: ${surface}`)
  }
  for (const unit of units.values()) known.add(outlineOfUnit.get(unit)!)
  for (const source of opened.sources.values()) known.add(outlineOf(source))
  for (const [outline, [shape]] of there) {
    if (outline && !known.has(outline) && !isCutAnew(shape!))
      throw new Error(`Nobody asked for this: ${shape!.surface}`)
  }
}
