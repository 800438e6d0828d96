/** A course's shapes as one drawing in canvas metres, from which the game builds the course. */
import { osmTagsAttribute } from '../catalogs/buildings/osm-tags'
import { hasBoundaryMarking } from '../catalogs/surfaces/boundary-marking'
import { digProfileAttribute } from '../catalogs/surfaces/dig-profile-attribute'
import { lineSurfaces, surfaceStyleKey } from '../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../catalogs/surfaces/surface-palette'
import { landmarkTypeOf } from '../layout/areas/landmarks-layer'
import { flattenAttribute, smoothingAttribute } from '../layout/ground/ground-passes'
import type { LayoutFeature, LayoutLayer, WidthSample } from '../layout/layout-document'
import { ringLookOf } from '../sources/document/shape-provenance'
import { roofFacesAttribute } from '../sources/map/roof-faces'
import {
  attribute,
  circleAttributes,
  escapeSvgText,
  fillAttributes,
  type LayerOpacities,
  outlineAttributes,
  pathAttribute,
  shapeNameKey,
  strokeAttributes,
  svgElement,
} from './svg-elements'

export interface SvgLayer {
  name: string
  /**
   * Made from the name by `layoutSvgLayers`: "Tees & Greens" becomes `tees___greens`.
   * `svgGroupStart` writes it as it is, so it must already be fit for an attribute.
   */
  id: string
  /** One line for each shape. */
  elements: string[]
}

const spawnedLines = new Set(lineSurfaces)
/**
 * Of the areas that reach the default case of `areaElement`, only these state their surface; a
 * fairway, for one, does not.
 */
const surfaceIsWritten = new Set(['landcover', 'path', 'road'])

/**
 * A bridge goes by its own type, or `path_bridge` when it has none; other lines go by the style of
 * their surface.
 */
export const svgLineType = (shape: LayoutFeature) =>
  shape.surface === 'bridge' ? (shape.bridgeType ?? 'path_bridge') : surfaceStyleKey(shape)
/**
 * Looks at the surface alone, so it also holds for a shape that is not drawn as a line.
 */
export const isSpawnedLine = ({ surface }: LayoutFeature) => spawnedLines.has(surface)

/** Null for shapes that the game does not read or that have too few points to draw. */
export function layoutSvgElement(shape: LayoutFeature, layers: LayerOpacities): string | null {
  const { surface, renderType = 'polygon', points } = shape
  // Comes before the render type is looked at, so a footprint is left out whether it is a point, a
  // line or an area.
  if (surface === 'house_footprint') return null
  if (renderType === 'point') return points.length > 0 ? pointElement(shape, layers) : null
  // A line needs two points, whereas a dot needs only one.
  if (renderType === 'line') return points.length > 1 ? lineElement(shape, layers) : null
  return areaElement(shape, layers)
}

/**
 * A landmark type wins over the surface: a shape on `trees` whose name gives `fountain_live1` is
 * written as a landmark of type `fountain`. Without such a type the surface decides, and the house
 * and tree attributes are joined because each is empty for the other's surface.
 */
function pointElement(shape: LayoutFeature, layers: LayerOpacities): string {
  // The type is read from the name, which may have an ending of its own in the game.
  const landmarkType = landmarkTypeOf(shape)?.replace(/_live\d+$/, '')
  const kind = landmarkType ? 'landmark' : surfaceStyleKey(shape)
  return svgElement(
    'circle',
    shape,
    attribute('data-surface', kind),
    attribute('data-render-type', 'point'),
    landmarkType
      ? attribute('data-landmark-type', landmarkType)
      : houseAttributes(shape) + treeTypeAttribute(shape),
    sourceAttributes(shape),
    circleAttributes(shape),
    fillAttributes(shape, layers),
  )
}

/**
 * Tries houses first, then spawned lines, then plain lines. Only the plain ones carry dig and
 * ground settings; the stroke and the open path are the same for all three.
 */
function lineElement(shape: LayoutFeature, layers: LayerOpacities): string {
  const { surface, houseSpacingCm } = shape
  const drawn = strokeAttributes(shape, layers) + pathAttribute(shape, false)
  if (surface === 'houses') {
    return svgElement(
      'path',
      shape,
      attribute('data-surface', 'houses'),
      houseAttributes(shape),
      spacingAttribute('data-house-spacing-cm', houseSpacingCm),
      sourceAttributes(shape),
      drawn,
    )
  }
  if (isSpawnedLine(shape)) {
    return svgElement(
      'path',
      shape,
      attribute('data-feature-type', 'line_spawner'),
      attribute('data-line-type', svgLineType(shape)),
      sourceAttributes(shape),
      drawn,
    )
  }
  // Other plain lines, such as a river, go without a `data-surface`.
  const isNamed = surface === 'road' || surface === 'path'
  return svgElement(
    'path',
    shape,
    isNamed ? attribute('data-surface', surfaceStyleKey(shape)) : '',
    digAttribute(shape),
    groundAttributes(shape),
    sourceAttributes(shape),
    drawn,
  )
}

