/** Trees and rocks that players place on a course, and take off again. */
import { randomUUID } from 'node:crypto'
import type { DraftChange } from '../../../../course/draft/changes/draft-change'
import { applyRockEdits } from '../../../../course/draft/plants/rock-edits'
import { applyTreeEditsToTiles, treeEditsOf } from '../../../../course/draft/plants/tree-tile-edits'
import type { LatLon } from '../../../../course/geometry/point'
import { treeTile } from '../../../../course/sources/trace/row-source-provider'
import type { TreeTileText } from '../../../../course/sources/trace/trace-input'
import { unpackTree } from '../../../../course/sources/trees/placed-tree'
import { treeLonLat } from '../../../../course/sources/trees/tree-tile-grid'
import { type TreeTileRow, treesOfRow } from '../../../../course/sources/trees/tree-tile-row'
import type { MapRock } from '../../../../server/types/map-layers'
import type { Course, FormerPlants, Plants } from './course'
import { rockRowsOf } from './rock-rows'

export const treesOn = (rows: readonly TreeTileRow[]) =>
  rows.flatMap(row => treesOfRow(row).map(tree => unpackTree({ y: row.tileY, x: row.tileX }, tree)))

export function changePlants(course: Course, changes: readonly DraftChange[]) {
  if (!changes.some(({ op }) => ['tree', 'rock', 'canopyOffset'].includes(op))) return
  const { rows, treeAreas, rocks, revision } = course
  const ids = new Map<string, string>()
  course.formerPlants.set(revision + 1, { rows, treeAreas, rocks, ids })
  plant(course, changes, ids)
}

export function plant(plants: Plants, changes: readonly DraftChange[], ids: FormerPlants['ids']) {
  plantTrees(plants, changes)
  applyTreeAreas(plants, changes, ids)
  layRocks(plants, changes, ids)
}

function plantTrees(course: Plants, changes: readonly DraftChange[]) {
  const aligned = changes.findLast(change => change.op === 'canopyOffset')
  if (treeEditsOf(changes).length === 0 && !aligned) return
  const stored = new Map(
    course.rows.treeTiles.flatMap(text => treeTile(text).map(row => [row, text])),
  )
  const shift = aligned && {
    east: aligned.offset.x - (aligned.from?.x ?? 0),
    north: aligned.offset.y - (aligned.from?.y ?? 0),
  }
  const edited = applyTreeEditsToTiles([...stored.keys()], changes, shift) ?? [...stored.keys()]
  // The rows are those of every world that was made.
  course.rows = { ...course.rows, treeTiles: edited.map(row => stored.get(row) ?? textOf(row)) }
}

export const textOf = (row: TreeTileRow): TreeTileText => ({
  ...row,
  trees: Buffer.from(row.trees).toString('base64'),
})

function applyTreeAreas(course: Plants, changes: readonly DraftChange[], ids: FormerPlants['ids']) {
  for (const edit of treeEditsOf(changes)) {
    const areas = course.treeAreas ?? []
    if (edit.op === 'area') {
      const { ref, polygons, was = [], spacingM, mix } = edit
      const areaId = edit.areaId && (ids.get(edit.areaId) ?? edit.areaId)
      const known = areas.find(({ id }) => id === areaId)
      const id = known?.id ?? givenId(ids, ref ?? JSON.stringify(polygons))
      const fresh = { id, title: null, source: 'player', measuredSpacingM: null, polygons: was }
      const area = { ...(known ?? fresh), ...(polygons && { polygons }), spacingM, mix }
      course.treeAreas = known ? areas.map(one => (one === known ? area : one)) : [...areas, area]
    } else if (edit.op === 'areaRemove' || edit.op === 'areaTitle') {
      const id = ids.get(edit.areaId) ?? edit.areaId
      course.treeAreas = areas.flatMap(area => {
        if (area.id !== id) return area
        return edit.op === 'areaTitle' ? { ...area, title: edit.title } : []
      })
    }
  }
}

/** Where a tree with this id stands, or stood. */
export function placeOfTree(id: string): LatLon {
  const [y = 0, x = 0, yq = 0, xq = 0] = id.split(':').map(Number)
  return treeLonLat({ y, x }, xq, yq)
}

function layRocks(course: Plants, changes: readonly DraftChange[], ids: FormerPlants['ids']) {
  if (!changes.some(({ op }) => op === 'rock')) return
  const edited = applyRockEdits(course.rocks ?? [], changes).map(rock =>
    rock.id?.startsWith('new:') ? { ...rock, id: givenId(ids, rock.id) } : rock,
  )
  setRocks(course, edited)
}

/** A draft names its own areas and rocks, and the next one does so alike. */
function givenId(ids: FormerPlants['ids'], ref: string): string {
  const id = ids.get(ref) ?? randomUUID()
  ids.set(ref, id)
  return id
}

export function setRocks(course: Plants, rocks: MapRock[]) {
  course.rocks = rocks
  course.rows = { ...course.rows, rocks: rockRowsOf(rocks) }
}
