/** What a player lines up with the shaded ground: the map, its pictures, and the trees seen from above. */
import { canopyChange, isSameOffset, surveyChange } from '../../ui/studio/align/align-changes'
import type { Gesture } from '../gesture'
import { footprintsBeside, frameAtFirst } from '../played-course'

const offsets = [
  { x: 3, y: 2 },
  { x: 0, y: 0 },
  { x: -4, y: 1 },
] as const

export const alignmentGestures: Record<string, Gesture> = {
  'line up the map': ({ studio }, pick) => {
    const change = surveyChange(pick(offsets), studio.course().doc.frame.osmShiftMeters)
    // What was submitted lies off by the offset until the course is read.
    if (studio.isUpToDate()) studio.draft().setSurveyOffset(change)
  },
  'line up a picture': ({ studio }, pick) => {
    const { canvas } = studio.course()
    const [overlay, offset] = [pick(['googleInner', 'bingOuter']), pick(offsets)]
    if (!canvas) return
    const from = canvas.overlayOffsets[overlay] ?? null
    const change = { op: 'overlayOffset', overlay, buildId: canvas.buildId, offset, from } as const
    const isBack = isSameOffset(offset, from ?? { x: 0, y: 0 })
    studio.draft().setOverlayOffset(overlay, isBack ? null : change)
    return { key: 'the pictures', facts: { [overlay]: offset } }
  },
  'line up the canopy': ({ studio }, pick) => {
    const { laid, player } = studio.course().canopy
    const offset = pick(offsets)
    if (!laid) return
    studio.draft().setCanopyOffset(canopyChange(offset, player, laid))
    return { key: 'the pictures', facts: { canopy: offset } }
  },
  'move the footprint': ({ studio }, pick) => {
    const { canvasSize: innerMeters, outerCanvasSize: outerMeters } = studio.canvas()
    const beside = footprintsBeside(frameAtFirst(studio.courseId))
    const [centerLon, centerLat] = pick(beside)!
    const change = { op: 'canvas', centerLat, centerLon, innerMeters, outerMeters } as const
    studio.draft().setSlot('terrain', [change])
  },
}