/**
 * Prepares the closed path with both kinds of paint, and each case takes one: trees, out of bounds
 * and hazards are outlined, houses and the default are filled. The parking cases make a fill of
 * their own.
 */
function areaElement(shape: LayoutFeature, layers: LayerOpacities): string {
  const { surface } = shape
  const path = pathAttribute(shape, true)
  const outline = outlineAttributes(shape, layers) + path
  const filled = fillAttributes(shape, layers) + path
  switch (surface) {
    case 'houses':
      return svgElement(
        'path',
        shape,
        attribute('data-surface', 'houses'),
        attribute('data-render-type', 'polygon'),
        houseAttributes(shape),
        roofFacesAttribute(shape.roofFaces),
        sourceAttributes(shape),
        filled,
      )
    case 'trees':
      return svgElement(
        'path',
        shape,
        attribute('data-surface', 'trees'),
        treeTypeAttribute(shape),
        spacingAttribute('data-tree-spacing-cm', shape.treeSpacingCm),
        sourceAttributes(shape),
        outline,
      )
    case 'out_of_bounds':
      // A boundary without a mode of its own counts as `outer`.
      return svgElement(
        'path',
        shape,
        attribute('data-surface', 'out_of_bounds'),
        attribute('data-oob-mode', shape.outOfBoundsMode ?? 'outer'),
        groundAttributes(shape),
        sourceAttributes(shape),
        outline,
      )
    // Both are written as concrete in the palette's colour, not the shape's own, and without
    // source attributes. The surface survives only in the flag: `parking_ramp` gives
    // `data-parking-ramp="true"`. Replacing one underscore is enough, as each of the two names has
    // just one.
    case 'parking_ramp':
    case 'parking_tier':
      return svgElement(
        'path',
        shape,
        attribute('data-surface', 'concrete'),
        attribute(`data-${surface.replace('_', '-')}`, 'true'),
        fillAttributes(shape, layers, surfacePalette.get('concrete')),
        path,
      )
    case 'hazard':
      return svgElement(
        'path',
        shape,
        attribute('data-surface', 'hazard'),
        attribute('data-hazard-type', shape.hazardType ?? 'red'),
        shape.hazardCutout ? attribute('data-hazard-cutout', 'true') : '',
        groundAttributes(shape),
        sourceAttributes(shape),
        outline,
      )
    // All other surfaces come here. The helpers return an empty text where a setting does not
    // apply, so the desert attributes can be asked for on any surface.
    default:
      return svgElement(
        'path',
        shape,
        surfaceIsWritten.has(surface) ? attribute('data-surface', surfaceStyleKey(shape)) : '',
        digAttribute(shape),
        groundAttributes(shape),
        desertAttributes(shape),
        sourceAttributes(shape),
        filled,
      )
  }
}

/** Where the shape comes from, and what was measured there. */
function sourceAttributes(shape: LayoutFeature): string {
  // Empty texts become null below, so that a blank reference leaves no attribute.
  const { osmTags, osmRef, landmarkRow, widthSamples, widthSetSamples } = shape
  return (
    osmTagsAttribute(osmTags) +
    attribute('data-osm-ref', osmRef || null) +
    attribute('data-landmark-row', landmarkRow || null) +
    attribute('data-widths', widthsText(widthSamples)) +
    attribute('data-widths-set', widthsText(widthSetSamples))
  )
}

/**
 * Commas part the values of one sample and spaces part the samples: [[1, 2, 3.456]] gives
 * `1.00,2.00,3.46`. No samples give null, hence no attribute.
 */
const widthsText = (samples: readonly WidthSample[] | undefined) =>
  samples?.length
    ? samples.map(sample => sample.map(value => value.toFixed(2)).join()).join(' ')
    : null

/**
 * The type comes from the shape, else from the second part of its name, else it is `house`:
 * `OsmHouse_3:garage:x` gives `garage`. An empty text at one step moves on to the next.
 */
function houseAttributes(shape: LayoutFeature): string {
  const { surface, name, houseType, houseMesh, houseScheme, buildingRow } = shape
  if (surface !== 'houses') return ''
  return (
    attribute('data-house-type', houseType || name.split(':')[1] || 'house') +
    attribute('data-house-mesh', houseMesh || null) +
    attribute('data-house-scheme', houseScheme || null) +
    attribute('data-building-row', buildingRow?.id || null)
  )
}

/** A mix or family without a name says nothing. */
function treeTypeAttribute({ surface, treeType }: LayoutFeature): string {
  const isNamed = surface === 'trees' && treeType && treeType !== 'mix:' && treeType !== 'family:'
  return isNamed ? attribute('data-tree-type', treeType) : ''
}

/**
 * Zero, negative and absent spacings are left out; 249.6 is written as 250.
 */
const spacingAttribute = (name: string, spacingCm: number | undefined) =>
  spacingCm && spacingCm > 0 ? attribute(name, Math.round(spacingCm)) : ''

