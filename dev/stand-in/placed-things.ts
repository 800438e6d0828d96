/** Trees and objects that players place on a course, and take off again. */
import { randomUUID } from 'node:crypto'
import type { OsmElement } from '../../course/catalogs/osm-element'
import type { DraftChange, RockEdit, TreeEdit } from '../../course/draft/draft-change'
import type { LiveEdit } from '../../course/draft/live-rows'
import { applyRockEdits } from '../../course/draft/rock-edits'
import { applyTreeEditsToTiles, treeEditsOf } from '../../course/draft/tree-tile-edits'
import type { Point } from '../../course/geometry/point'
import { treeTile } from '../../course/sources/trace/row-source-provider'
import type { MapRock } from '../../server/types/map-layers'
import type { Course } from './world/course/course'
import { rockRowsOf } from './world/course/rock-rows'

export function plantTrees(course: Course, changes: readonly DraftChange[]) {
  if (treeEditsOf(changes).length === 0) return
  const stored = new Map(
    course.rows.treeTiles.flatMap(text => treeTile(text).map(row => [row, text])),
  )
  const edited = applyTreeEditsToTiles([...stored.keys()], changes) ?? []
  const treeTiles = edited.map(
    row => stored.get(row) ?? { ...row, trees: Buffer.from(row.trees).toString('base64') },
  )
  // The rows are those of every world that was made.
  course.rows = { ...course.rows, treeTiles }
}

/** Takes off what was planted, by its place. */
export function uprootTrees(course: Course, planted: TreeEdit) {
  const places: Point[] =
    planted.op === 'add'
      ? [[planted.tree.lon, planted.tree.lat]]
      : planted.op === 'fill'
        ? planted.trees
        : []
  const edits = places.map(
    ([lon, lat]): DraftChange => ({
      op: 'tree',
      edit: { op: 'removeTraced', source: 'player', lon, lat },
    }),
  )
  plantTrees(course, edits)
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

type Landmark = { point: Point; tags?: Record<string, string> }

export function placeObject(
  course: Course,
  { unitId, value }: Pick<Extract<LiveEdit, { op: 'add' }>, 'unitId' | 'value'>,
) {
  const { point, tags } = value as Landmark
  const [lon, lat] = point
  changeObjects(course, unitId, [{ type: 'node', id: unitId, lon, lat, tags }])
}

export const takeObjectOff = (course: Course, id: string) => changeObjects(course, id, [])

export const hasObject = (course: Course, id: string) =>
  objectsOf(course).some(element => String(element.id) === id)

/** Where it was before its last change. */
export function putObjectBack(course: Course, id: string) {
  const place = course.formerObjects.findLastIndex(element => String(element.id) === id)
  if (place < 0) return
  const former = course.formerObjects.splice(place, 1)
  const { length } = course.formerObjects
  changeObjects(course, id, former)
  // What it replaces is not to be put back in turn.
  course.formerObjects.length = length
}

const objectsOf = ({ rows }: Course) => rows.map?.landmarks?.elements ?? []

type MapTables = NonNullable<Course['rows']['map']>

function changeObjects(course: Course, id: string, placed: MapTables[string]['elements']) {
  const map = course.rows.map ?? {}
  const isMeant = (element: OsmElement) => String(element.id) === id
  const others = objectsOf(course).filter(element => !isMeant(element))
  course.formerObjects.push(...objectsOf(course).filter(isMeant))
  const landmarks = { ...map.landmarks, elements: [...others, ...placed] }
  course.rows = { ...course.rows, map: { ...map, landmarks } }
}
