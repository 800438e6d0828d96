/** The editor's document as it is stored, and the way back into the editor. */
import {
  classifySurface,
  isSurfaceClass,
  pathTypeSurfaces,
} from '../../course/catalogs/surfaces/surface-classes'
import type { HoleLayout, LayoutFeature, Pin } from '../../course/layout/layout-document'
import type { CourseCanvasAssets, ImageryOverlay } from '../map/canvas-assets'
import { toBezierFeature } from './bezier/to-bezier-feature'
import type {
  FeatureUpdates,
  SavedOverlay,
  SplineDocument,
  SplineEditorState,
} from './editor-state'
import { defaultLayerId, initialEditorState } from './initial-state'

/** In the order in which they are written. */
const savedFields = [
  'id',
  'name',
  'surface',
  'color',
  'opacity',
  'points',
  'visible',
  'layerId',
  'curveEnabled',
  'curveTension',
  'curveSegments',
  'renderType',
  'strokeWidth',
  'lineCap',
  'pointRadius',
  'curveMode',
  'bezierControls',
  'nodeTypes',
  'outOfBoundsMode',
  'hazardType',
  'houseType',
  'houseMesh',
  'houseScheme',
  'houseSpacingCm',
  'bridgeType',
  'treeType',
  'treeSpacingCm',
  'digProfile',
  'flatten',
  'smooth',
  'showLine',
  'showStakes',
  'roadType',
  'pathType',
  'landcoverType',
  'fenceType',
  'stepsType',
  'osmTags',
] as const satisfies readonly (keyof LayoutFeature)[]

/** What a studio page saves: it keeps the document itself. Always the same object. */
export const emptyDocument: SplineDocument = {
  overlays: [],
  layers: [],
  features: [],
  holeLayouts: [],
}

type Saved = Pick<
  SplineEditorState,
  'overlays' | 'layers' | 'features' | 'holeLayouts' | 'courseStyle'
>

export function savedDocumentOf(state: Saved): SplineDocument {
  const { courseStyle, overlays, layers, features, holeLayouts } = state
  return {
    ...(Object.keys(courseStyle).length > 0 && { style: courseStyle }),
    overlays: overlays.map(savedOverlay),
    layers: layers.map(({ id, name, visible, opacity, locked, featureIds }) => ({
      id,
      name,
      visible,
      opacity,
      locked,
      featureIds,
    })),
    features: features.map(savedFeature),
    holeLayouts: holeLayouts.filter(isChangedHole).map(plainHole),
  }
}

function savedOverlay(overlay: ImageryOverlay): SavedOverlay {
  const { id, visible, opacity, locked, offsetX, offsetY } = overlay
  const { custom, scale = 1, aspect = 1, s3Uri, label } = overlay
  return {
    id,
    visible,
    opacity,
    locked,
    offsetX,
    offsetY,
    ...(custom && {
      custom: true,
      scale,
      aspect,
      ...(s3Uri && { s3Uri }),
      ...(label && { label }),
    }),
  }
}

function savedFeature(feature: LayoutFeature): LayoutFeature {
  const { opacity = 1, nodeTypes, points } = feature
  const written = {
    ...feature,
    opacity,
    nodeTypes: nodeTypes?.length === points.length ? nodeTypes : undefined,
  }
  const entries = savedFields.flatMap(field =>
    written[field] === undefined ? [] : [[field, written[field]]],
  )
  return Object.fromEntries(entries)
}

function isChangedHole(hole: HoleLayout): boolean {
  const { holeNumber, par, parWomen, handicapIndex, handicapIndexWomen, playLine = [] } = hole
  return (
    hole.teeBoxes.length > 0 ||
    hole.pins.length > 0 ||
    !!hole.aimPoint ||
    par !== 4 ||
    handicapIndex !== holeNumber ||
    parWomen != null ||
    handicapIndexWomen != null ||
    playLine.length > 1
  )
}

const placed = <Kind extends string>({ id, type, x, y, label }: PlacedOnHole<Kind>) => ({
  id,
  type,
  x,
  y,
  ...(label !== undefined && { label }),
})

type PlacedOnHole<Kind> = { id: string; type: Kind; x: number; y: number; label?: string }

/** Only the fields that are stored. */
function plainHole(hole: HoleLayout): HoleLayout {
  const { parWomen, handicapIndexWomen, aimPoint, playLine } = hole
  return {
    holeNumber: hole.holeNumber,
    par: hole.par,
    ...(parWomen != null && { parWomen }),
    handicapIndex: hole.handicapIndex,
    ...(handicapIndexWomen != null && { handicapIndexWomen }),
    teeBoxes: hole.teeBoxes.map(placed),
    aimPoint: aimPoint ? placed(aimPoint) : null,
    pins: hole.pins.map(pin => ({
      ...placed(pin),
      ...(pin.pinDay && { pinDay: pin.pinDay }),
      ...(pin.pinPosition && { pinPosition: pin.pinPosition }),
    })),
    ...(playLine && playLine.length > 1 && { playLine }),
  }
}

