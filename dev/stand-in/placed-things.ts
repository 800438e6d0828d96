/** Trees and rocks that players place on a course, and take off again. */
import { randomUUID } from 'node:crypto'
import type { DraftChange, RockEdit, TreeEdit } from '../../course/draft/draft-change'
import { applyRockEdits } from '../../course/draft/rock-edits'
import { applyTreeEditsToTiles, treeEditsOf } from '../../course/draft/tree-tile-edits'
import type { LatLon } from '../../course/geometry/point'
import { sameSpot } from '../../course/geometry/same-spot'
import { treeTile } from '../../course/sources/trace/row-source-provider'
import { unpackTree } from '../../course/sources/trees/placed-tree'
import { treeId, treeLonLat, treeTilePosition } from '../../course/sources/trees/tree-tile-grid'
import { type TreeTileRow, treesOfRow } from '../../course/sources/trees/tree-tile-row'
import type { MapRock } from '../../server/types/map-layers'
import type { Course } from './world/course/course'
import { rockRowsOf } from './world/course/rock-rows'

export const treesOn = (rows: readonly TreeTileRow[]) =>
  rows.flatMap(row => treesOfRow(row).map(tree => unpackTree({ y: row.tileY, x: row.tileX }, tree)))

export function plantTrees(course: Course, changes: readonly DraftChange[]) {
  if (treeEditsOf(changes).length === 0) return
  const stored = new Map(
    course.rows.treeTiles.flatMap(text => treeTile(text).map(row => [row, text])),
  )
  const edited = applyTreeEditsToTiles([...stored.keys()], changes) ?? []
  const treeTiles = edited.map(
    row => stored.get(row) ?? { ...row, trees: Buffer.from(row.trees).toString('base64') },
  )
  const kept = new Set(edited)
  const before = treesOn([...stored.keys()].filter(row => !kept.has(row)))
  const standing = new Set(treesOn(edited.filter(row => !stored.has(row))).map(({ id }) => id))
  course.formerTrees.push(...before.filter(({ id }) => !standing.has(id)))
  // The rows are those of every world that was made.
  course.rows = { ...course.rows, treeTiles }
}

export function keepTreeAreas(course: Course, changes: readonly DraftChange[]) {
  // A draft names its own areas.
  const ids = new Map<string, string>()
  for (const edit of treeEditsOf(changes)) {
    const areas = course.treeAreas ?? []
    if (edit.op === 'area') {
      const { ref, polygons, was = [], spacingM, mix } = edit
      const areaId = edit.areaId && (ids.get(edit.areaId) ?? edit.areaId)
      const known = areas.find(({ id }) => id === areaId)
      const id = known?.id ?? randomUUID()
      if (ref) ids.set(ref, id)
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

export function treeIdAt(lon: number, lat: number): string {
  const { tile, ...step } = treeTilePosition(lon, lat)
  return treeId(tile, step)
}

/** What was planted goes; trees that were felled or moved stand where they stood. */
export function putTreesBack(course: Course, edit: TreeEdit) {
  const uproot = ({ lon, lat }: LatLon): TreeEdit => ({ op: 'remove', id: treeIdAt(lon, lat) })
  const replant = (at: LatLon): TreeEdit => {
    const tree = course.formerTrees.findLast(former => sameSpot(former, at)) ?? at
    return { op: 'add', ref: 'former', tree }
  }
  const opposite = (): TreeEdit[] => {
    switch (edit.op) {
      case 'add':
        return [uproot(edit.tree)]
      case 'fill':
        return edit.trees.map(([lon, lat]) => uproot({ lon, lat }))
      case 'move':
        return [uproot(edit), replant(placeOfTree(edit.id))]
      case 'remove':
        return [replant(placeOfTree(edit.id))]
      case 'removeTraced':
        return [replant(edit)]
      default:
        return []
    }
  }
  plantTrees(
    course,
    opposite().map(one => ({ op: 'tree', edit: one })),
  )
}

export function layRocks(course: Course, changes: readonly DraftChange[]) {
  if (!changes.some(({ op }) => op === 'rock')) return
  const before = course.rocks ?? []
  const edited = applyRockEdits(before, changes).map(rock =>
    // A draft names its own rocks, and the next one does so alike.
    rock.id?.startsWith('new:') ? { ...rock, id: randomUUID() } : rock,
  )
  const kept = new Set(edited)
  course.formerRocks.push(...before.filter(rock => !kept.has(rock)))
  setRocks(course, edited)
}

export function putRockBack(course: Course, edit: RockEdit) {
  const rocks = course.rocks ?? []
  if (edit.op === 'add') {
    const isMeant = ({ lon, lat }: MapRock) => lon === edit.lon && lat === edit.lat
    setRocks(
      course,
      rocks.filter(rock => !isMeant(rock)),
    )
    return
  }
  const isMeant = (rock: MapRock) =>
    'id' in edit ? rock.id === edit.id : rock.lon === edit.lon && rock.lat === edit.lat
  const place = course.formerRocks.findLastIndex(isMeant)
  if (place < 0) return
  const former = course.formerRocks.splice(place, 1)
  setRocks(course, [...rocks.filter(rock => !isMeant(rock)), ...former])
}

function setRocks(course: Course, rocks: MapRock[]) {
  course.rocks = rocks
  course.rows = { ...course.rows, rocks: rockRowsOf(rocks) }
}
