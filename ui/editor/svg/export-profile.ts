/** Shapes as a drawing program gets them: what they are and look like, without the game's settings. */
import { osmTagsAttribute } from '../../../course/catalogs/buildings/osm-tags'
import { surfaceStyleKey } from '../../../course/catalogs/surfaces/surface-classes'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { isSpawnedLine, svgLineType } from '../../../course/live/layout-svg'
import {
  attribute,
  circleAttributes,
  fillAttributes,
  type LayerOpacities,
  outlineAttributes,
  pathAttribute,
  strokeAttributes,
  svgElement,
} from '../../../course/live/svg-elements'

export function layoutSvgProfileElement(
  shape: LayoutFeature,
  layers: LayerOpacities,
): string | null {
  const { surface, renderType = 'polygon', points, osmTags, treeType } = shape
  const tags = osmTagsAttribute(osmTags)
  const named = (name = surfaceStyleKey(shape)) => attribute('data-surface', name)
  const species = surface === 'trees' ? attribute('data-tree-type', treeType || null) : ''
  if (renderType === 'point') {
    if (points.length === 0) return null
    return svgElement(
      'circle',
      shape,
      named(surface),
      attribute('data-render-type', 'point'),
      species,
      tags,
      circleAttributes(shape),
      fillAttributes(shape, layers),
    )
  }
  const path = (...attributes: string[]) => svgElement('path', shape, ...attributes)
  const isHouses = surface === 'houses'
  if (renderType === 'line' || isHouses) {
    if (points.length < 2) return null
    const drawn = strokeAttributes(shape, layers) + pathAttribute(shape, false)
    if (isHouses) return path(named(), tags, drawn)
    if (isSpawnedLine(shape)) {
      return path(
        named(),
        attribute('data-feature-type', 'line_spawner'),
        attribute('data-line-type', svgLineType(shape)),
        tags,
        drawn,
      )
    }
    return path(surface === 'road' || surface === 'path' ? named() : '', tags, drawn)
  }
  const outline = pathAttribute(shape, true)
  const edge = () => outlineAttributes(shape, layers) + outline
  switch (surface) {
    case 'trees':
      return path(named(), species, tags, edge())
    case 'out_of_bounds': {
      const mode = attribute('data-oob-mode', shape.outOfBoundsMode ?? 'outer')
      return path(named(), mode, tags, edge())
    }
    case 'hazard':
      return path(named(), attribute('data-hazard-type', shape.hazardType ?? 'red'), tags, edge())
    default:
      return path(
        surface === 'landcover' ? named() : '',
        tags,
        fillAttributes(shape, layers),
        outline,
      )
  }
}
