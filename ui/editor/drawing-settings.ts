/** What the next drawn or traced shape will be like. */
import type { LayoutFeature, RenderType } from '../../course/layout/layout-document'
import {
  defaultRenderType,
  isLineSurface,
  isOutlineSurface,
  isPointSurface,
} from './canvas/surface-kinds'
import type { DrawKind } from './editor-inputs'
import type { FeatureUpdates } from './editor-state'

export interface DrawingSettings {
  /** Which of the host's draw kinds. */
  drawKindIndex: number
  shapeType: RenderType
  /** Metres. */
  strokeWidth: number
  lineCap: NonNullable<LayoutFeature['lineCap']>
  edgeStyle: 'curved' | 'straight'
  tension: number
  /** Fields that new shapes get besides. */
  shapeFields: FeatureUpdates
  wand: WandSettings
}

export interface WandSettings {
  mode: 'sam2' | 'flood'
  colourTolerance: number
  simplifyMeters: number
  edgeCleanup: number
  isTracing: boolean
  status: { kind: 'error' | 'success' | 'info'; message: string } | null
}

export const initialDrawingSettings = (surface: string): DrawingSettings => ({
  drawKindIndex: 0,
  shapeType: defaultRenderType(surface),
  strokeWidth: 2,
  lineCap: 'round',
  edgeStyle: 'curved',
  tension: 0.5,
  shapeFields: {},
  wand: {
    mode: 'sam2',
    colourTolerance: 32,
    simplifyMeters: 0.25,
    edgeCleanup: 0,
    isTracing: false,
    status: null,
  },
})

/** Another surface starts with its own type of shape and without fields of the last one. */
export const forSurface = (settings: DrawingSettings, surface: string): DrawingSettings => ({
  ...settings,
  shapeType: defaultRenderType(surface),
  shapeFields: {},
})

/** The chosen kind; the last one when the host has fewer of them now. */
export const currentDrawKind = (
  kinds: readonly DrawKind[] | undefined,
  { drawKindIndex }: Pick<DrawingSettings, 'drawKindIndex'>,
): DrawKind | null => kinds?.[Math.min(drawKindIndex, kinds.length - 1)] ?? null

/** The render type that a new shape gets. */
export function effectiveRenderType(
  surface: string,
  shapeType: RenderType,
  kind?: DrawKind | null,
): RenderType {
  if (kind?.renderType) return kind.renderType
  if (isLineSurface(surface)) return 'line'
  if (isPointSurface(surface)) return shapeType === 'line' ? 'line' : 'point'
  if (surface === 'trees') return shapeType === 'point' ? 'point' : 'polygon'
  if (isOutlineSurface(surface)) return 'polygon'
  return shapeType === 'line' ? 'line' : 'polygon'
}
