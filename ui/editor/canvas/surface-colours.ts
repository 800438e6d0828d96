/**
 * The colours of surfaces in the editor, and what a drawing's colours mean when it is
 * imported. The order of the colours decides between two that are equally near.
 */
import {
  fenceSurfaces,
  landcoverSurfaces,
  linePathSurfaces,
  pathSurfaces,
  roadSurfaces,
  type SurfaceRef,
  stepsSurfaces,
  surfaceStyleKey,
} from '../../../course/catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../../course/catalogs/surfaces/surface-palette'

/** Surfaces that only the editor knows. */
const ownColours: Readonly<Record<string, string>> = {
  custom1: '#fca328',
  custom2: '#be02aa',
  custom3: '#ffff00',
  custom4: '#faa0be',
  base: '#cccccc',
  lake_surface: '#0088aa',
}

export const editorSurfaceColours: ReadonlyMap<string, string> = new Map(
  [
    'fairway',
    'semi_rough',
    'rough',
    'deep_rough',
    'lake',
    'ocean',
    'river',
    'trees',
    'houses',
    'house_footprint',
    'fringe',
    'green',
    'tee',
    'sand',
    'concrete',
    'road',
    'railway',
    'wall',
    'fence',
    'hedge',
    'power_line',
    'bridge',
    'rocks',
    'out_of_bounds',
    'hazard',
    'course_area',
    'dirt',
    'pine_straw',
    'custom1',
    'custom2',
    'custom3',
    'custom4',
    'base',
    'lake_surface',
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
    'gravel',
    'beach',
    'dune',
    'desert',
    'landcover',
    'motorway',
    'boulevard',
    'street',
    'service_road',
    'track',
    'footway',
    'path',
    'pedestrian',
    'cycleway',
    'steps',
    'bridleway',
    'cart_path',
    'asphalt',
    'steps_metal',
    'steps_wood',
  ].map(surface => [surface, ownColours[surface] ?? surfacePalette.get(surface)!]),
)

const unknownSurfaceColour = '#999999'

export const surfaceColour = (shape: SurfaceRef): string =>
  editorSurfaceColours.get(surfaceStyleKey(shape)) ?? unknownSurfaceColour

const colourDigits = (colour: string) => colour.toLowerCase().replace('#', '')

/** These colours of the editor stand for another surface in an imported drawing, or for none. */
const notTraced = new Set([
  'ocean',
  'house_footprint',
  'bridge',
  'out_of_bounds',
  'hazard',
  'course_area',
  'lake_surface',
])

/** Colour digits to surface, for drawings made with either of two palettes. */
export const tracedColourSurfaces: ReadonlyMap<string, string> = new Map([
  ...[...editorSurfaceColours]
    .filter(([surface]) => !notTraced.has(surface))
    .map(([surface, colour]): [string, string] => [colourDigits(colour), surface]),
  ['0000c0', 'lake'],
  ['000000', 'black'],
  ['ffffff', 'white'],
  ['0088aa', 'lake'],
  ['a0e5b8', 'tee'],
  ['164b20', 'deep_rough'],
  ['278438', 'rough'],
  ['36b74d', 'semi_rough'],
  ['43e561', 'fairway'],
  ['bce5a4', 'green'],
  ['e5e5aa', 'sand'],
  ['b84127', 'pine_straw'],
  ['bebebb', 'concrete'],
  ['00ffff', 'river'],
])

/** Colours that an import never takes for a surface. */
export const unmatchedColourNames: readonly string[] = ['black', 'white']

const surfaceAliases: ReadonlyMap<string, string> = new Map([
  ['creek', 'river'],
  ['water', 'lake'],
  ['water_surface', 'lake'],
  ['watersurface', 'lake'],
  ['lake_surface', 'lake'],
])

export function surfaceAlias(name: string): string {
  const surface = name.trim().toLowerCase()
  return surfaceAliases.get(surface) ?? surface
}

export function surfaceOfTracedColour(colour: string): string | undefined {
  const surface = tracedColourSurfaces.get(colourDigits(colour))
  return surface && surfaceAlias(surface)
}

/** The surfaces offered for drawing. */
export const drawingPaletteGroups: readonly { label: string; surfaces: readonly string[] }[] = [
  {
    label: 'Gameplay',
    surfaces: ['tee', 'fairway', 'semi_rough', 'rough', 'deep_rough', 'fringe', 'green', 'sand'],
  },
  { label: 'Water', surfaces: ['lake', 'river', 'ocean'] },
  {
    label: 'Ground & paving',
    surfaces: [
      'path',
      'road',
      'cart_path',
      'pine_straw',
      'beach',
      'dune',
      'desert',
      'dirt',
      'gravel',
      'concrete',
      'rocks',
    ],
  },
  {
    label: 'Objects & lines',
    surfaces: ['trees', 'houses', 'fence', 'railway', 'power_line', 'sidewalk', 'steps', 'bridge'],
  },
  { label: 'Boundaries', surfaces: ['out_of_bounds', 'hazard'] },
  { label: 'OSM', surfaces: ['landcover'] },
]

/** Left out of lists, unless it is the value being shown. */
export const hiddenPaletteSurfaces: ReadonlySet<string> = new Set(['cart_path'])

const kindsOfFamily: ReadonlyMap<string, readonly string[]> = new Map([
  ['road', roadSurfaces],
  ['path', pathSurfaces.filter(surface => !linePathSurfaces.includes(surface))],
  ['landcover', landcoverSurfaces],
  ['fence', fenceSurfaces],
  ['steps', stepsSurfaces],
])

/** Every surface that can be drawn, with the families opened into their kinds. */
export const drawingPaletteSurfaces: readonly string[] = drawingPaletteGroups
  .flatMap(group => group.surfaces)
  .flatMap(surface => kindsOfFamily.get(surface) ?? [surface])

/** Colour digits to the first surface of the palette that has them. */
export const exactColourSurfaces: ReadonlyMap<string, string> = new Map(
  drawingPaletteSurfaces
    .flatMap((surface): [string, string][] => {
      const colour = editorSurfaceColours.get(surface)
      return colour ? [[colourDigits(colour), surface]] : []
    })
    // A map keeps the last of equal keys, and the first counts here.
    .reverse(),
)

export const overlayLabels: ReadonlyMap<string, string> = new Map([
  ['googleOverlay', 'Google (inner)'],
  ['bingOverlay', 'Bing (inner)'],
  ['hillshade', 'Hillshade'],
  ['googleOverlayOuter', 'Google (outer)'],
  ['bingOverlayOuter', 'Bing (outer)'],
])
