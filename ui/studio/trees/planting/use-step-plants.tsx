import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import type { TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import type { Frame } from '../../../../course/geometry/frame'
import type { MapLayerInput, MapTool } from '../../../editor/editor-inputs'
import { useSameRecord } from '../../../frame/use-same-record'
import { useStoreValue } from '../../../frame/value-store'
import { mixText } from '../species/mix-entries'
import { noTreeFilter } from '../species/shown-species'
import { useTreeCounts } from '../species/use-tree-counts'
import { useCoursePlants } from '../stored/course-plants'
import type { PlantTap } from '../stored/plant-scene'
import { bareSite, type PlantSite } from './plant-state'
import { createPlantStore, type Plants } from './plant-store'
import { TreesRocksOverlay } from './trees-rocks-overlay'

type StepPlantsOptions = Partial<
  Pick<
    PlantSite,
    'drawing' | 'onTurf' | 'draft' | 'onEdit' | 'onDrop' | 'newRef' | 'hidesTrees' | 'hidesRocks'
  >
> & {
  /** What a tap with a tool of the map does; null leaves it to the map. Keep it the same. */
  tapWith?: (tool: MapTool) => PlantTap | null
  treeMix?: readonly TreeMixEntry[]
  countSpecies?: boolean
  /** The course stores its own trees, in place of the shared ones. */
  ownTrees?: boolean
}

type StepPlants = {
  plants: Plants
  /** Missing without a frame. */
  layer?: (view: MapLayerInput) => ReactNode
}

const noTaps = () => null

/** The same mix again while its shares are the same: what trees show is worked out by it. */
function useSteadyMix(given: readonly TreeMixEntry[]) {
  const text = mixText(given) ?? ''
  const [kept, setKept] = useState({ text, mix: given })
  if (kept.text === text) return kept.mix
  setKept({ text, mix: given })
  return given
}

/** Trees and rocks on the map of a step. Nothing stands there without a frame. */
export function useStepPlants(
  courseId: string,
  frame: Frame | null | undefined,
  options: StepPlantsOptions = {},
): StepPlants {
  const {
    tapWith = noTaps,
    treeMix = bareSite.mix,
    countSpecies = false,
    ownTrees = false,
    ...given
  } = options
  const own = { ...bareSite, ...given }
  const [store] = useState(createPlantStore)
  const mix = useSteadyMix(treeMix)
  const { place, ...standing } = useCoursePlants(courseId, frame, own.draft, ownTrees)
  const counts = useTreeCounts(standing.trees, mix, own.onTurf, countSpecies && place !== null)
  useEffect(() => {
    const { species } = store.tools.get().filter
    const isGone = counts.species.length > 0 && !counts.species.some(({ name }) => name === species)
    // The map would show no tree, and no list would say why.
    if (species && isGone) store.set({ filter: noTreeFilter })
  }, [store, counts])
  const site = useSameRecord<PlantSite>(
    place
      ? { ...own, ...standing, toLonLat: place.toLonLat, rockBox: place.rockBox, mix, counts }
      : bareSite,
  )
  useLayoutEffect(() => store.show(site), [store, site])
  const layer = useCallback(
    (view: MapLayerInput) => <TreesRocksOverlay view={view} store={store} tapWith={tapWith} />,
    [store, tapWith],
  )
  // With the site of this rendering: an edit and what is picked after it show together.
  const state = store.stateOf(site, useStoreValue(store.tools))
  const plants = useMemo(() => ({ ...state, store }), [state, store])
  return { plants, layer: place ? layer : undefined }
}
