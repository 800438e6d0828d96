/** What can be done with the trees, rocks and tree areas of a course. Every change is one edit. */
import { speciesSizeRange } from '../../../../course/catalogs/trees/species-sizes'
import { pickWeighted, type TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import type { LayerChange, TreeEdit } from '../../../../course/draft/changes/draft-change'
import { sampleAreaPoints, tooManyTrees } from '../../../../course/draft/plants/tree-areas'
import { treeEditsOf } from '../../../../course/draft/plants/tree-tile-edits'
import { longitudeNear } from '../../../../course/geometry/date-line'
import type { Point, Projector, Ring } from '../../../../course/geometry/point'
import type { LayoutFeature } from '../../../../course/layout/layout-document'
import { randomRockSize } from '../../../../course/layout/rocks/random-rock-size'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import type { TreeArea } from '../../../../server/types/map-layers'
import type { RegionOperation, SelectionRegion } from '../../../editor/editor-inputs'
import { regionContainsPoint } from '../../../editor/selection-region'
import { mixText } from '../species/mix-entries'
import { type Mix, noTreeFilter, pickSpeciesGroup } from '../species/shown-species'
import {
  type AreaReshaping,
  areaEditFromShapes,
  areaOfShape,
  areaSpacing,
  distanceToAreaOutlines,
  lonLatRing,
  parseTreeAreaShapeId,
} from '../stored/drawn-tree-areas'
import type { PlantSpot, PlantTap } from '../stored/plant-scene'
import { pickTreeAt } from '../stored/tree-set'
import {
  copyPlant,
  deletePlant,
  isLaidWood,
  keyText,
  movePlant,
  type PickedPlant,
  type Places,
  type PlantEdit,
  type PlantKey,
  resizePlant,
  retypeTree,
  rockPlantKey,
} from './plant-edits'
import { placedTreeHeight, rockHeight } from './plant-sizes'
import type { PlantState, PlantTools } from './plant-state'

export const pickLimit = 5000

const isLaidByArea = (id: string) => id.startsWith('area:')

/**
 * Two trees in one place would share an id once they are stored. Thousands look for a place among
 * 100,000, each at one of `wantedY`, and those that leave theirs make room.
 */
function takenSpots(
  { standing, rocks }: PlantState,
  wantedY: readonly number[],
  leaving: readonly PickedPlant[] = [],
) {
  const cellOf = (x: number, y: number) => Math.round(5 * x) * 2 ** 20 + Math.round(5 * y)
  const cells = new Set(rocks.map(({ x, y }) => cellOf(x, y)))
  const [top, bottom] = [Math.min(...wantedY) - 1, Math.max(...wantedY) + 1]
  for (const { x, y, count } of standing) {
    for (let index = 0; index < count; index++) {
      const at = y[index]!
      if (at > top && at < bottom) cells.add(cellOf(x[index]!, at))
    }
  }
  for (const { x, y } of leaving) cells.delete(cellOf(x, y))
  const has = (x: number, y: number) =>
    [-0.1, 0.1].some(east => [-0.1, 0.1].some(south => cells.has(cellOf(x + east, y + south))))
  return {
    has,
    /** Takes the place itself, or the next one to its east. */
    takeFrom(x: number, y: number, step: number): Point {
      let free = x
      while (has(free, y)) free += step
      cells.add(cellOf(free, y))
      return [free, y]
    },
  }
}

function reshapingsByArea(
  changed: readonly LayoutFeature[],
  removedIds: readonly string[],
  toLonLat: Projector,
): Map<string, AreaReshaping> {
  const byArea = new Map<string, { reshaped: Map<number, Ring>; removed: Set<number> }>()
  const reshapingOf = (areaId: string) => {
    const known = byArea.get(areaId) ?? { reshaped: new Map(), removed: new Set() }
    byArea.set(areaId, known)
    return known
  }
  for (const { id, points } of changed) {
    const { areaId, polygon } = parseTreeAreaShapeId(id)
    reshapingOf(areaId).reshaped.set(polygon, lonLatRing(points, toLonLat))
  }
  for (const { areaId, polygon } of removedIds.map(parseTreeAreaShapeId)) {
    reshapingOf(areaId).removed.add(polygon)
  }
  return byArea
}

/** Stored there, it would never be seen again. */
function addsRockOutside(box: LonLatBox, change: LayerChange): boolean {
  if (change.op !== 'rock' || change.edit.op !== 'add') return false
  const { lat } = change.edit
  const lon = longitudeNear(change.edit.lon, box.minLon)
  return lon < box.minLon || lon > box.maxLon || lat < box.minLat || lat > box.maxLat
}

/** Always about what `read` answers, so that the commands themselves stay the same. */
export function plantCommands(
  read: () => PlantState,
  patch: (fields: Partial<PlantTools>) => void,
  random: () => number = Math.random,
) {
  function apply(changes: readonly LayerChange[], picked: readonly PlantKey[] = []) {
    const { onEdit, rockBox } = read()
    if (rockBox && changes.some(change => addsRockOutside(rockBox, change))) {
      return patch({ error: "Rocks lie within the course's own square: this is outside it." })
    }
    patch({ error: null, picked })
    if (changes.length > 0) onEdit(changes)
  }

  /** Several plants are changed in one edit. */
  function applyToPicked(
    done: string,
    editOf: (plant: PickedPlant, places: Places) => PlantEdit | null,
  ): boolean {
    const context = read()
    const edits = context.plants.flatMap(plant => editOf(plant, context) ?? [])
    if (edits.length > 0) {
      apply(
        edits.flatMap(({ changes }) => changes),
        edits.flatMap(({ next }) => next ?? []),
      )
    }
    if (edits.length < context.plants.length && context.plants.some(isLaidWood)) {
      patch({ error: `Wood laid on the course can't be ${done} yet` })
    }
    return edits.length > 0
  }

  function place(context: PlantState, kind: PlantSpot['kind'], x: number, y: number) {
    const { tools, mix, toLonLat, newRef } = context
    if (takenSpots(context, [y]).has(x, y)) return
    const [lon, lat] = toLonLat(x, y)
    if (kind === 'rock') {
      const { rockM } = tools
      const size =
        rockM === null
          ? randomRockSize(random(), random())
          : { diameterM: rockM, heightM: rockHeight(rockM * 0.6) }
      apply([{ op: 'rock', edit: { op: 'add', ref: newRef('rock'), lon, lat, ...size } }])
      return
    }
    const { species, filter } = tools
    // Whoever plants a tree must see it.
    if (filter.source || filter.species !== species) patch({ filter: noTreeFilter })
    const group = species ? null : pickSpeciesGroup(mix, random)
    const heightM = tools.heightM ?? randomHeight(species, mix)
    const tree = { lon, lat, heightM, ...(species && { species }), ...(group && { group }) }
    apply([{ op: 'tree', edit: { op: 'add', ref: newRef('tree'), tree } }])
  }

  function randomHeight(species: string | null, mix: Mix): number {
    const kind = species ?? pickWeighted(mix, random())
    const [low, high] = (kind && speciesSizeRange(kind)) || [6, 14]
    return placedTreeHeight(low + random() * (high - low))
  }

  /** A press there is about the outline of a tree area. */
  function isOnOutline({ areaShapes, trees }: PlantState, x: number, y: number, reach: number) {
    const outline = distanceToAreaOutlines(areaShapes, x, y)
    if (outline > reach) return false
    const tree = pickTreeAt(trees, x, y, reach)
    if (!tree) return true
    const { set, index } = tree
    return outline < Math.hypot(set.x[index]! - x, set.y[index]! - y)
  }

  function plantNear(context: PlantState, x: number, y: number, reach: number) {
    if (isOnOutline(context, x, y, reach)) return null
    const distance = (spot: PlantSpot) => Math.hypot(spot.x - x, spot.y - y)
    // Rocks are drawn over the trees.
    const [rock] = context.rocks
      .filter(candidate => distance(candidate) <= Math.max(candidate.d / 2, reach))
      .sort((a, b) => distance(a) - distance(b))
    if (rock) return { ...rock, key: rockPlantKey(rock.rock) }
    const found = pickTreeAt(context.trees, x, y, reach)
    const id = found?.set.ids[found.index]
    if (!found || !id || isLaidByArea(id)) return null
    const { set, index } = found
    return {
      kind: 'tree' as const,
      x: set.x[index]!,
      y: set.y[index]!,
      d: set.crown[index]!,
      key: { kind: 'tree' as const, id },
    }
  }

  const refuseArea = (polygons: TreeArea['polygons'], spacingM: number): boolean => {
    const error = tooManyTrees(polygons, spacingM)
    if (error) patch({ error })
    return error !== null
  }

  return {
    tap(x: number, y: number, reach: number, tap: PlantTap) {
      const context = read()
      if (tap === 'tree' || tap === 'rock') return place(context, tap, x, y)
      const key = plantNear(context, x, y, reach)?.key
      if (tap === 'pick') return patch({ picked: key ? [key] : [] })
      if (!key) return
      const { picked } = context.tools
      const others = picked.filter(other => keyText(other) !== keyText(key))
      patch({ picked: others.length < picked.length ? others : [...picked, key] })
    },

    plantAt(x: number, y: number, reach: number): PlantSpot | null {
      return plantNear(read(), x, y, reach)
    },

    drag(x: number, y: number, held: PlantSpot): boolean {
      const context = read()
      const { plants } = context
      if (!plants.some(plant => plant.x === held.x && plant.y === held.y)) return false
      const [dx, dy] = [x - held.x, y - held.y]
      const wantedY = plants.map(plant => plant.y + dy)
      const taken = takenSpots(context, wantedY, plants)
      return applyToPicked('moved', (plant, places) =>
        movePlant(plant, taken.takeFrom(plant.x + dx, plant.y + dy, 0.5), places),
      )
    },

    resize: (size: number) =>
      void applyToPicked('resized', (plant, places) => resizePlant(plant, size, places)),
    retype: (species: string | null) =>
      void applyToPicked('changed', plant => retypeTree(plant, species)),
    /** To the east of each, behind copies that stand there already. */
    duplicate() {
      const context = read()
      const wantedY = context.plants.map(({ y }) => y)
      const taken = takenSpots(context, wantedY)
      applyToPicked('copied', (plant, places) => {
        const { y, d } = plant
        const step = Math.max(d, 2)
        return copyPlant(plant, taken.takeFrom(plant.x + step, y, step), places)
      })
    },
    remove: () => void applyToPicked('deleted', deletePlant),
    deselect: () => patch({ picked: [], error: null }),

    selectIn(region: SelectionRegion, operation: RegionOperation): number {
      const context = read()
      const found: PlantKey[] = []
      for (const { count, x, y, ids } of context.trees) {
        for (let index = 0; index < count; index++) {
          const id = ids[index]!
          if (!regionContainsPoint(region, x[index]!, y[index]!) || isLaidByArea(id)) continue
          found.push({ kind: 'tree', id })
        }
      }
      for (const { x, y, rock } of context.rocks) {
        if (regionContainsPoint(region, x, y)) found.push(rockPlantKey(rock))
      }
      if (found.length === 0) return 0
      const { picked } = context.tools
      const taken = new Set((operation === 'remove' ? found : picked).map(keyText))
      const isNew = (key: PlantKey) => !taken.has(keyText(key))
      const next =
        operation === 'remove' ? picked.filter(isNew) : [...picked, ...found.filter(isNew)]
      const limit = pickLimit.toLocaleString()
      patch({
        picked: next.slice(0, pickLimit),
        error:
          next.length > pickLimit
            ? `At most ${limit} trees and rocks are picked at once: the first ${limit} are.`
            : null,
      })
      return found.length
    },

    /** What one gesture did to the areas is one edit, refused whole. Answers with the new ones' ids. */
    editAreas(
      changed: readonly LayoutFeature[],
      removedIds: readonly string[],
      drawn: readonly Pick<LayoutFeature, 'points' | 'madeOf'>[] = [],
    ): string[] {
      const context = read()
      const byArea = reshapingsByArea(changed, removedIds, context.toLonLat)
      const others = context.areas.filter(({ id }) => !byArea.has(id))
      const edits = context.areas.flatMap(area => {
        const change = byArea.get(area.id)
        return change ? [areaEditFromShapes(area, change, others)] : []
      })
      const { spacingM, areaMix } = context.tools
      const added = drawn.map(({ points, madeOf: [original = ''] = [] }) => {
        const area = areaOfShape(context.areas, original)
        return {
          op: 'area' as const,
          ref: context.newRef('tree'),
          areaId: null,
          polygons: [[lonLatRing(points, context.toLonLat)]],
          spacingM: area ? areaSpacing(area) : spacingM,
          mix: area ? area.mix : areaMix,
        }
      })
      const planted = added.map(area => sampleAreaPoints(area.polygons, area.spacingM).length)
      if (drawn.length > 0) patch({ planted: null })
      if (planted.includes(0)) {
        patch({ error: 'A tree area too small to plant a tree in.' })
        return []
      }
      const title =
        removedIds.length > 0 && areaOfShape(context.areas, drawn[0]?.madeOf?.[0] ?? '')?.title
      // What is split or merged goes first: its trees are felled, and the new areas' planted.
      const all: TreeEdit[] = [...edits, ...added]
      // Its name stays with the first part.
      if (title) all.push({ op: 'areaTitle', areaId: added[0]!.ref, title })
      const isRefused = all.some(
        edit => edit.op === 'area' && refuseArea(edit.polygons ?? [], edit.spacingM),
      )
      if (isRefused || all.length === 0) return []
      apply(all.map(edit => ({ op: 'tree', edit })))
      if (drawn.length > 0) patch({ planted: planted.reduce((sum, count) => sum + count) })
      return added.map(({ ref }) => ref)
    },

    /** Its outline stays, and its trees are laid again. */
    changeArea(area: TreeArea, change: { spacingM?: number; mix?: TreeMixEntry[] | null }) {
      const context = read()
      const { id, polygons } = area
      const course = mixText(context.mix)
      const textOf = (mix: TreeMixEntry[] | null) => {
        const text = mixText(mix)
        return text === course ? undefined : text
      }
      const spacingM = change.spacingM ?? areaSpacing(area)
      // No mix is a choice, too: that of the course's own trees.
      const mix = change.mix === undefined ? area.mix : change.mix
      const isAlready = (other: TreeArea) =>
        areaSpacing(other) === spacingM && textOf(other.mix) === textOf(mix)
      if (isAlready(area)) return

      const editsOfArea = treeEditsOf(context.draft).filter(
        edit => edit.op === 'area' && edit.areaId === id,
      )
      const stored = context.storedAreas.find(other => other.id === id)
      // An outline that was changed carries a spacing and a mix of its own.
      const isReshaped = editsOfArea.some(edit => edit.op === 'area' && edit.polygons)
      if (stored && isAlready(stored) && !isReshaped) {
        patch({ error: null })
        const gone = new Set(editsOfArea)
        context.onDrop(({ op, edit }: LayerChange & { edit?: unknown }) =>
          op === 'tree' ? gone.has(edit as TreeEdit) : false,
        )
        return
      }
      if (refuseArea(polygons, spacingM)) return
      const given = change.mix !== undefined && textOf(change.mix) === undefined ? null : mix
      const edit: TreeEdit = { op: 'area', areaId: id, was: polygons, spacingM, mix: given }
      apply([{ op: 'tree', edit }], context.tools.picked)
    },

    renameArea(shapeId: string, title: string) {
      const { areaId } = parseTreeAreaShapeId(shapeId)
      apply([{ op: 'tree', edit: { op: 'areaTitle', areaId, title: title.trim() || null } }])
    },
  }
}
