/** The satellite pictures as the map editor lays them, and the offsets that players drag them to. */
import type { ImageryKey, MetreOffset, TerrainCanvas } from '../../server/types/terrain-canvas'
import type { ImageryOverlay } from './canvas-assets'
import type { CourseFrame } from './frame-fit'

/** In the order in which the overlays are listed. */
export const imageryOverlayIds = {
  googleInner: 'googleOverlay',
  googleOuter: 'googleOverlayOuter',
  bingInner: 'bingOverlay',
  bingOuter: 'bingOverlayOuter',
} as const satisfies Record<ImageryKey, string>

const imageryKeys = Object.keys(imageryOverlayIds) as ImageryKey[]

export type ImageryOffsets = Partial<Record<ImageryKey, MetreOffset>>

type Placement = Pick<ImageryOverlay, 'id' | 'offsetX' | 'offsetY'>

/** Where the outer square's corner lies on the canvas, on both axes. */
export function outerImageryShift(frame: CourseFrame, record: TerrainCanvas): number {
  return -((record.outerSizeMeters || frame.canvasSize) - frame.canvasSize) / 2
}

const shiftOf = (frame: CourseFrame, record: TerrainCanvas, key: ImageryKey) =>
  key === 'googleOuter' || key === 'bingOuter' ? outerImageryShift(frame, record) : 0

export function overlayOffsetFor(record: TerrainCanvas, key: ImageryKey): MetreOffset {
  const measured = record.measured?.[key.startsWith('google') ? 'google' : 'bing']
  const { x, y } = record.overlayOffsets?.[key] ?? measured ?? { x: 0, y: 0 }
  return { x, y }
}

export function overlayOffsetsOf(
  entries: Partial<Record<ImageryKey, { offset?: MetreOffset | null }>>,
): ImageryOffsets {
  const offsets: ImageryOffsets = {}
  for (const key of imageryKeys) {
    const offset = entries[key]?.offset
    if (offset) offsets[key] = offset
  }
  return offsets
}

/** The editor's store joins these with the pictures by id. */
export function canvasImageryOverlays(
  frame: CourseFrame,
  record: TerrainCanvas,
  visible: ReadonlySet<string>,
  { movable = false, drafted = {} }: { movable?: boolean; drafted?: ImageryOffsets } = {},
): ImageryOverlay[] {
  const drawn = { ...record, overlayOffsets: { ...record.overlayOffsets, ...drafted } }
  const hillshade: ImageryOverlay = {
    id: 'hillshade',
    url: null,
    visible: visible.has('hillshade'),
    opacity: 1,
    locked: true,
    offsetX: 0,
    offsetY: 0,
  }
  const pictures = imageryKeys.map((key): ImageryOverlay => {
    const id = imageryOverlayIds[key]
    const { x, y } = overlayOffsetFor(drawn, key)
    const shift = shiftOf(frame, record, key)
    return {
      id,
      url: null,
      visible: visible.has(id),
      opacity: movable ? 0.5 : 1,
      locked: !movable,
      offsetX: shift + x,
      offsetY: shift - y,
    }
  })
  return [hillshade, ...pictures]
}

const leastMove = 0.01
const toCentimetres = (metres: number) => Math.round(metres * 100) / 100 + 0

/** The offsets of the pictures that were dragged away from where the record has them. */
export function changedOverlayOffsets(
  frame: CourseFrame,
  record: TerrainCanvas,
  overlays: readonly Placement[],
): ImageryOffsets {
  const changed: ImageryOffsets = {}
  for (const key of imageryKeys) {
    const overlay = overlays.find(({ id }) => id === imageryOverlayIds[key])
    if (!overlay) continue
    const shift = shiftOf(frame, record, key)
    const [x, y] = [overlay.offsetX - shift, shift - overlay.offsetY]
    const known = overlayOffsetFor(record, key)
    if (Math.abs(x - known.x) > leastMove || Math.abs(y - known.y) > leastMove) {
      changed[key] = { x: toCentimetres(x), y: toCentimetres(y) }
    }
  }
  return changed
}
