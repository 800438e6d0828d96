import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Frame } from '../../../course/geometry/frame'
import type { LayerPick, MapLayerInput } from '../../editor/editor-inputs'
import { createValueStore } from '../../frame/value-store'
import { useCoursePlants } from './course-plants'
import {
  isTreeAreaShapeId,
  parseTreeAreaShapeId,
  treeAreaAt,
  treeAreaOrigin,
} from './drawn-tree-areas'
import { FindTrees, PlantedSpecies } from './find-trees'
import { mixText } from './mix-entries'
import { NewAreaOptions, NewRockOptions, NewTreeOptions } from './new-plant-options'
import { pickedPlants, pickText } from './picked-plants'
import {
  freshPlantTools,
  type PlantContext,
  type PlantTools,
  plantCommands,
} from './plant-commands'
import { PlantFields } from './plant-fields'
import type { PlantScene } from './plant-scene'
import { severalTitle } from './plant-sizes'
import { filterTreeSets, speciesInside, treeFilterActive } from './shown-species'
import { TreeAreaCard } from './tree-area-card'
import styles from './tree-panels.module.css'
import { type TreesRocksEditor, type TreesRocksOptions, withoutFrame } from './trees-rocks-editor'
import { TreesRocksOverlay } from './trees-rocks-overlay'
import { useTreeCounts } from './use-tree-counts'

const nothing = () => {}
const noTaps = () => null
const noMix: NonNullable<TreesRocksOptions['treeMix']> = []
const noChanges: NonNullable<TreesRocksOptions['draft']> = []

/** Refs for pages without a draft. */
let localRefs = 0
const localRef = (kind: 'tree' | 'rock') => `new:${kind}:local${++localRefs}`

const instructions = {
  tree: 'Tap the map where each new tree stands.',
  rock: 'Tap the map where each new rock lies.',
  area: 'Draw an area: its trees are laid at this spacing. Reshape it or change its spacing later and every tree inside is laid again.',
} as const

const emptyScene: PlantScene = {
  trees: [],
  rocks: [],
  picked: [],
  onTap: nothing,
  plantAt: () => null,
  onDrag: () => false,
}

/** The same mix again while its shares are the same: what trees show is worked out by it. */
function useSteadyMix(given: NonNullable<TreesRocksOptions['treeMix']>) {
  const text = mixText(given) ?? ''
  const [kept, setKept] = useState({ text, mix: given })
  if (kept.text === text) return kept.mix
  setKept({ text, mix: given })
  return given
}

/**
 * Trees and rocks on the map of a step: what shows them, what edits them, and the panels for it.
 * The editor is drawn again when any part of the answer changes, so they stay the same while they can.
 */
