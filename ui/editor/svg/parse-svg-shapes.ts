/** Reads any SVG drawing as a flat list of shapes, in the drawing's own units. */
import { readOsmTagsAttribute } from '../../../course/catalogs/buildings/osm-tags'
import type { Line, Point } from '../../../course/geometry/point'
import type { LayoutFeature, RenderType } from '../../../course/layout/layout-document'
import { surfaceAlias } from '../canvas/surface-colours'
import { parseImportPathData, type SvgOutline } from './svg-path'
import { composed, identity, parseSvgTransform, type SvgMatrix, transformed } from './svg-transform'

export interface SvgBox {
  x: number
  y: number
  width: number
  height: number
}

/**
 * Either part is null when the drawing does not state it in a usable way. The document size keeps
 * the number and unit as written, with nothing converted.
 */
export interface SvgDimensions {
  viewBox: SvgBox | null
  documentSize: { width: number; height: number; unit: string } | null
}

/**
 * There is one record for each outline, not for each element, so a path with two subpaths gives
 * two records with the same attributes. Points and stroke width already have the transforms of the
 * element and its groups in them.
 */
export interface SvgShapeRecord extends SvgOutline {
  fill?: string
  stroke?: string
  strokeWidth?: number
  lineCap?: NonNullable<LayoutFeature['lineCap']>
  id?: string
  surfaceHint?: string
  /** The name of the layer that it lies in. */
  groupId?: string
  sourceTag: string
  /**
   * Set only when the attribute holds one of the three known types; other text is dropped.
   */
  renderHint?: RenderType
  osmTags?: Record<string, string>
  lineType?: string
  treeType?: string
  treeSpacingCm?: number
  houseType?: string
  houseMesh?: string
  houseScheme?: string
  houseSpacingCm?: number
  /**
   * The three JSON fields hold the attribute text unparsed, so whoever reads them must expect
   * malformed content.
   */
  digProfileJson?: string
  flattenJson?: string
  smoothJson?: string
  /**
   * True only when the matching `data-show-` attribute says "false"; a drawing without it hides
   * nothing.
   */
  hideLine: boolean
  hideStakes: boolean
}

export function parseSvgDocument(text: string): { root: Element } | { error: string } {
  const document = new DOMParser().parseFromString(text, 'image/svg+xml')
  // `DOMParser` does not throw on malformed XML but returns a document with a `parsererror`
  // element in it, so this has to be looked for before the root.
  const failure = document.querySelector('parsererror')
  if (failure) return { error: `Invalid SVG: ${failure.textContent}` }
  const root = document.querySelector('svg')
  return root ? { root } : { error: 'No SVG element found' }
}

export function parseSvgShapes(text: string): {
  shapes: SvgShapeRecord[]
  dimensions: SvgDimensions
} {
  const parsed = parseSvgDocument(text)
  if ('error' in parsed) throw new Error(parsed.error)
  const { root } = parsed
  // The children are read in document order, and the flat list keeps that order.
  const shapes = [...root.children].flatMap(child => readElement(child, undefined, identity))
  return { shapes, dimensions: { viewBox: viewBoxOf(root), documentSize: documentSizeOf(root) } }
}

function viewBoxOf(root: Element): SvgBox | null {
  const values = numbersOf(root.getAttribute('viewBox') ?? '')
  const [x, y, width, height] = values as [number, number, number, number]
  // One unreadable value spoils the whole box. The comparisons also turn away a width or height of
  // zero, which could not be scaled from.
  const isUsable = values.length >= 4 && values.every(Number.isFinite) && width > 0 && height > 0
  return isUsable ? { x, y, width, height } : null
}

const numbersOf = (text: string) =>
  text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number)

function documentSizeOf(root: Element): SvgDimensions['documentSize'] {
  const read = (name: string) =>
    /^\s*([\d.]+)\s*(mm|cm|in|pt|pc|px|em|ex|%)?\s*$/i.exec(root.getAttribute(name) ?? '')
  // Both sides must be stated, as "100mm" or a bare number. Text such as "1.2.3" passes the
  // pattern but becomes NaN, and `!(… > 0)` rejects that along with zero.
  const [width, height] = [read('width'), read('height')]
  if (!width || !height || !(Number(width[1]) > 0) || !(Number(height[1]) > 0)) return null
  const unit = width[2]?.toLowerCase() ?? 'px'
  return { width: Number(width[1]), height: Number(height[1]), unit }
}

