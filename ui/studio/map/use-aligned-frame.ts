import { useMemo } from 'react'
import type { Frame } from '../../../course/geometry/frame'
import { alignedFrame } from '../../../course/sources/trace/canvas-datum'
import type { CourseMapEditor } from './course-map-editor'

/** Trees and rocks move with the map's shapes, as in the game. */
export function useAlignedFrame({ doc, align }: CourseMapEditor): Frame {
  const { frame } = doc!
  const offset = align.survey?.offset
  return useMemo(() => alignedFrame(frame, offset), [frame, offset])
}
