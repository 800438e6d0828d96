/** Turns a click on the course's imagery into a shape of what lies there. */
import type { Point } from '../../course/geometry/point'
import { segmentWithSam2 } from '../frame/api/segment'
import type { ImageryOverlay } from '../map/canvas-assets'
import { compositeImagery } from './canvas/composite-imagery'
import {
  encodeOverlayCrop,
  encodeOverlayPng,
  loadMaskImage,
  sampleOverlayImage,
} from './canvas/wand/overlay-pictures'
import {
  floodTrace,
  type PicturePart,
  type PicturePlace,
  sam2MaskBounds,
  traceSam2Mask,
  type WandResult,
} from './canvas/wand/trace-region'
import { addShape } from './draw-shapes'
import type { WandSettings } from './drawing-settings'
import { type EditorSession, patch } from './editor-session'
import { newShape } from './new-shape'

type Status = NonNullable<WandSettings['status']>

const satelliteOverlays = ['googleOverlay', 'bingOverlay']

/** The satellite picture that is shown, else one that is not, else any picture that is shown. */
function tracedOverlay(overlays: readonly ImageryOverlay[]): ImageryOverlay | undefined {
  const satellites = overlays.filter(
    ({ id, url, tiles }) => satelliteOverlays.includes(id) && (url || tiles?.length),
  )
  return (
    satellites.find(({ visible }) => visible) ??
    satellites[0] ??
    overlays.find(({ url, visible }) => url && visible)
  )
}

export async function magicWandTrace(session: EditorSession, at: Point): Promise<void> {
  const { editor, drawing } = session
  // As they are at the click, whatever changes until the answer comes.
  const { overlays, features, selectedSurface: surface, activeLayerId: layerId } = editor.getState()
  const settings = drawing.get()
  const { mode } = settings.wand
  const set = (changes: Partial<WandSettings>) =>
    patch(drawing, { wand: { ...drawing.get().wand, ...changes } })
  const showStatus = (kind: Status['kind'], message: string) => set({ status: { kind, message } })
  if (settings.wand.isTracing) return

  const overlay = tracedOverlay(overlays)
  set({ isTracing: true })
  try {
    const address =
      overlay && (overlay.url ?? (await compositeImagery(overlay.tiles ?? [], editor.canvasSize)))
    if (!overlay || !address) {
      showStatus('error', 'No satellite overlay to trace from. Enable Google or Bing satellite.')
      return
    }
    const { offsetX, offsetY } = overlay
    const place = { canvasSize: editor.canvasSize, offsetX, offsetY }
    showStatus('info', mode === 'sam2' ? 'Segmenting with SAM2…' : 'Sampling imagery…')
    const result =
      mode === 'sam2'
        ? await segmentedTrace(address, at, place, settings.wand.simplifyMeters, () =>
            showStatus('info', 'Refining at full resolution…'),
          )
        : floodTrace(await sampleOverlayImage(address), at, place, {
            tolerance: settings.wand.colourTolerance,
            simplifyMeters: settings.wand.simplifyMeters,
            smoothIterations: settings.wand.edgeCleanup,
          })
    if (!result.ok) {
      showStatus('error', result.reason)
      return
    }
    const { points } = result
    addShape(
      session,
      newShape({
        surface,
        renderType: 'polygon',
        points,
        layerId,
        features,
        settings: { ...settings, edgeStyle: 'curved' },
      }),
    )
    const word = mode === 'sam2' ? 'SAM2' : 'Flood'
    showStatus('success', `${word} traced ${surface} — ${points.length} points. Adjust as needed.`)
  } catch (error) {
    showStatus('error', (error instanceof Error && error.message) || 'Magic-wand trace failed.')
  } finally {
    set({ isTracing: false })
  }
}

const clampShare = (share: number) => Math.min(1, Math.max(0, share))

/** First on the whole picture, then again on the part about the answer, in full detail. */
async function segmentedTrace(
  address: string,
  [x, y]: Point,
  place: PicturePlace,
  simplifyMeters: number,
  onRefine: () => void,
): Promise<WandResult> {
  const { canvasSize, offsetX, offsetY } = place
  const at: Point = [clampShare((x - offsetX) / canvasSize), clampShare((y - offsetY) / canvasSize)]
  const whole = await encodeOverlayPng(address)
  const rough = await maskAt(whole, at)
  const preSmoothPasses = 1
  if (!rough) return traceSam2Mask(rough, at, place, simplifyMeters, { preSmoothPasses })
  const roi = grownPart(sam2MaskBounds(rough, at))
  onRefine()
  const crop = await encodeOverlayCrop(address, roi)
  const inCrop = (share: number, from: number, to: number) =>
    clampShare((share - from) / Math.max(1e-6, to - from))
  const fine = await maskAt(crop, [inCrop(at[0], roi.x0, roi.x1), inCrop(at[1], roi.y0, roi.y1)])
  return traceSam2Mask(fine, at, place, simplifyMeters, { roi, preSmoothPasses })
}

async function maskAt(
  { base64, width, height }: Awaited<ReturnType<typeof encodeOverlayPng>>,
  [fx, fy]: Point,
) {
  const point = { x: Math.round(fx * width), y: Math.round(fy * height), label: 1 }
  const { mask } = await segmentWithSam2({ imageBase64: base64, points: [point] })
  return loadMaskImage(mask)
}

const grownShare = 0.3
const leastGrowth = 0.025

export function grownPart({ x0, y0, x1, y1 }: PicturePart): PicturePart {
  const byX = Math.max(leastGrowth, (x1 - x0) * grownShare)
  const byY = Math.max(leastGrowth, (y1 - y0) * grownShare)
  return {
    x0: clampShare(x0 - byX),
    y0: clampShare(y0 - byY),
    x1: clampShare(x1 + byX),
    y1: clampShare(y1 + byY),
  }
}
