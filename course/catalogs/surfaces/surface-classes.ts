import type { OsmTags } from '../osm-element'

/**
 * A surface is an identifier such as `fairway` or `steps_metal`. Roads, paths,
 * land cover, fences and steps are classes with types of their own; every other
 * surface stands for itself.
 */
export interface SurfaceRef {
  surface: string
  roadType?: string
  pathType?: string
  landcoverType?: string
  fenceType?: string
  stepsType?: string
}

export const roadSurfaces: readonly string[] = [
  'road',
  'motorway',
  'boulevard',
  'street',
  'service_road',
  'track',
]
export const pathSurfaces: readonly string[] = ['concrete', 'asphalt', 'gravel', 'dirt']

/** A path only when drawn as a line; as areas these are surfaces of their own. */
export const linePathSurfaces: readonly string[] = ['concrete', 'gravel', 'dirt']

export const pathTypeSurfaces: ReadonlyMap<string, string> = new Map(
  Object.entries({
    cart_path: 'concrete',
    footway: 'concrete',
    pedestrian: 'concrete',
    cycleway: 'concrete',
    path: 'dirt',
    bridleway: 'dirt',
  }),
)

export const landcoverSurfaces: readonly string[] = [
  'grass',
  'park',
  'meadow',
  'heath',
  'scrub',
  'wetland',
  'farmland',
  'orchard',
  'vineyard',
  'cemetery',
  'residential',
  'pitch',
  'garden',
  'playground',
  'landcover',
]

export const fenceSurfaces: readonly string[] = [
  'fence',
  'chainlink',
  'wood',
  'picket',
  'railing',
  'guard_rail',
  'wall',
  'stone_wall',
  'hedge',
  'vinyl',
  'slat',
  'iron',
  'stucco_wall',
]

export const stepsSurfaces: readonly string[] = ['steps', 'steps_metal', 'steps_wood']

/** The material shown for a flight of steps. */
export const stepsLabels: ReadonlyMap<string, string> = new Map(
  Object.entries({ steps: 'Concrete', steps_metal: 'Metal', steps_wood: 'Wood' }),
)

/** Surfaces that are always drawn as lines. */
export const lineSurfaces: readonly string[] = [
  ...fenceSurfaces,
  'railway',
  'power_line',
  'sidewalk',
  'bridge',
  'driveway',
  'driveway_double',
  'walkway',
  'osm_sidewalk',
  ...stepsSurfaces,
]

/** What is drawn for a class whose type is not given. */
export const surfaceClassDefaults = {
  road: 'road',
  path: 'concrete',
  landcover: 'grass',
  fence: 'fence',
  steps: 'steps',
} as const

export type SurfaceClass = keyof typeof surfaceClassDefaults

/** What a path is built of, by the value of its map `surface` tag. */
const osmSurfaceClasses: ReadonlyMap<string, string> = new Map(
  Object.entries({
    asphalt: 'asphalt',
    chipseal: 'asphalt',
    concrete: 'concrete',
    'concrete:plates': 'concrete',
    'concrete:lanes': 'concrete',
    paved: 'concrete',
    paving_stones: 'concrete',
    sett: 'concrete',
    cobblestone: 'concrete',
    unhewn_cobblestone: 'concrete',
    bricks: 'concrete',
    gravel: 'gravel',
    fine_gravel: 'gravel',
    pebblestone: 'gravel',
    compacted: 'gravel',
    shells: 'gravel',
    dirt: 'dirt',
    earth: 'dirt',
    ground: 'dirt',
    mud: 'dirt',
    sand: 'dirt',
    unpaved: 'dirt',
    grass: 'dirt',
    woodchips: 'dirt',
  }),
)

export function osmSurfaceClass(tags: OsmTags | null | undefined, fallback: string): string {
  return osmSurfaceClasses.get(tags?.surface?.trim().toLowerCase() ?? '') ?? fallback
}

export const isSurfaceClass = (surface: string): surface is SurfaceClass =>
  Object.hasOwn(surfaceClassDefaults, surface)

export const isStepsSurface = (surface: string) => stepsSurfaces.includes(surface)

export const isFenceSurface = (surface: string) => fenceSurfaces.includes(surface)

/** Any geometry but `line`, or none, is an area. */
export function classifySurface(surface: string, geometry?: string): SurfaceRef {
  if (roadSurfaces.includes(surface)) return { surface: 'road', roadType: surface }
  const builtOf = pathTypeSurfaces.get(surface)
  if (builtOf) return { surface: 'path', pathType: builtOf }
  const isPath = geometry === 'line' || !linePathSurfaces.includes(surface)
  if (isPath && pathSurfaces.includes(surface)) return { surface: 'path', pathType: surface }
  if (landcoverSurfaces.includes(surface)) return { surface: 'landcover', landcoverType: surface }
  if (isFenceSurface(surface)) return { surface: 'fence', fenceType: surface }
  if (isStepsSurface(surface)) return { surface: 'steps', stepsType: surface }
  return { surface }
}

/** The key under which a classified surface is drawn. */
export function surfaceStyleKey(ref: SurfaceRef): string {
  switch (ref.surface) {
    case 'road':
      return ref.roadType || surfaceClassDefaults.road
    case 'path':
      return pathTypeSurfaces.get(ref.pathType ?? '') ?? (ref.pathType || surfaceClassDefaults.path)
    case 'landcover':
      return ref.landcoverType || surfaceClassDefaults.landcover
    case 'fence':
      return ref.fenceType || surfaceClassDefaults.fence
    case 'steps':
      return ref.stepsType || surfaceClassDefaults.steps
    default:
      return ref.surface
  }
}

/** The steps surface of a map element, by its `material` and `surface` tags. */
export function stepsKindOf(tags: OsmTags | null | undefined): string {
  const words = `${tags?.material ?? ''} ${tags?.surface ?? ''}`.toLowerCase()
  if (/\b(?:metal|steel|iron|grating|metal_grid)\b/.test(words)) return 'steps_metal'
  if (/\b(?:wood|timber)\b/.test(words)) return 'steps_wood'
  return 'steps'
}

/** The surface's word inside built names: `semi_rough` gives "SemiRough". */
export function surfaceWord(surface: string): string {
  return surface
    .split('_')
    .map(piece => piece.charAt(0).toUpperCase() + piece.slice(1))
    .join('')
}