/** What a player saved on the map row itself goes before the shape's own settings. */
function savedShaping({ points }: LayoutFeature, name: string): string | undefined {
  // The look is found through the list of points, so a shape needs at least one point to be asked
  // for it.
  const shaping = points.length > 0 ? ringLookOf(points)?.shaping : undefined
  const text = (shaping as Readonly<Record<string, unknown>> | undefined)?.[name]
  // Undefined rather than an empty text, because the callers use `??` to fall back to the shape's
  // own settings.
  return typeof text === 'string' && text ? attribute(name, text) : undefined
}

const digAttribute = (shape: LayoutFeature) =>
  savedShaping(shape, 'data-dig-profile') ??
  digProfileAttribute(shape.digProfile, shape.surface, escapeSvgText)

/**
 * Flatten and smooth fall back separately, so a saved flatten can stand beside the shape's own
 * smooth. The brackets are needed: `+` binds tighter than `??`, and without them a saved value
 * would drop everything after it.
 */
const groundAttributes = (shape: LayoutFeature) =>
  (savedShaping(shape, 'data-flatten') ??
    flattenAttribute(shape.flatten, shape.surface, escapeSvgText)) +
  (savedShaping(shape, 'data-smooth') ??
    smoothingAttribute(shape.smooth, shape.surface, escapeSvgText)) +
  boundaryMarkingAttributes(shape)

/**
 * Only an explicit false is written; a shape that leaves the choice open gets no attribute. On a
 * surface without boundary marking even false is ignored, as with the line of a fairway.
 */
export function boundaryMarkingAttributes({ surface, showLine, showStakes }: LayoutFeature) {
  if (!hasBoundaryMarking(surface)) return ''
  return (
    (showLine === false ? attribute('data-show-line', 'false') : '') +
    (showStakes === false ? attribute('data-show-stakes', 'false') : '')
  )
}

function desertAttributes({ surface, plantCover, desertGround }: LayoutFeature): string {
  // A cover of 0 is still a number and is written as 0.0000; only a desert without a cover says
  // nothing.
  if (surface !== 'desert' || typeof plantCover !== 'number') return ''
  return (
    attribute('data-ground-class', desertGround === 'scrub' ? 'scrub' : 'bare') +
    attribute('data-plant-cover', Math.min(1, Math.max(0, plantCover)).toFixed(4))
  )
}

/**
 * Visibility is not among the fields, so a hidden layer is written like any other.
 */
type Layer = Pick<LayoutLayer, 'id' | 'name' | 'opacity' | 'featureIds'>
type ElementWriter = (shape: LayoutFeature, layers: LayerOpacities) => string | null

/** Layers without shapes are left out; one whose shapes all draw nothing stays, empty. */
export function layoutSvgLayers(
  layers: readonly Layer[],
  features: readonly LayoutFeature[],
  write: ElementWriter = layoutSvgElement,
): SvgLayer[] {
  // Should two shapes share an id, the later one is used.
  const shapes = new Map(features.map(shape => [shape.id, shape]))
  const opacities = new Map(layers.map(({ id, opacity }) => [id, opacity]))
  return layers.flatMap(({ name, featureIds }) => {
    // Keeps the order of the layer's ids, which is also the order of painting, and skips ids that
    // have no shape.
    const present = featureIds.flatMap(id => shapes.get(id) ?? [])
    if (present.length === 0) return []
    // Runs after the check for emptiness, so a writer that returns null for every shape still
    // leaves a group.
    const elements = present.flatMap(shape => write(shape, opacities) ?? [])
    return [{ name, id: shapeNameKey(name).toLowerCase(), elements }]
  })
}

/**
 * Each part brings no line break of its own; the joins add them. `overlays` goes in as finished
 * markup, without escaping.
 */
export const writeLayoutSvg = (
  layers: readonly SvgLayer[],
  canvasSize: number,
  overlays = '',
): string =>
  [
    svgStart(canvasSize, overlays),
    layers
      .map(layer => [svgGroupStart(layer), layer.elements.join('\n'), svgGroupEnd].join('\n'))
      .join('\n'),
    svgEnd,
  ].join('\n')

export const svgGroupStart = ({ name, id }: Pick<SvgLayer, 'name' | 'id'>) =>
  `  <g inkscape:label="${escapeSvgText(name)}" inkscape:groupmode="layer" id="${id}">`
export const svgGroupEnd = '  </g>'
export const svgEnd = '</svg>'

/**
 * Leaves the `svg` tag open, so the caller must add `svgEnd` after the layers. Size and view box
 * have the same number, so one unit of a path is one canvas metre. The group for overlays is there
 * even when there are none, with two spaces inside.
 */
export const svgStart = (canvasSize: number, overlays = ''): string =>
  [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<svg version="1.1" id="svg1" width="${canvasSize}mm" height="${canvasSize}mm" viewBox="0 0 ${canvasSize} ${canvasSize}" xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape">`,
    svgGroupStart({ name: 'Overlays', id: 'overlays' }),
    overlays || '  ',
    svgGroupEnd,
  ].join('\n')
