/**
 * Players send golf shapes at their place on the ground. The map's rows lie beside it, by the course's offset.
 * This converts what was sent: stored as it came, an edited green would jump aside.
 */
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import type { Point } from '../../../course/geometry/point'
import { slotSurfaceKind } from '../../../course/sources/golf/golf-surface-kinds'
import { alignedFrame, datumConverter } from '../../../course/sources/trace/canvas-datum'
import { projectPoints } from '../../../course/sources/trace/slot-datum'
import type { Course } from '../world/course/course'
import type { TracedMap } from './map-rows'

/** What players drew stays on its ground when the map is lined up anew. */
export function keepDrawnInPlace(course: Course, change: DraftChange) {
  if (change.op !== 'surveyOffset') return
  const { frame, alignment, golf } = course
  const { toCanvas } = datumConverter(alignedFrame(frame, alignment.shapes), 'source')
  const { toLonLat } = datumConverter(alignedFrame(frame, change.offset), 'source')
  const move = (point: Point) => toLonLat(toCanvas(point))
  course.golf = golf.map(shape =>
    shape.origin === 'player' && shape.measured !== 'lidar'
      ? { ...shape, rings: shape.rings.map(ring => projectPoints(ring, move)) }
      : shape,
  )
}

export function asStored(
  changes: readonly DraftChange[],
  { frame, alignment, golf }: Course,
  traced: TracedMap,
): DraftChange[] {
  const shown = traced?.frame ?? alignedFrame(frame, alignment.shapes)
  // A draft may line the map up, too, and its shapes were drawn on that.
  const aligned = changes.findLast(change => change.op === 'surveyOffset')?.offset
  const { toCanvas } = datumConverter(shown, 'ground')
  const { toLonLat } = datumConverter(alignedFrame(shown, aligned), 'source')
  const move = (point: Point) => toLonLat(toCanvas(point))

  return changes.map(change => {
    const edit = change as RowEdit
    if (edit.op === 'points' && edit.lonLat && edit.row?.table === 'golf_shapes') {
      const shape = golf.find(({ id }) => id === edit.row?.id)
      return shape?.measured === 'lidar' ? change : projectPoints(edit, move)
    }
    if (edit.op === 'add' && edit.lonLat && slotSurfaceKind(edit.slot, edit.value)) {
      return { ...edit, pointLists: edit.pointLists.map(list => projectPoints(list, move)) }
    }
    return change
  })
}
