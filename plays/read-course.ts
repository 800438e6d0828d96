/** What the studio's pages read of a course, and its map, built as they have it built. */

import { buildLayout } from '../course/layout/layout-builds'
import { yardFenceLines } from '../course/sources/map/scenery'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import type { ReadyEditorRecord, ReadyShapes } from '../server/types/directory-course'
import { courseEditorDoc, withSharedShapes } from '../ui/studio/map/course-editor-queries'
import { groundOf } from '../ui/studio/map/drafted-course'
import type { Line } from './server'

export type ReadCourse = Awaited<ReturnType<typeof readCourse>>

export async function readCourse(line: Line, courseId: string) {
  const [card, record, shapes] = await Promise.all([
    line.getEditableCard(courseId),
    line.getEditor(courseId),
    line.getShapes(courseId, ''),
  ])
  if (record.state !== 'ready' || shapes.state !== 'ready') throw new Error('The course has no map')
  const { revision } = record
  return { card, revision, ...(await mapOf(record, shapes)), at: Date.now() }
}

type BuiltMap = ReturnType<typeof buildMap>
const maps = new Map<string, BuiltMap>()

/** Most plays begin with one course, and a course that is put back has been built before. */
function mapOf(record: ReadyEditorRecord, shapes: ReadyShapes): BuiltMap {
  const text = JSON.stringify([
    { ...record, revision: '', canvas: null },
    { ...shapes, revision: '' },
  ])
  const known = maps.get(text)
  if (known) return known
  if (maps.size > 40) maps.clear()
  const map = buildMap(record, shapes)
  maps.set(text, map)
  return map
}

async function buildMap(record: ReadyEditorRecord, shapes: ReadyShapes) {
  const { courseId, input, layouts, frame, look } = record
  const live = await sourcesFromRows(courseId, input, shapes)
  const traced = withSharedShapes({ sources: live.sources, live }, shapes)
  const doc = courseEditorDoc(record, shapes, traced)
  const course = {
    sources: doc.sources,
    input: { ...input, rawHeightmapUrl: null },
    layouts,
    ground: null,
    yardFences: yardFenceLines(shapes.scenery, frame),
  }
  const { layout, error } = buildLayout(course, [], groundOf(look.shown))
  if (!layout) throw new Error(`The course can't be built: ${error}`)
  return { doc, build: { ...course, scenery: shapes.scenery, frame }, layout }
}
