/**
 * The parts of a course that the game is given beside its layout. Most edits touch none of them, so
 * that each is made anew only when something it is made from has changed.
 */

import { memoizeLatest } from '../basics/memoize-latest'
import { memoizePerRecord } from '../basics/memoize-per-record'
import type { DraftChange } from '../draft/changes/draft-change'
import { applyWaterStretchEdits, waterStretchEditsById } from '../draft/shapes/water-edits'
import type { Frame } from '../geometry/frame'
import { courseWaterEdges } from '../layout/course-water-edges'
import type { LayoutDocument, LayoutFeature } from '../layout/layout-document'
import type { PreparedCourse } from '../layout/prepared-layout-options'
import { readPreparedSources } from '../sources/document/decode-sources'
import type { PreparedSources, WaterRecord } from '../sources/document/prepared-sources'
import { pointListRefsOf } from '../sources/document/source-refs'
import type { StoredScenery } from '../sources/map/scenery'
import type { WaterEdgeRun } from '../sources/map/water-edges'
import { adoptPlacementMeshes, buildSceneryFile, changedHouseRows } from './changed-houses'
import { steadyList } from './steady-list'
import { waterEdgesJson } from './studio-records'

const isHouse = ({ surface }: LayoutFeature) => surface === 'houses'

export function housesForTheGame() {
  const current = steadyList<LayoutFeature>()
  const reference = steadyList<LayoutFeature>()
  const changedOf = memoizeLatest(
    (houses: readonly LayoutFeature[], before: readonly LayoutFeature[]) =>
      changedHouseRows({
        current: { features: [...houses] },
        stored: null,
        base: { features: [...before] },
      }),
  )
  const withMeshes = memoizeLatest(adoptPlacementMeshes)
  const sceneryFile = memoizeLatest(buildSceneryFile)

  /** `before` is the layout that the draft's edits were laid over. */
  return (
    layout: Pick<LayoutDocument, 'features'>,
    before: Pick<LayoutDocument, 'features'>,
    scenery: StoredScenery | null,
    frame: Frame,
  ) => {
    const houses = current(layout.features.filter(isHouse))
    const changed = changedOf(houses, reference(before.features.filter(isHouse)))
    const drawn = withMeshes(houses, changed, scenery)
    const changedHouses = new Map(
      drawn.flatMap((house, index) => (house === houses[index] ? [] : [[house.id, house]])),
    )
    return {
      features:
        changedHouses.size === 0
          ? layout.features
          : layout.features.map(shape => changedHouses.get(shape.id) ?? shape),
      scenery: sceneryFile(scenery, changed, frame, drawn),
    }
  }
}

const waterSlots = new Set<string>([
  'osmCtx.waterRings',
  'osmCtx.waterIslandRings',
  'osmGolf.courseBoundary',
])

type Drawn = Pick<LayoutDocument, 'features' | 'sources'>

/** What dresses the banks of a course's waters. */
export function waterEdgeSources(sources: PreparedSources, layout: Drawn): WaterEdgeRun[] {
  const units = sources.units.filter(({ slot }) => waterSlots.has(slot))
  const named = new Set(units.flatMap(({ value }) => pointListRefsOf(value)))
  const pointLists = sources.pointLists.filter(({ id }) => named.has(id))
  const waters = readPreparedSources({ ...sources, units, pointLists }) as unknown as PreparedCourse
  return courseWaterEdges(waters, layout.features, river => riverWater(sources, layout, river))
}

function riverWater(
  { pointLists }: PreparedSources,
  { sources }: Drawn,
  { id, surface }: LayoutFeature,
): WaterRecord | undefined {
  const pointsId = surface === 'river' && sources.get(id)?.pointsId
  return pointsId ? waterOfLists(pointLists).get(pointsId) : undefined
}

const waterOfLists = memoizePerRecord(
  (lists: PreparedSources['pointLists']) =>
    new Map(lists.flatMap(({ id, water }) => (water ? [[id, water]] : []))),
)

export function waterEdgesForTheGame() {
  const units = steadyList<unknown>()
  const rivers = steadyList<unknown>()
  const stretches = steadyList<DraftChange>()
  let last: { from: unknown[]; text: string | null } | null = null

  return (
    sources: PreparedSources,
    layout: Drawn,
    changes: readonly DraftChange[],
    canvasSize: number,
  ): string | null => {
    const waterUnits = sources.units.filter(({ slot }) => waterSlots.has(slot))
    const lists = waterLists(sources, waterUnits)
    const edits = stretches(changes.filter(({ op }) => op === 'waterStretch'))
    const from = [
      units([...waterUnits, ...lists]),
      rivers(layout.features.filter(({ surface }) => surface === 'river')),
      edits,
      canvasSize,
    ]
    if (last?.from.every((part, index) => part === from[index])) return last.text
    let text: string | null = null
    try {
      const edited = applyWaterStretchEdits(sources, waterStretchEditsById(edits))
      text = waterEdgesJson(waterEdgeSources(edited, layout), canvasSize)
    } catch (error) {
      // The game then dresses the banks itself.
      console.warn('The water edges could not be worked out for the game:', error)
    }
    last = { from, text }
    return text
  }
}

function waterLists({ pointLists }: PreparedSources, units: PreparedSources['units']) {
  const named = new Set(units.flatMap(({ value }) => pointListRefsOf(value)))
  return pointLists.filter(({ id, water }) => water || named.has(id))
}
