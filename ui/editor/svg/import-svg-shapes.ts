/** Turns a drawing into shapes and layers of the course. */
import { hasBoundaryMarking } from '../../../course/catalogs/surfaces/boundary-marking'
import { readDigProfileAttribute } from '../../../course/catalogs/surfaces/dig-profile-attribute'
import { classifySurface, surfaceWord } from '../../../course/catalogs/surfaces/surface-classes'
import { defaultPointRadius } from '../../../course/catalogs/surfaces/surface-widths'
import type { Point } from '../../../course/geometry/point'
import {
  readFlattenAttribute,
  readSmoothingAttribute,
} from '../../../course/layout/ground/ground-passes'
import type { LayoutFeature, LayoutLayer, RenderType } from '../../../course/layout/layout-document'
import {
  editorSurfaceColours,
  exactColourSurfaces,
  surfaceOfTracedColour,
  unmatchedColourNames,
} from '../canvas/surface-colours'
import type { FeatureUpdates } from '../editor-state'
import {
  parseSvgDocument,
  parseSvgShapes,
  type SvgDimensions,
  type SvgShapeRecord,
  surfaceHintOf,
} from './parse-svg-shapes'
import { type ImportCounts, sanitiseImportedShape } from './sanitise-imported-shape'
import { normaliseSvgColour } from './svg-colour'

export interface SvgImportOptions {
  /** Metres for each unit of the drawing. */
  scale: number
  /** In metres, added after scaling. */
  offsetX: number
  offsetY: number
  /** For shapes that nothing says the surface of. */
  defaultSurface: string
  /** Tells lines from areas by how they are painted. */
  detectRenderType: boolean
}

export const defaultImportOptions: SvgImportOptions = {
  scale: 1,
  offsetX: 0,
  offsetY: 0,
  defaultSurface: 'rough',
  detectRenderType: true,
}

type Placement = Pick<SvgImportOptions, 'scale' | 'offsetX' | 'offsetY'>

export function isValidSvgText(text: string): boolean {
  try {
    return 'root' in parseSvgDocument(text)
  } catch {
    return false
  }
}

export interface ImportedShapes {
  features: LayoutFeature[]
  layers: LayoutLayer[]
  warnings: string[]
}

/** Fails for a text that is no drawing; what it cannot read in one is left out. */
export function importSvgShapes(
  text: string,
  canvasSize: number,
  given: Partial<SvgImportOptions> = {},
): ImportedShapes {
  const options = { ...defaultImportOptions, ...given }
  const { shapes, dimensions } = parseSvgShapes(text)
  if (shapes.length === 0) {
    return { features: [], layers: [], warnings: ['No shapes found in SVG'] }
  }
  const placement = placementOf(shapes, dimensions, canvasSize, options)
  const groups = byLayer(shapes)
  const now = Date.now()
  const features: LayoutFeature[] = []
  const warnings: string[] = []
  const layers = [...groups].map(([name, records], index): LayoutLayer => {
    const id = `svg-layer-${now}-${index}`
    const featureIds = records.map(record => {
      const number = features.length
      const built = shapeOf(thinned(placedRecord(record, placement)), {
        id: `svg-${now}-${number}`,
        number: number + 1,
        layerId: id,
        options,
        scale: placement.scale,
      })
      const counts: ImportCounts = { removedPoints: 0, straightenedSegments: 0, clearedFields: 0 }
      const shape = sanitiseImportedShape(built, counts)
      const { removedPoints, straightenedSegments } = counts
      if (removedPoints || straightenedSegments) {
        warnings.push(
          `Shape "${shape.name}" in "${name}": ${removedPoints} unreadable point(s) removed, ${straightenedSegments} curve(s) straightened`,
        )
      }
      features.push(shape)
      return shape.id
    })
    return { id, name, visible: true, opacity: 1, locked: false, featureIds }
  })
  return { features, layers, warnings }
}

/** A shape of more stops the page for minutes. */
const mostPoints = 20_000
/** In metres; the shore of a large lake or sea has its points much closer. */
const widestThinning = 1

/** Leaves out points that lie closer together than the shape needs. */
function thinned(record: SvgShapeRecord): SvgShapeRecord {
  const { id, points, bezierControls, isClosed } = record
  let kept = points.map((_, index) => index)
  for (let apart = widestThinning / 16; kept.length > mostPoints; apart *= 2) {
    if (apart > widestThinning) {
      throw new Error(
        `${id ? `"${id}"` : 'A shape'} has ${points.length.toLocaleString()} points, and at most ${mostPoints.toLocaleString()} can be edited. Simplify it in your drawing program first`,
      )
    }
    kept = pointsApart(points, apart)
  }
  if (kept.length === points.length) return record
  const segments = isClosed ? kept : kept.slice(0, -1)
  return {
    ...record,
    points: kept.map(index => points[index]!),
    // A segment over a gap is straight.
    bezierControls: segments.map((from, place) =>
      (kept[place + 1] ?? points.length) === from + 1 ? bezierControls[from]! : [],
    ),
  }
}

