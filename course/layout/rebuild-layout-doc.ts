/**
 * Shows a draft's edits at once: builds only the shapes that they reach, as a part of the whole
 * course, and lays them into the layout that the worker built.
 */

import { memoizePerRecord } from '../basics/memoize-per-record'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import type { Line } from '../geometry/point'
import {
  type DecodeMemory,
  decodePreparedSources,
  newDecodeMemory,
} from '../sources/document/decode-sources'
import type { PreparedSources, SourceUnit } from '../sources/document/prepared-sources'
import { collectPointListRefs, pointListRefsOf, unitAliasOf } from '../sources/document/source-refs'
import type { OsmCtx, OsmGolf } from '../sources/map/map-context'
import type { CanvasHeightmap } from '../sources/terrain/canvas-heightmap'
import type { TraceInput } from '../sources/trace/trace-input'
import { type AffectedSources, affectedSources, warmAffectedSources } from './affected-sources'
import type { FitMemory } from './curve-fitting'
import { edgesAround } from './edges-around'
import { IncrementalSharedEdges } from './incremental-shared-edges'
import type { FeatureSource, HoleLayout, LayoutDocument, LayoutFeature } from './layout-document'
import type { PartOfCourse } from './layout-options'
import { mergeLayoutDoc } from './merge-layout-doc'
import { decodeForLayout, layoutOfDecoded, type NativeGround } from './project-sources'

/**
 * `doc` has to be the layout of exactly these `sources`: edits are found by comparing with them,
 * and what the edits do not reach is taken over from `doc`.
 */
export type LayoutBase = {
  sources: PreparedSources
  /** Keep one object for each course: what is worked out for its shapes hangs on it. */
  input: TraceInput
  layouts: HoleLayout[] | null
  ground: NativeGround
  doc: LayoutDocument
  yardFences: readonly Line[]
  heightmap?: CanvasHeightmap | null
}

type Memory = {
  around: DecodeMemory
  part: DecodeMemory
  fits: FitMemory
  edges: IncrementalSharedEdges
  /** Whose first edit need not wait. */
  warm: WeakSet<SourceUnit>
}

/**
 * The course's input serves only as the key. An equal copy of it would start with an empty memory.
 */
const memoryOf = memoizePerRecord((_course: TraceInput): Memory => {
  const around = newDecodeMemory()
  // The same rings in both, so that a shape is recognised in its surroundings.
  const part = { rings: around.rings, values: around.values }
  const edges = new IncrementalSharedEdges()
  return { around, part, fits: new WeakMap(), edges, warm: new WeakSet() }
})

/**
 * Finds what differs from the base's sources, builds those units as a part, and swaps the shapes
 * concerned. The base's own `doc` comes back when there is nothing to do or when the part cannot
 * be built by itself.
 */
export function rebuildLayoutDoc(
  base: LayoutBase,
  sources: PreparedSources,
  nativeGround = base.ground,
): LayoutDocument {
  const { doc } = base
  if (sources === base.sources) return doc
  const affected = affectedSources(base.sources, sources)
  const units = affected && unitsToBuild(sources, affected)
  if (!units) return doc
  const part = buildPart(base, sources, units, nativeGround)
  const isRebuilt = rebuiltTest(affected)
  // The same test picks the shapes to take out of the old layout and those to put in from the
  // part. With two different tests, a shape could end up twice or vanish. Layer names are looked
  // up in the layout that the features come from.
  const rebuiltIn = ({ layers, features, sources: origins }: LayoutDocument) => {
    const names = new Map(layers.map(({ id, name }) => [id, name]))
    return features.filter(feature =>
      isRebuilt(feature, origins.get(feature.id), names.get(feature.layerId) ?? ''),
    )
  }
  const takenOut = new Set(rebuiltIn(doc).map(({ id }) => id))
  return mergeLayoutDoc(doc, takenOut, part, rebuiltIn(part))
}

const warmedTogether = 4

/** Works out, step by step, what the first edits would otherwise wait for. */
export function* warmLayoutDocIndex(base: LayoutBase): Generator<void, void> {
  const { sources } = base
  // Without units this draws no edited shape, but it already decodes the surroundings and works
  // out edges.
  buildPart(base, sources, [], base.ground)
  yield
  warmAffectedSources(sources)
  const { warm } = memoryOf(base.input)
  // Warmed units are remembered by record, so a run that was left at a `yield` can be followed by
  // another that skips them. An edited unit is a new record and gets its turn again.
  const units = sources.units.filter(unit => golfSlot(unit.slot) && !warm.has(unit))
  // Ten units make groups of 4, 4 and 2, with a pause before each.
  for (let place = 0; place < units.length; place += warmedTogether) {
    yield
    const some = units.slice(place, place + warmedTogether)
    // One that stands for another cannot be built without it.
    const whole = some.filter(({ value }) => unitAliasOf(value) === null)
    buildPart(base, sources, whole, base.ground)
    // Units that stand for others are marked as well, though they were not built, so that later
    // runs pass over them.
    for (const unit of some) warm.add(unit)
  }
}

