/** What the studio's pages read of a course, and its map, built as they have it built. */

import { memoizePerRecord } from '../course/basics/memoize-per-record'
import { buildLayout } from '../course/layout/layout-builds'
import { yardFenceLines } from '../course/sources/map/scenery'
import { treeTile } from '../course/sources/trace/row-source-provider'
import { traceShapes } from '../course/sources/trace/sources-from-rows'
import type { ReadyEditorRecord, ReadyShapes } from '../server/types/directory-course'
import { courseEditorDoc } from '../ui/studio/map/course-editor-queries'
import { groundOf } from '../ui/studio/map/drafted-course'
import type { TracedCourse } from '../ui/studio/trace-captured-shapes'
import { neighbour, sister, twin } from './played-course'
import type { Line } from './server'

const everywhere = { minLon: -180, maxLon: 180, minLat: -90, maxLat: 90 }

export type ReadCourse = Awaited<ReturnType<typeof readCourse>>

export async function readCourse(line: Line, courseId: string) {
  const [card, layout, record, shapes, { rocks }, { areas }, ...rest] = await Promise.all([
    line.getEditableCard(courseId),
    line.holeLayout(courseId),
    line.getEditor(courseId),
    line.getShapes(courseId, ''),
    line.rocks(courseId, everywhere),
    line.treeAreas(courseId, everywhere),
    line.getGroundBlocks(courseId),
    line.canopyOffset(courseId),
    // Once it is merged, nobody finds it.
    line.getEditableCard(twin.id).then(Boolean, () => false),
    // Each is of one of the clubs that the course may belong to.
    ...[sister, neighbour].map(({ id }) => line.getEditableCard(id)),
  ])
  if (record.state !== 'ready' || shapes.state !== 'ready') throw new Error('The course has no map')
  const trees = treesOf(shapes)
  const [{ blocks: ground }, canopy, hasTwin, ...others] = rest
  const clubs = others.map(({ club }) => club!)
  const map = await mapOf(shapes, record)
  const { canvas } = record
  return {
    card,
    clubs,
    layout,
    rocks,
    areas,
    trees,
    ground,
    canvas,
    canopy,
    hasTwin,
    ...map,
    at: Date.now(),
  }
}

const treesOf = memoizePerRecord(({ treeTiles }: ReadyShapes) => treeTiles.flatMap(treeTile))

type BuiltMap = ReturnType<typeof buildMap>
const maps = new Map<string, BuiltMap>()

/** Most plays begin with one course, and a course that is put back has been built before. */
const mapOf = memoizePerRecord((shapes: ReadyShapes, record: ReadyEditorRecord): BuiltMap => {
  // What the map makes of trees, such as the ground under them, comes with the submit.
  const traced = { ...shapes, treeTiles: [], rocks: [], revision: '' }
  const text = JSON.stringify([{ ...record, revision: '', canvas: null }, traced])
  const known = maps.get(text)
  if (known) return known
  if (maps.size > 40) maps.clear()
  const map = buildMap(record, traced)
  maps.set(text, map)
  return map
})

async function buildMap(record: ReadyEditorRecord, shapes: ReadyShapes) {
  const { courseId, input, layouts, frame, look } = record
  const traced = await traceShapes({ courseId, input }, JSON.stringify(shapes))
  const doc = courseEditorDoc(record, traced as TracedCourse)
  const course = {
    sources: doc.sources,
    input: { ...input, rawHeightmapUrl: null },
    layouts,
    ground: null,
    yardFences: yardFenceLines(shapes.scenery, frame),
  }
  const { layout, error } = buildLayout(course, [], groundOf(look.shown))
  if (!layout) throw new Error(`The course can't be built: ${error}`)
  return { doc, build: { ...course, scenery: shapes.scenery, frame }, shapes: layout }
}