export function useTreesRocksEditor(
  courseId: string,
  frame: Frame | null | undefined,
  options: TreesRocksOptions = {},
): TreesRocksEditor {
  const { placing, tapWith = noTaps, filling = false, onTurf = null, draft = noChanges } = options
  const { onEdit = nothing, onDrop = nothing, newRef = localRef } = options
  const { countSpecies = false, ownTrees = false, hidden } = options
  const mix = useSteadyMix(options.treeMix ?? noMix)
  const course = useCoursePlants(courseId, frame, draft, ownTrees)
  const { place, trees, rocks, storedAreas, areas, areaShapes } = course

  const [tools, setTools] = useState(freshPlantTools)
  const [isFinding, setFinding] = useState(false)
  const patch = useCallback(
    (fields: Partial<PlantTools>) => setTools(before => ({ ...before, ...fields })),
    [],
  )
  const { filter, picked: keys, error, planted } = tools

  const hidesTrees = hidden?.trees ?? false
  const hidesRocks = hidden?.rocks ?? false
  const filtered = useMemo(
    () => (treeFilterActive(filter) ? filterTreeSets(trees, filter, mix, onTurf) : trees),
    [trees, filter, mix, onTurf],
  )
  const shownTrees = hidesTrees ? noTrees : filtered
  const shownRocks = hidesRocks ? noRocks : rocks
  const plants = useMemo(
    () => pickedPlants(keys, hidesTrees ? noTrees : trees, shownRocks, mix, onTurf),
    [keys, hidesTrees, trees, shownRocks, mix, onTurf],
  )
  const isCounting = countSpecies || isFinding || treeFilterActive(filter)
  const counts = useTreeCounts(trees, mix, onTurf, isCounting && place !== null)

  const context: PlantContext | null = place && {
    tools,
    mix,
    toLonLat: place.toLonLat,
    trees: shownTrees,
    rocks: shownRocks,
    plants,
    areas,
    storedAreas,
    areaShapes,
    draft,
    onEdit,
    onDrop,
    newRef,
  }
  const latest = useRef(context)
  useLayoutEffect(() => {
    latest.current = context
  })
  const [{ commands, scenes }] = useState(() => ({
    commands: plantCommands(() => latest.current, patch),
    scenes: createValueStore(emptyScene),
  }))

  const scene = useMemo(
    (): PlantScene => ({
      trees: shownTrees,
      rocks: shownRocks,
      picked: plants,
      onTap: commands.tap,
      plantAt: commands.plantAt,
      onDrag: commands.drag,
    }),
    [shownTrees, shownRocks, plants, commands],
  )
  useLayoutEffect(() => scenes.set(scene), [scenes, scene])
  const layer = useCallback(
    (view: MapLayerInput) => <TreesRocksOverlay view={view} scenes={scenes} tapWith={tapWith} />,
    [scenes, tapWith],
  )

  const status = placing ? instructions[placing] : filling ? instructions.area : null
  const panel = useMemo(() => {
    const alert = plants.length === 1 ? null : error
    if (!status && !alert) return null
    return (
      <div className={styles.group}>
        {status && (
          <p role="status" className={styles.note}>
            {status}
            {filling && planted !== null && ` ${planted.toLocaleString()} trees planted.`}
          </p>
        )}
        {alert && (
          <p role="alert" className={styles.alert}>
            {alert}
          </p>
        )}
      </div>
    )
  }, [plants.length, error, status, filling, planted])

  const drawOptions = useMemo(() => {
    if (placing === 'tree') return <NewTreeOptions tools={tools} onSet={patch} />
    if (placing === 'rock') return <NewRockOptions tools={tools} onSet={patch} />
    return filling ? <NewAreaOptions tools={tools} courseMix={mix} onSet={patch} /> : null
  }, [placing, filling, tools, patch, mix])

  const areaName = useMemo(() => {
    const [plant] = plants
    if (plants.length !== 1 || plant?.kind !== 'tree') return null
    const id = treeAreaAt(areaShapes, plant.x, plant.y)
    const index = areas.findIndex(area => area.id === id)
    return index < 0 ? null : (areas[index]!.title ?? `Tree area ${index + 1}`)
  }, [plants, areaShapes, areas])

  const pick = useMemo((): LayerPick | null => {
    const [first] = plants
    if (!first) return null
    const isOne = plants.length === 1
    const treeCount = plants.filter(({ kind }) => kind === 'tree').length
    return {
      key: pickText(plants, keys),
      title: isOne ? first.title : severalTitle(treeCount, plants.length - treeCount),
      origin: isOne ? first.origin : null,
      error,
      fields: <PlantFields plants={plants} commands={commands} areaName={areaName} />,
      onDuplicate: commands.duplicate,
      onDelete: commands.remove,
      onDeselect: commands.deselect,
    }
  }, [plants, keys, error, commands, areaName])

  const areaCard = useCallback(
    (selectedIds: readonly string[]) => {
      const own = selectedIds.filter(isTreeAreaShapeId)
      const [areaId, ...others] = new Set(own.map(id => parseTreeAreaShapeId(id).areaId))
      const area = others.length === 0 && areas.find(({ id }) => id === areaId)
      if (!area) return null
      const outlines = areaShapes.filter(({ id }) => parseTreeAreaShapeId(id).areaId === areaId)
      return (
        <TreeAreaCard
          key={area.id}
          area={area}
          courseMix={mix}
          species={speciesInside(shownTrees, outlines, mix, onTurf)}
          error={error}
          onChange={commands.changeArea}
        />
      )
    },
    [areas, areaShapes, shownTrees, mix, onTurf, error, commands],
  )

  const shownCount = useMemo(() => filtered.reduce((sum, { count }) => sum + count, 0), [filtered])
  const findTrees = useMemo(
    () => (
      <FindTrees
        filter={filter}
        counts={counts}
        shown={shownCount}
        onFilter={next => patch({ filter: next })}
        isOpen={isFinding}
        onOpen={setFinding}
      />
    ),
    [filter, counts, shownCount, patch, isFinding],
  )
  const species = useMemo(
    () =>
      countSpecies && counts.species.length > 0 ? (
        <PlantedSpecies
          species={counts.species}
          filter={filter}
          onFilter={next => patch({ filter: next })}
        />
      ) : null,
    [countSpecies, counts, filter, patch],
  )
  const areaOf = useCallback(
    (shapeId: string) => {
      if (!isTreeAreaShapeId(shapeId)) return null
      const { areaId } = parseTreeAreaShapeId(shapeId)
      const area = areas.find(({ id }) => id === areaId)
      return area ? { origin: treeAreaOrigin(area), title: area.title } : null
    },
    [areas],
  )

  const rockCount = rocks.length
  const hasPicked = plants.length > 0
  const hasFrame = place !== null
  return useMemo(
    (): TreesRocksEditor =>
      hasFrame
        ? {
            rockCount,
            layer,
            panel,
            drawOptions,
            filter: findTrees,
            species,
            pick,
            areaCard,
            picked: hasPicked,
            deselect: commands.deselect,
            fillArea: commands.fillArea,
            areaShapes,
            areaOf,
            renameArea: commands.renameArea,
            editAreas: commands.editAreas,
            selectIn: commands.selectIn,
          }
        : withoutFrame,
    [
      hasFrame,
      rockCount,
      layer,
      panel,
      drawOptions,
      findTrees,
      species,
      pick,
      areaCard,
      hasPicked,
      commands,
      areaShapes,
      areaOf,
    ],
  )
}

const noTrees: never[] = []
const noRocks: never[] = []
