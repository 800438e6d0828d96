/** The state of an editor that was just opened on a course. */
import type { HoleLayout, LayoutLayer } from '../../course/layout/layout-document'
import type { CourseCanvasAssets, ImageryOverlay } from '../map/canvas-assets'
import type { SplineEditorState } from './editor-state'

const usualCanvasSize = 2000
const leastCanvasSize = 100

/** The side of the canvas in metres. */
export const canvasSizeOf = ({ canvasSizeMeters }: CourseCanvasAssets) =>
  Math.max(leastCanvasSize, canvasSizeMeters || usualCanvasSize)

/** The side of the square of surroundings, for courses that have one. */
export function outerCanvasSize(assets: CourseCanvasAssets): number | undefined {
  const size = assets.outerSizeMeters ?? 0
  return Number.isFinite(size) && size > assets.canvasSizeMeters ? size : undefined
}

/** Where its top left corner lies on the canvas, on both axes. */
export function outerCanvasOffset(assets: CourseCanvasAssets): number {
  const outer = outerCanvasSize(assets)
  return outer === undefined ? 0 : -(outer - assets.canvasSizeMeters) / 2
}

/** The square that the map shows: the surroundings where there are any, else the canvas. */
export function viewSquareOf(assets: CourseCanvasAssets): { origin: number; extent: number } {
  const size = canvasSizeOf(assets)
  const extent = outerCanvasSize(assets) ?? size
  return { origin: -(extent - size) / 2 || 0, extent }
}

const builtInOverlay = (
  id: string,
  url: string | null | undefined,
  place: Partial<ImageryOverlay> = {},
): ImageryOverlay => ({
  id,
  url: url ?? null,
  visible: false,
  opacity: 1,
  locked: true,
  offsetX: 0,
  offsetY: 0,
  ...place,
})

export function outerImageryOverlays(assets: CourseCanvasAssets): ImageryOverlay[] {
  const outer = outerCanvasSize(assets)
  if (outer === undefined) return []
  const offset = outerCanvasOffset(assets)
  const place = {
    offsetX: offset,
    offsetY: offset,
    scale: outer / assets.canvasSizeMeters,
    aspect: 1,
  }
  const { bingOverlayOuter, googleOverlayOuter } = assets.files
  return [
    ...(bingOverlayOuter ? [builtInOverlay('bingOverlayOuter', bingOverlayOuter, place)] : []),
    ...(googleOverlayOuter
      ? [builtInOverlay('googleOverlayOuter', googleOverlayOuter, { ...place, visible: true })]
      : []),
  ]
}

function builtInOverlays(assets: CourseCanvasAssets): ImageryOverlay[] {
  const { files, imagery } = assets
  const tilesOf = (id: 'bingOverlay' | 'googleOverlay') => {
    const tiles = imagery?.[id]
    return tiles?.length ? { tiles } : {}
  }
  const google = tilesOf('googleOverlay')
  return [
    builtInOverlay('hillshade', files.hillshade),
    ...outerImageryOverlays(assets),
    builtInOverlay('bingOverlay', files.bingOverlay, tilesOf('bingOverlay')),
    builtInOverlay('googleOverlay', files.googleOverlay, {
      ...google,
      visible: !!files.googleOverlay || 'tiles' in google,
    }),
  ]
}

export function defaultHoleLayouts(practiceMode = false): HoleLayout[] {
  return Array.from({ length: practiceMode ? 1 : 18 }, (_, index) => ({
    holeNumber: index + 1,
    par: 4,
    handicapIndex: index + 1,
    teeBoxes: [],
    aimPoint: null,
    pins: [],
  }))
}

export const defaultLayerId = 'default'

const defaultLayer = (): LayoutLayer => ({
  id: defaultLayerId,
  name: 'Default Layer',
  visible: true,
  opacity: 1,
  locked: false,
  featureIds: [],
})

export function initialEditorState(
  assets: CourseCanvasAssets,
  practiceMode = false,
): SplineEditorState {
  return {
    activeTool: 'select',
    selection: { type: 'none' },
    activePoints: [],
    selectedSurface: 'fairway',
    activeLayerId: defaultLayerId,
    features: [],
    layers: [defaultLayer()],
    overlays: builtInOverlays(assets),
    dragTarget: null,
    history: [],
    historyIndex: -1,
    holeLayouts: defaultHoleLayouts(practiceMode),
    courseStyle: {},
    lockedFeatureIds: new Set(),
    sharedFeatures: new Map(),
    companions: new Map(),
    documentVersion: 0,
  }
}