function readElement(
  element: Element,
  groupId: string | undefined,
  outer: SvgMatrix,
): SvgShapeRecord[] {
  const tag = element.tagName.toLowerCase()
  // The matrix gathers the transforms on the way down, so each point is transformed once, at the
  // end.
  const matrix = composed(outer, parseSvgTransform(element.getAttribute('transform') ?? ''))
  if (tag === 'g') {
    const name = layerNameOf(element, groupId)
    // Only groups are descended into. Shapes inside other containers yield no outlines and so no
    // records.
    return [...element.children].flatMap(child => readElement(child, name, matrix))
  }
  const outlines = outlinesOf(tag, element)
  if (outlines.length === 0) return []
  // Read once and spread over every outline of the element; only the id differs between them.
  const shared = attributesOf(tag, element)
  return outlines.map((outline, index) =>
    placed({ ...outline, ...shared, id: subpathId(shared.id, index), groupId }, matrix),
  )
}

/**
 * The first outline keeps the id and later ones are numbered from 2: "lake", "lake_2", "lake_3".
 * Without an id they all stay without one.
 */
const subpathId = (id: string | undefined, index: number) =>
  id && index > 0 ? `${id}_${index + 1}` : id

/** Every layer of the drawing is one here too; plain groups within one stay part of it. */
function layerNameOf(group: Element, outer: string | undefined): string | undefined {
  // The attribute is tried under its usual prefix first and then by namespace, because a drawing
  // may bind another prefix to it.
  const inkscape = (name: string) =>
    group.getAttribute(`inkscape:${name}`) ??
    group.getAttributeNS('http://www.inkscape.org/namespaces/inkscape', name)
  const label = (inkscape('label') ?? group.getAttribute('label'))?.trim()
  // `||` rather than `??` lets a blank label fall through to the id.
  const name = label || group.getAttribute('id')?.trim() || undefined
  // A layer inside a layer takes its own name. A plain group takes the outer name and uses its own
  // only when it lies in no named group.
  return inkscape('groupmode') === 'layer' ? (name ?? outer) : (outer ?? name)
}

function placed(record: SvgShapeRecord, matrix: SvgMatrix): SvgShapeRecord {
  if (matrix.every((value, index) => value === identity[index])) return record
  // The root of the determinant is the mean scale: `scale(2, 8)` makes a stroke of 3 into 12.
  // Turning, mirroring and moving leave the width alone. Controls are mapped like points, which
  // bends the curve exactly as the transform does.
  const [a, b, c, d] = matrix
  const place = (point: Point) => transformed(matrix, point)
  const { points, bezierControls, strokeWidth } = record
  return {
    ...record,
    points: points.map(place),
    bezierControls: bezierControls.map(entry => entry.map(place)),
    strokeWidth: strokeWidth && strokeWidth * Math.sqrt(Math.abs(a * d - b * c)),
  }
}

// Outlines

const straight = (points: Point[], isClosed: boolean): SvgOutline => ({
  points,
  bezierControls: Array.from({ length: points.length - (isClosed ? 0 : 1) }, (): Line => []),
  isClosed,
  hasArcCurves: false,
  hasBezierCurves: false,
})

function outlinesOf(tag: string, element: Element): SvgOutline[] {
  // A missing attribute counts as 0, while an unreadable one becomes NaN. `parseFloat` ignores a
  // unit, so "10mm" reads as 10.
  const number = (name: string) => {
    const text = element.getAttribute(name)
    return text === null ? 0 : Number.parseFloat(text)
  }
  switch (tag) {
    case 'path':
      // A move with nothing drawn after it leaves a single point, which is no shape.
      return parseImportPathData(element.getAttribute('d') ?? '').filter(
        ({ points }) => points.length >= 2,
      )
    case 'polygon':
    case 'polyline': {
      const points = pairsOf(element.getAttribute('points') ?? '')
      const isClosed = tag === 'polygon'
      // An area needs three corners and a line two; with fewer the element is skipped.
      return points.length >= (isClosed ? 3 : 2) ? [straight(points, isClosed)] : []
    }
    case 'rect': {
      const [x, y, width, height] = [number('x'), number('y'), number('width'), number('height')]
      // Written as a negation so that NaN is turned away too.
      if (!(width > 0 && height > 0)) return []
      const corners: Point[] = [
        [x, y],
        [x + width, y],
        [x + width, y + height],
        [x, y + height],
      ]
      return [straight(corners, true)]
    }
    case 'circle':
      return ellipse(number('cx'), number('cy'), number('r'), number('r'))
    case 'ellipse':
      return ellipse(number('cx'), number('cy'), number('rx'), number('ry'))
    case 'line': {
      const ends: Point[] = [
        [number('x1'), number('y1')],
        [number('x2'), number('y2')],
      ]
      return [straight(ends, false)]
    }
    default:
      return []
  }
}

