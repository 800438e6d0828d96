/** What else changes when a shape becomes another surface. */
import { hasBoundaryMarking } from '../../../course/catalogs/surfaces/boundary-marking'
import {
  isSurfaceClass,
  lineSurfaces,
  surfaceClassDefaults,
  surfaceStyleKey,
  surfaceWord,
} from '../../../course/catalogs/surfaces/surface-classes'
import {
  bridgeWidths,
  defaultPointRadius,
  lineSurfaceWidths,
  roadWidths,
} from '../../../course/catalogs/surfaces/surface-widths'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { surfaceColour } from '../canvas/surface-colours'
import { isOutlineSurface } from '../canvas/surface-kinds'
import type { FeatureUpdates } from '../editor-state'

/** Fields that only these surfaces keep; another dig profile belongs to another surface. */
const ownFields: readonly [
  fields: readonly (keyof LayoutFeature)[],
  surfaces: readonly string[],
][] = [
  [['bridgeType'], ['bridge']],
  [['houseType', 'houseMesh', 'houseScheme', 'houseSpacingCm'], ['houses']],
  [['roadType'], ['road']],
  [['pathType'], ['path']],
  [['landcoverType'], ['landcover']],
  [['fenceType'], ['fence']],
  [['stepsType'], ['steps']],
  [['treeType', 'treeSpacingCm'], ['trees']],
  [['digProfile'], []],
  [['flatten'], ['tee']],
  [['smooth'], ['path', 'river']],
]

/** Every change but those of the surface itself and the name. */
export function kindFieldReset(surface: string, shape: LayoutFeature): FeatureUpdates {
  // For `road` this keeps `roadType` and gathers `pathType`, `treeSpacingCm` and the rest.
  // `digProfile` has an empty list of surfaces, so it is gathered for each one.
  const cleared = ownFields
    .filter(([, surfaces]) => !surfaces.includes(surface))
    .flatMap(([fields]) => fields)
  if (!hasBoundaryMarking(surface)) cleared.push('showLine', 'showStakes')
  // The field's name is built from the surface, and a type that the shape already has wins over
  // the default.
  const type = isSurfaceClass(surface)
    ? { [`${surface}Type`]: shape[`${surface}Type`] ?? surfaceClassDefaults[surface] }
    : {}
  // Colour and width are looked up by surface and type together, so both are filled in first.
  const typed = { ...shape, ...type, surface }
  // Cleared fields are present as undefined instead of being left out, so that spreading the
  // update over a shape overwrites the old values.
  return {
    ...Object.fromEntries(cleared.map(field => [field, undefined])),
    ...type,
    color: surfaceColour(typed),
    ...drawingFields(typed),
  }
}

const withoutStroke = { strokeWidth: undefined, lineCap: undefined }

/**
 * The first matching surface decides. It expects the shape with its new surface and type already
 * set.
 */
function drawingFields(shape: LayoutFeature): FeatureUpdates {
  const { surface, points, renderType } = shape
  if (lineSurfaces.includes(surface)) {
    // A missing type is written back along with its width, so that the two agree.
    const { bridgeType = 'path_bridge' } = shape
    return {
      renderType: 'line',
      curveEnabled: false,
      pointRadius: undefined,
      lineCap: 'round',
      ...(surface === 'bridge'
        ? { bridgeType, strokeWidth: bridgeWidths.get(bridgeType) }
        : { strokeWidth: lineSurfaceWidths.get(surfaceStyleKey(shape)) ?? 1 }),
    }
  }
  // Only the first point is kept; an empty list stays empty.
  const asPoint = (): FeatureUpdates => ({
    renderType: 'point',
    curveEnabled: false,
    ...withoutStroke,
    pointRadius: defaultPointRadius(surface),
    points: points.slice(0, 1),
  })
  if (surface === 'trees') {
    // An area needs three corners, so trees on two points shrink to a single point.
    return points.length >= 3
      ? { renderType: 'polygon', ...withoutStroke, pointRadius: defaultPointRadius(surface) }
      : asPoint()
  }
  if (surface === 'houses') {
    // Two points are enough for a row of houses.
    return points.length >= 2
      ? { renderType: 'line', curveEnabled: false, pointRadius: undefined }
      : asPoint()
  }
  if (surface === 'road' || surface === 'path') {
    // Only a line takes a new width, 7 where the table has none for its style; other drawings are
    // left alone.
    if (renderType !== 'line') return {}
    return {
      curveEnabled: false,
      pointRadius: undefined,
      strokeWidth: roadWidths.get(surfaceStyleKey(shape)) ?? 7,
      lineCap: 'round',
    }
  }
  return isOutlineSurface(surface) ? { renderType: 'polygon', ...withoutStroke } : {}
}

/** The new surface's word, with the number that the old name ends on. */
export const surfaceRename = (surface: string, name: string) =>
  surfaceWord(surface) + (/_\d+$/.exec(name)?.[0] ?? '')
