/** What the draft keeps of an alignment. Offsets are metres east and north. */
import type {
  CanopyOffset,
  OverlayOffset,
  SurveyOffset,
} from '../../../course/draft/changes/draft-change'
import type { ImageryKey, MetreOffset, TerrainCanvas } from '../../../server/types/terrain-canvas'
import type { ImageryOverlay } from '../../map/canvas-assets'
import type { CourseFrame } from '../../map/frame-fit'
import { changedOverlayOffsets, imageryOverlayIds } from '../../map/imagery-overlays'

const sameOffsetM = 0.005

export const isSameOffset = (a: MetreOffset, b: MetreOffset) =>
  Math.abs(a.x - b.x) <= sameOffsetM && Math.abs(a.y - b.y) <= sameOffsetM

const toCentimetres = ({ x, y }: MetreOffset): MetreOffset => ({
  x: Math.round(x * 100) / 100,
  y: Math.round(y * 100) / 100,
})

/** The drag is in canvas metres, whose y grows south. */
export const movedOffset = ({ x, y }: MetreOffset, drag: MetreOffset): MetreOffset =>
  toCentimetres({ x: x + drag.x, y: y - drag.y })

/** Null when the shapes are back where the course has them. */
export function surveyChange(
  offset: MetreOffset,
  stored: MetreOffset | null | undefined,
): SurveyOffset | null {
  const rounded = toCentimetres(offset)
  if (isSameOffset(rounded, stored ?? { x: 0, y: 0 })) return null
  return { op: 'surveyOffset', offset: rounded, from: stored ?? null }
}

export function canopyChange(
  offset: MetreOffset,
  player: MetreOffset | null,
  laid: MetreOffset,
): CanopyOffset | null {
  if (isSameOffset(offset, player ?? laid)) return null
  return { op: 'canopyOffset', offset, from: player }
}

/** One for each picture, null for those that are where the course has them. */
export function overlayChanges(
  frame: CourseFrame,
  canvas: TerrainCanvas,
  overlays: readonly ImageryOverlay[],
): [ImageryKey, OverlayOffset | null][] {
  const changed = changedOverlayOffsets(frame, canvas, overlays)
  return (Object.keys(imageryOverlayIds) as ImageryKey[]).map(overlay => {
    const offset = changed[overlay]
    if (!offset) return [overlay, null]
    const from = canvas.overlayOffsets?.[overlay] ?? null
    return [overlay, { op: 'overlayOffset', overlay, buildId: canvas.buildId, offset, from }]
  })
}

/** Rounded as in the draft's list. */
const inMetres = (metres: number) => String(Number(Math.abs(metres).toFixed(1)))

export function offsetText({ x, y }: MetreOffset): string {
  const parts = [
    { metres: x, way: x < 0 ? 'W' : 'E' },
    { metres: y, way: y < 0 ? 'S' : 'N' },
  ].filter(({ metres }) => inMetres(metres) !== '0')
  return parts.map(({ metres, way }) => `${inMetres(metres)} m ${way}`).join(', ') || 'Not moved'
}