/** Pictures are not stored: a custom overlay's address comes from `customOverlayUrls`. */
export function loadEditorState(
  assets: CourseCanvasAssets,
  saved?: SplineDocument,
  practiceMode = false,
  customOverlayUrls: Readonly<Record<string, string>> = {},
): SplineEditorState {
  const initial = initialEditorState(assets, practiceMode)
  if (!saved) return initial
  const layers = saved.layers.length > 0 ? saved.layers.map(loadedLayer) : initial.layers
  const holes = new Map(saved.holeLayouts.map(hole => [hole.holeNumber, hole]))
  return {
    ...initial,
    overlays: loadedOverlays(initial.overlays, saved.overlays, customOverlayUrls),
    layers,
    activeLayerId: (layers.find(({ id }) => id === defaultLayerId) ?? layers[0]!).id,
    holeLayouts: initial.holeLayouts.map(hole => {
      const found = holes.get(hole.holeNumber)
      return found ? loadedHole(found, hole) : hole
    }),
    courseStyle: saved.style ?? {},
    features: saved.features.map(loadedFeature),
  }
}

const loadedLayer = (layer: SplineDocument['layers'][number]) => ({
  ...layer,
  opacity: typeof layer.opacity === 'number' ? layer.opacity : 1,
})

function loadedOverlays(
  builtIn: readonly ImageryOverlay[],
  saved: readonly SavedOverlay[],
  urls: Readonly<Record<string, string>>,
): ImageryOverlay[] {
  const places = new Map(saved.map((overlay, index) => [overlay.id, { overlay, index }]))
  const settings = ({ visible, opacity, locked, offsetX, offsetY }: SavedOverlay) => ({
    visible,
    opacity,
    locked,
    offsetX,
    offsetY,
  })
  const custom = saved.flatMap((overlay): ImageryOverlay[] => {
    const { id, s3Uri, label = 'Custom overlay', scale = 1, aspect = 1 } = overlay
    if (!overlay.custom || !s3Uri) return []
    const url = Object.hasOwn(urls, id) ? urls[id]! : null
    return [{ id, url, ...settings(overlay), custom: true, s3Uri, label, scale, aspect }]
  })
  const place = ({ id }: ImageryOverlay) => places.get(id)?.index ?? -1
  return [
    ...builtIn.map(overlay => {
      const found = places.get(overlay.id)
      return found ? { ...overlay, ...settings(found.overlay) } : overlay
    }),
    ...custom,
  ].sort((a, b) => place(a) - place(b))
}

/** An older form has a single pin. */
function loadedHole(saved: HoleLayout & { pin?: Pin | null }, initial: HoleLayout): HoleLayout {
  const { par, handicapIndex, teeBoxes, aimPoint, pins, pin } = saved
  return plainHole({
    ...saved,
    par: par ?? initial.par,
    handicapIndex: handicapIndex ?? initial.handicapIndex,
    teeBoxes: teeBoxes ?? [],
    aimPoint: aimPoint ?? null,
    pins: pins?.length ? pins : pin ? [pin] : [],
  })
}

function loadedFeature(saved: LayoutFeature): LayoutFeature {
  const { opacity, curveEnabled, curveTension, curveSegments, renderType, lineCap } = saved
  const numberOr = (value: unknown, usual: number) => (typeof value === 'number' ? value : usual)
  return toBezierFeature({
    ...saved,
    ...migrateLegacySurface(saved),
    opacity: numberOr(opacity, 1),
    curveEnabled: !!curveEnabled,
    curveTension: numberOr(curveTension, 0.5),
    curveSegments: numberOr(curveSegments, 8),
    renderType,
    lineCap: lineCap ?? (renderType === 'line' ? 'round' : undefined),
  })
}

const familyTypes = {
  road: 'roadType',
  path: 'pathType',
  landcover: 'landcoverType',
  fence: 'fenceType',
  steps: 'stepsType',
} as const

/** The surface fields of a shape that was saved before surfaces had families. */
export function migrateLegacySurface(
  shape: Pick<LayoutFeature, 'surface'> & FeatureUpdates,
): FeatureUpdates {
  const { surface, renderType, pathType } = shape
  if (surface === 'path' && pathType) {
    if (pathType === 'steps') {
      return renderType === 'line'
        ? { surface: 'steps', stepsType: 'steps', pathType: undefined }
        : { pathType: 'concrete' }
    }
    const builtOf = pathTypeSurfaces.get(pathType)
    if (builtOf) return { pathType: builtOf }
  }
  if (isSurfaceClass(surface) && shape[familyTypes[surface]]) return {}
  return classifySurface(surface, renderType)
}