/** The places of the points that lie so far from the one kept before, or begin a segment as long. */
function pointsApart(points: readonly Point[], apart: number): number[] {
  const isNear = (a: Point | undefined, b: Point | undefined) =>
    a && b && Math.hypot(a[0] - b[0], a[1] - b[1]) < apart
  let last: Point | undefined
  return points.flatMap((point, index) => {
    if (isNear(point, last) && isNear(point, points[(index + 1) % points.length])) return []
    last = point
    return [index]
  })
}

function byLayer(records: readonly SvgShapeRecord[]): Map<string, SvgShapeRecord[]> {
  const layers = new Map<string, SvgShapeRecord[]>()
  for (const record of records) {
    const { groupId = 'Imported' } = record
    const layer = layers.get(groupId)
    if (layer) layer.push(record)
    else layers.set(groupId, [record])
  }
  return layers
}

// Where the drawing comes to lie

function placementOf(
  records: readonly SvgShapeRecord[],
  { viewBox, documentSize }: SvgDimensions,
  canvasSize: number,
  { scale, offsetX, offsetY }: SvgImportOptions,
): Placement {
  if (scale !== 1 || offsetX !== 0 || offsetY !== 0) return { scale, offsetX, offsetY }
  const fitted =
    viewBox && documentSize
      ? Math.min(documentSize.width / viewBox.width, documentSize.height / viewBox.height)
      : 1
  const placement = {
    scale: fitted,
    offsetX: viewBox ? -viewBox.x * fitted : 0,
    offsetY: viewBox ? -viewBox.y * fitted : 0,
  }
  return canvasSize > 0 ? centred(records, placement, canvasSize) : placement
}

function centred(
  records: readonly SvgShapeRecord[],
  placement: Placement,
  canvasSize: number,
): Placement {
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
  for (const { points, bezierControls } of records) {
    for (const point of [...points, ...bezierControls.flat()]) {
      const [x, y] = placedPoint(point, placement)
      if (!Number.isFinite(x) || !Number.isFinite(y)) continue
      bounds.minX = Math.min(bounds.minX, x)
      bounds.minY = Math.min(bounds.minY, y)
      bounds.maxX = Math.max(bounds.maxX, x)
      bounds.maxY = Math.max(bounds.maxY, y)
    }
  }
  if (bounds.minX > bounds.maxX) return placement
  const { scale, offsetX, offsetY } = placement
  return {
    scale,
    offsetX: offsetX + (canvasSize - bounds.minX - bounds.maxX) / 2,
    offsetY: offsetY + (canvasSize - bounds.minY - bounds.maxY) / 2,
  }
}

const placedPoint = ([x, y]: Point, { scale, offsetX, offsetY }: Placement): Point => [
  x * scale + offsetX,
  y * scale + offsetY,
]

const placedRecord = (record: SvgShapeRecord, placement: Placement): SvgShapeRecord => ({
  ...record,
  points: record.points.map(point => placedPoint(point, placement)),
  bezierControls: record.bezierControls.map(entry =>
    entry.map(point => placedPoint(point, placement)),
  ),
})

// What each shape is

type ShapeContext = {
  id: string
  /** Counts the import's shapes from 1. */
  number: number
  layerId: string
  options: SvgImportOptions
  scale: number
}

const isPainted = (paint: string | undefined) => !!paint && paint !== 'none'

function renderTypeOf(
  record: SvgShapeRecord,
  surface: string | undefined,
  { detectRenderType }: SvgImportOptions,
): RenderType {
  const { renderHint, fill, stroke, isClosed, sourceTag } = record
  if (surface === 'houses') return 'line'
  const isRound = sourceTag === 'circle' || sourceTag === 'ellipse'
  if (surface === 'trees' && (renderHint === 'point' || isRound)) return 'point'
  const isAreaSurface = ['trees', 'rocks', 'out_of_bounds', 'hazard'].includes(surface ?? '')
  if (isAreaSurface && isClosed) return 'polygon'
  if (renderHint || !detectRenderType) return renderHint ?? 'polygon'
  return !isPainted(fill) && (isPainted(stroke) || !isClosed) ? 'line' : 'polygon'
}

function colourOf({ fill, stroke }: SvgShapeRecord, renderType: RenderType): string {
  if (renderType === 'line' && stroke) return normaliseSvgColour(stroke)
  return normaliseSvgColour(isPainted(fill) ? fill : stroke)
}