function pairsOf(text: string): Point[] {
  const values = text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number.parseFloat)
  const points: Point[] = []
  // The values are taken in pairs even where one is unreadable, so the later ones stay in step:
  // "0,0 10,x 20,0 5" gives (0, 0) and (20, 0), and the odd value at the end is dropped.
  for (let index = 0; index + 1 < values.length; index += 2) {
    const [x, y] = [values[index]!, values[index + 1]!]
    if (!Number.isNaN(x) && !Number.isNaN(y)) points.push([x, y])
  }
  return points
}

const roundPoints = 24

function ellipse(cx: number, cy: number, rx: number, ry: number): SvgOutline[] {
  if (!(rx > 0 && ry > 0)) return []
  const points = Array.from({ length: roundPoints }, (_, k): Point => {
    // The corners stand 15 degrees apart, beginning at the right. With a radius of 100 the sides
    // run at most about 0.9 inside the true circle.
    const angle = (k * 2 * Math.PI) / roundPoints
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)]
  })
  return [straight(points, true)]
}

// Attributes

const isRenderType = (text: string | undefined): text is RenderType =>
  text === 'polygon' || text === 'line' || text === 'point'

const isLineCap = (text: string | undefined): text is 'round' | 'butt' | 'square' =>
  text === 'round' || text === 'butt' || text === 'square'

/** The style goes before the attribute of the same name. */
function presentation(element: Element, name: string): string | undefined {
  const style = element.getAttribute('style') ?? ''
  // The colon must follow the name directly, so looking for `stroke` passes over `stroke-width`.
  const stated = new RegExp(`${name}\\s*:([^;]*)`).exec(style)
  return stated ? stated[1]!.trim() : (element.getAttribute(name) ?? undefined)
}

function attributesOf(tag: string, element: Element) {
  const text = (name: string) => element.getAttribute(name) ?? undefined
  const number = (name: string) => {
    const value = Number.parseFloat(text(name) ?? '')
    return Number.isFinite(value) ? value : undefined
  }
  const isFalse = (name: string) => text(name)?.trim().toLowerCase() === 'false'
  // A line element has no area, so its fill is always "none", and a missing stroke becomes black
  // with a width of at least the default 1. Elsewhere a width of 0 or an unreadable one becomes
  // undefined.
  const isLine = tag === 'line'
  const stroke = presentation(element, 'stroke')
  const strokeWidth = Number.parseFloat(presentation(element, 'stroke-width') ?? '1')
  const lineCap = presentation(element, 'stroke-linecap')?.trim().toLowerCase()
  const renderHint = text('data-render-type')
  return {
    sourceTag: tag,
    fill: isLine ? 'none' : presentation(element, 'fill'),
    stroke: isLine ? stroke || '#000000' : stroke,
    strokeWidth: strokeWidth || (isLine ? 1 : undefined),
    lineCap: isLineCap(lineCap) ? lineCap : undefined,
    id: text('id') || undefined,
    surfaceHint: surfaceHintOf(text('data-surface') ?? text('data-surface-name') ?? ''),
    renderHint: isRenderType(renderHint) ? renderHint : undefined,
    osmTags: readOsmTagsAttribute(text('data-osm-tags')),
    lineType: text('data-line-type'),
    treeType: text('data-tree-type'),
    treeSpacingCm: number('data-tree-spacing-cm'),
    houseType: text('data-house-type'),
    houseMesh: text('data-house-mesh'),
    houseScheme: text('data-house-scheme'),
    houseSpacingCm: number('data-house-spacing-cm'),
    digProfileJson: text('data-dig-profile'),
    flattenJson: text('data-flatten'),
    smoothJson: text('data-smooth'),
    hideLine: isFalse('data-show-line'),
    hideStakes: isFalse('data-show-stakes'),
  }
}

/** A surface by one of the names that drawings have for it. */
export const surfaceHintOf = (name: string): string | undefined => {
  const surface = surfaceAlias(name)
  // An empty name gives undefined, so that callers can tell it from a stated surface.
  return surface === 'water_hazard' ? 'hazard' : surface || undefined
}