function buildPart(
  base: LayoutBase,
  sources: PreparedSources,
  units: SourceUnit[],
  nativeGround: NativeGround,
): LayoutDocument {
  const { input, layouts, yardFences, heightmap } = base
  const memory = memoryOf(input)
  const partial = cutSources(sources, units)
  // The units are cut down, but edges and surroundings come from the full `sources`, so that the
  // part fits its neighbours.
  const partOf: PartOfCourse = {
    sharedEdges: edgesAround(sources, partial.pointLists, memory.edges),
    around: courseAround(sources, memory.around),
    fits: memory.fits,
  }
  const settings = { input, layouts, nativeGround, options: { partOf }, heightmap, yardFences }
  return layoutOfDecoded(partial, decodeForLayout(partial, memory.part), settings)
}

/** The golf of the sources, as the builder reads it. */
export function golfOf(base: LayoutBase, sources: PreparedSources): OsmGolf | undefined {
  return courseAround(sources, memoryOf(base.input).around).osmGolf ?? undefined
}

/** Layers that are made from all of a slot, among them shapes that come from no single entry. */
const layersOfSlots: ReadonlyMap<string, readonly string[]> = new Map([
  ['groundBands', ['Course Ground', 'Course Rough', 'Pine Straw', 'Pine Straw Islands']],
  ['treeGroundBands', ['Tree Ground', 'Tree Pine Straw', 'Tree Pine Straw Islands']],
  ['parkingTiers', ['Parking Tiers']],
  ['osmGolf.courseBoundary', ['Out of Bounds']],
])

function rebuiltTest({ units, lists, slots, removed, hasNewWires }: AffectedSources) {
  // A change in one of these slots makes its layers count as rebuilt as a whole, since some of
  // their shapes cannot be traced to one unit.
  const layers = new Set([...slots].flatMap(slot => layersOfSlots.get(slot) ?? []))
  return (feature: LayoutFeature, source: FeatureSource | undefined, layer: string): boolean => {
    // Inner boundaries are judged by their source like other shapes, even when the layer is drawn
    // anew.
    if (layers.has(layer) && feature.outOfBoundsMode !== 'inner') return true
    if (!source) return hasNewWires && feature.surface === 'power_line'
    const { pointsId, unitIds, derived } = source
    // `removed` matters for the old layout: a deleted bunker is taken out there, and the part has
    // nothing to put in its place. A derived shape also follows the list it was made from.
    return (
      (pointsId !== null && lists.has(pointsId)) ||
      unitIds.some(id => units.has(id) || removed.has(id)) ||
      (!!derived && 'of' in derived && lists.has(derived.of))
    )
  }
}

/** None when an entry stands for one that is not built again. */
function unitsToBuild(
  sources: PreparedSources,
  affected: AffectedSources,
): SourceUnit[] | undefined {
  // Settings always come along, because decoding turns them into looks, and a part without them
  // would be drawn in the wrong style.
  const units = sources.units.filter(
    ({ id, slot }) => affected.units.has(id) || slot === 'groundSettings',
  )
  const ids = new Set(units.map(({ id }) => id))
  // If A stands for B and only A was reached, the part would lack B, so nothing is built.
  const isWhole = units.every(({ value }) => {
    const alias = unitAliasOf(value)
    return alias === null || ids.has(alias)
  })
  return isWhole ? units : undefined
}

function cutSources(sources: PreparedSources, units: SourceUnit[]): PreparedSources {
  // The context is passed on whole, so the lists it refers to must stay even if no chosen unit
  // uses them.
  const named = new Set(collectPointListRefs(sources.context))
  for (const { value } of units) for (const id of pointListRefsOf(value)) named.add(id)
  return { ...sources, units, pointLists: sources.pointLists.filter(({ id }) => named.has(id)) }
}

const golfSlot = (slot: string) => slot.startsWith('osmGolf.')
const aroundSlots: ReadonlySet<string> = new Set([
  'osmCtx.waterRings',
  'osmCtx.oceanRings',
  'osmCtx.waterIslandRings',
  'osmCtx.bridges',
] satisfies SourceSlot[])

/**
 * Remembered for each array of units, so such an array must not be changed in place.
 */
const unitsAround = memoizePerRecord((units: readonly SourceUnit[]) =>
  units.filter(({ slot }) => golfSlot(slot) || aroundSlots.has(slot)),
)

/** The course that the rebuilt shapes have to fit into. */
function courseAround(sources: PreparedSources, memory: DecodeMemory): PartOfCourse['around'] {
  const partial = cutSources(sources, unitsAround(sources.units))
  const { prepared } = decodePreparedSources(partial, memory)
  const golf = prepared.osmGolf as OsmGolf | null | undefined
  const { waterRings, oceanRings, waterIslandRings, bridges } = (prepared.osmCtx ??
    {}) as Partial<OsmCtx>
  // Ocean rings are told apart by identity, which relies on decoding to give the same ring object
  // in both lists. With no ocean rings the set is empty and all water counts as lakes.
  const oceans = new Set(oceanRings)
  return {
    osmGolf: golf,
    waterIslandRings,
    lakeRings: waterRings?.filter(ring => !oceans.has(ring)),
    bridges,
  }
}