function shapeOf(record: SvgShapeRecord, context: ShapeContext): LayoutFeature {
  const { id, number, layerId, options, scale } = context
  const { surfaceHint, points, bezierControls, hasArcCurves, hasBezierCurves } = record
  const stated =
    surfaceHint && editorSurfaceColours.has(surfaceHint) ? surfaceHint : surfaceFromId(record.id)
  const renderType = renderTypeOf(record, stated, options)
  const colour = colourOf(record, renderType)
  const matched = colour ? matchSurfaceColour(colour) : undefined
  const surface = stated ?? matched?.surface ?? options.defaultSurface
  const isCurved = bezierControls.some(entry => entry.length > 0)
  const classified = classifySurface(surface, renderType)
  return {
    id,
    name: record.id ?? `${surfaceWord(surface)}_${number}`,
    ...classified,
    color:
      editorSurfaceColours.get(surface) ??
      matched?.surfaceColor ??
      editorSurfaceColours.get(options.defaultSurface) ??
      colour,
    points,
    visible: true,
    layerId,
    curveEnabled: isCurved,
    curveTension: 0.5,
    curveSegments: 8,
    renderType,
    curveMode: !isCurved ? 'catmull-rom' : hasArcCurves && !hasBezierCurves ? 'arc' : 'bezier',
    ...(isCurved && { bezierControls }),
    ...(record.osmTags && { osmTags: record.osmTags }),
    ...(renderType === 'line' &&
      classified.surface !== 'houses' && {
        strokeWidth: (record.strokeWidth ?? 2) * scale,
        lineCap: record.lineCap ?? 'round',
      }),
    ...(renderType === 'point' && { pointRadius: defaultPointRadius(surface) }),
    ...surfaceFields(record, classified.surface, renderType),
  }
}

/** The settings that the file carries for the surface; only those that say something. */
function surfaceFields(record: SvgShapeRecord, surface: string, renderType: RenderType) {
  const fields: FeatureUpdates = {
    digProfile: readDigProfileAttribute(record.digProfileJson, surface),
    flatten: readFlattenAttribute(record.flattenJson, surface),
    smooth: readSmoothingAttribute(record.smoothJson, surface),
  }
  const isArea = renderType === 'polygon'
  if (surface === 'bridge') {
    fields.bridgeType = record.lineType === 'road_bridge' ? 'road_bridge' : 'path_bridge'
  }
  if (surface === 'trees') {
    fields.treeType = record.treeType || undefined
    fields.treeSpacingCm = isArea ? record.treeSpacingCm : undefined
  }
  if (surface === 'houses') {
    fields.houseSpacingCm = isArea ? undefined : record.houseSpacingCm
    fields.houseType = record.houseType || undefined
    fields.houseMesh = record.houseMesh || undefined
    fields.houseScheme = record.houseScheme || undefined
  }
  if (hasBoundaryMarking(surface)) {
    fields.showLine = record.hideLine ? false : undefined
    fields.showStakes = record.hideStakes ? false : undefined
  }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
}

/** `fairway_12` is a fairway. */
function surfaceFromId(id = ''): string | undefined {
  const name = id.trim().toLowerCase()
  const known = (text: string) => {
    const surface = surfaceHintOf(text)
    return surface && editorSurfaceColours.has(surface) ? surface : undefined
  }
  const underscore = name.lastIndexOf('_')
  return known(name) ?? (underscore > 0 ? known(name.slice(0, underscore)) : undefined)
}

export interface SurfaceMatch {
  surface: string
  surfaceColor: string
}

/** The surface that is drawn in the colour, or in one much like it. */
export function matchSurfaceColour(colour: string, threshold = 80): SurfaceMatch | undefined {
  const exact = exactColourSurfaces.get(colour.toLowerCase().replace('#', ''))
  if (exact) return { surface: exact, surfaceColor: editorSurfaceColours.get(exact)! }
  const traced = surfaceOfTracedColour(colour)
  if (traced && !unmatchedColourNames.includes(traced)) {
    return { surface: traced, surfaceColor: editorSurfaceColours.get(traced) ?? colour }
  }
  let nearest: SurfaceMatch | undefined
  let least = threshold
  for (const [surface, surfaceColor] of editorSurfaceColours) {
    const distance = colourDistance(colour, surfaceColor)
    if (distance >= least || unmatchedColourNames.includes(surface)) continue
    least = distance
    nearest = { surface, surfaceColor }
  }
  return nearest
}

function colourDistance(a: string, b: string): number {
  const [first, second] = [a, b].map(colour => {
    const digits = /^#?([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(colour)
    return digits?.slice(1).map(pair => Number.parseInt(pair, 16))
  })
  if (!first || !second) return Number.POSITIVE_INFINITY
  return Math.hypot(...first.map((share, index) => share - second[index]!))
}
