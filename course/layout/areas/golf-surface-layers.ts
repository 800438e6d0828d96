/**
 * The layers of the golf surfaces in paint order: roughs, fairways, tees, bunkers, greens and
 * what belongs to them, each followed by the islands of rough within it.
 */

import { surfaceWord } from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { MostlyInside } from '../../geometry/mostly-inside'
import type { Line, Ring } from '../../geometry/point'
import { markTracedRing, ringLookOf, ringOsmRef } from '../../sources/document/shape-provenance'
import { emptyGolf } from '../../sources/golf/golf-stage'
import type { GolfIslands, LandcoverRing, OsmGolf } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { resolveBunkerProfile } from '../bunkers/bunker-profile'
import { type CurveFit, fitOffsetBand, fitPolygonCurve, fitTeeCurve } from '../curve-fitting'
import { isOnPineStraw } from '../layer-order'
import { clippedRing, clippedRings } from './clipped-ring'

const golfRingLists = [
  'tees',
  'greens',
  'fairways',
  'bunkers',
  'roughs',
  'fringes',
  'paths',
] as const

export type GolfRings = Pick<OsmGolf, (typeof golfRingLists)[number]> &
  Pick<OsmGolf, 'islands' | 'semiRoughs'>

interface GolfSurface {
  layer: string
  surface: string
  role: string
  /** Which rings are drawn, or have the band drawn around them. */
  rings?: (typeof golfRingLists)[number]
  landcover?: string
  band?: 'semiRoughs' | 'collars'
  islands?: keyof GolfIslands
  pathType?: string
  /** Stands in front of the feature's number; made from the surface when missing. */
  prefix?: string
}

const golfSurfaces: readonly GolfSurface[] = [
  { layer: 'OSM Roughs', surface: 'rough', role: 'golf-area', rings: 'roughs' },
  { layer: 'OSM Dirt', surface: 'dirt', role: 'landcover-area', landcover: 'dirt' },
  { layer: 'OSM Gravel', surface: 'gravel', role: 'landcover-area', landcover: 'gravel' },
  {
    layer: 'OSM Fairway Semi Rough',
    surface: 'semi_rough',
    role: 'fairway-semi-rough',
    rings: 'fairways',
    band: 'semiRoughs',
    prefix: 'OsmFairwaySemiRough',
  },
  {
    layer: 'OSM Fairways',
    surface: 'fairway',
    role: 'golf-area',
    rings: 'fairways',
    islands: 'fairways',
  },
  {
    layer: 'OSM Fringes',
    surface: 'fringe',
    role: 'golf-area',
    rings: 'fringes',
    islands: 'fringes',
  },
  {
    layer: 'OSM Green Collars',
    surface: 'fairway',
    role: 'green-collar',
    rings: 'greens',
    band: 'collars',
    prefix: 'OsmGreenCollar',
  },
  { layer: 'OSM Tees', surface: 'tee', role: 'golf-area', rings: 'tees', islands: 'tees' },
  {
    layer: 'OSM Bunkers',
    surface: 'sand',
    role: 'golf-area',
    rings: 'bunkers',
    islands: 'bunkers',
  },
  { layer: 'OSM Greens', surface: 'green', role: 'golf-area', rings: 'greens', islands: 'greens' },
  {
    layer: 'OSM Cart Path Areas',
    surface: 'path',
    pathType: 'concrete',
    role: 'golf-area',
    rings: 'paths',
  },
]

const fallbackColor = '#888888'

export interface GolfSurfaceOptions {
  /** Dirt and gravel, which are painted among the golf surfaces. */
  landcover: readonly LandcoverRing[]
  /** The greens and holes that bunkers face; a partial build has them from the whole course. */
  context?: Pick<OsmGolf, 'greens' | 'holes'> | null
  /** The surfaces that may cover an island, when they are not the ones drawn here. */
  covering?: GolfRings | null
  /** Paints the pine straw; called once, before the first surface that lies on it. */
  pineStraw?: () => void
  /**
   * Surfaces whose layers are made even when nothing is drawn in them, so that the layers of a
   * partial build count like those of the whole course.
   */
  alsoLayersOf?: GolfRings
}

export function addGolfSurfaceLayers(
  build: BuildContext,
  golf: GolfRings | null | undefined,
  { landcover, context, covering, pineStraw, alsoLayersOf }: GolfSurfaceOptions,
): void {
  const greens = context?.greens ?? []
  const holeLines = context?.holes.map(({ line }) => line) ?? []
  const pass = pineStraw ? 'main' : 'island'
  let isPineStrawDue = pineStraw !== undefined
  const paintPineStraw = () => {
    if (isPineStrawDue) pineStraw?.()
    isPineStrawDue = false
  }

  for (const [index, entry] of golfSurfaces.entries()) {
    if (isOnPineStraw(entry.layer)) paintPineStraw()
    const islands = (entry.islands && golf?.islands?.[entry.islands]) ?? []
    const laterRings =
      islands.length > 0
        ? golfSurfaces
            .slice(index + 1)
            .flatMap(({ rings }) => (rings && (covering ?? golf)?.[rings]) ?? [])
        : []
    const rings = (entry.rings && golf?.[entry.rings]) ?? []
    const areas = landcover.filter(({ surface }) => surface === entry.landcover)
    const semiRoughs = entry.band === 'semiRoughs' ? semiRoughsOf(golf) : []
    const isFacing = entry.surface === 'sand'
    build.addCachedLayers(
      build,
      `${pass} ${entry.layer}`,
      addGolfSurface,
      {
        entry,
        rings,
        areas,
        semiRoughs,
        islands,
        laterRings,
        greens: isFacing ? greens : [],
        holeLines: isFacing ? holeLines : [],
        isLayerDue: hasRings(entry, alsoLayersOf, build),
      },
      [...rings, ...areas.map(({ points }) => points), ...semiRoughs, ...islands],
    )
  }
  paintPineStraw()
}

interface GolfSurfaceInput {
  entry: GolfSurface
  rings: Ring[]
  areas: LandcoverRing[]
  semiRoughs: Ring[]
  islands: Ring[]
  laterRings: Ring[]
  /** What bunkers face. */
  greens: Ring[]
  holeLines: Line[]
  /** The layer is made even when nothing is drawn in it. */
  isLayerDue: boolean
}

function addGolfSurface(build: BuildContext, input: GolfSurfaceInput): void {
  const { entry, semiRoughs, islands, laterRings, greens, holeLines, isLayerDue } = input
  const { clipBounds, settings } = build
  const { layer: layerName, surface, pathType, band } = entry
  const addOwnIslands = () => addIslands(build, `${layerName} Islands`, islands, laterRings)
  const drawn = drawnRings(input, build)
  const stored = clippedRings(semiRoughs, clipBounds)
  if (drawn.length === 0 && stored.length === 0 && !isLayerDue) {
    // A partial build may hold an island without the fairway around it.
    addOwnIslands()
    return
  }
  const layer = addLayer(build, layerName)
  const look = {
    surface,
    color: surfacePalette.get(pathType ?? surface) ?? fallbackColor,
    renderType: 'polygon' as const,
    ...(pathType && { pathType }),
  }
  const nameOf = (number: number) =>
    `${entry.prefix ?? `Osm${surfaceWord(pathType ?? surface)}`}_${number}`

  for (const { ring, tags } of drawn) {
    let fit: CurveFit | undefined =
      surface === 'tee' ? fitTeeCurve(ring, clipBounds) : fitPolygonCurve(ring, clipBounds, build)
    if (band) fit = fitOffsetBand(fit, settings.band(band).widthM, clipBounds)
    if (!fit) continue
    const osmRef = ringOsmRef(ring)
    const feature = addFeature(build, layer, nameOf, {
      ...look,
      ...fit,
      ...(osmRef && { osmRef }),
      ...(tags && { osmTags: tags }),
    })
    if (surface === 'sand') {
      const ringLook = ringLookOf(ring)
      feature.digProfile = resolveBunkerProfile(
        settings.bunker(ringLook),
        settings.bunkerOwn(ringLook).lip,
        ring,
        osmRef,
        { greens, holeLines },
      )
    }
    markTracedRing(feature, ring, entry.role)
  }
  for (const ring of stored) {
    const fit = fitPolygonCurve(ring, clipBounds, build)
    markTracedRing(addFeature(build, layer, nameOf, { ...look, ...fit }), ring, 'semi-rough')
  }
  addOwnIslands()
}

function drawnRings(
  { entry, rings, areas }: Pick<GolfSurfaceInput, 'entry' | 'rings' | 'areas'>,
  { clipBounds, settings }: BuildContext,
): { ring: Ring; tags?: LandcoverRing['tags'] }[] {
  const { band } = entry
  if (band && (settings.groundStored || !settings.band(band).on)) return []
  if (entry.rings) return clippedRings(rings, clipBounds).map(ring => ({ ring }))
  return areas.flatMap(area => {
    const ring = clippedRing(area.points, clipBounds)
    return ring ? { ring, tags: area.tags } : []
  })
}

function semiRoughsOf(golf: GolfRings | null | undefined): Ring[] {
  return golf?.semiRoughs?.map(({ points }) => points) ?? []
}

function hasRings(entry: GolfSurface, golf: GolfRings | undefined, build: BuildContext): boolean {
  if (!golf) return false
  if (entry.band === 'semiRoughs' && semiRoughsOf(golf).length > 0) return true
  const rings = (entry.rings && golf[entry.rings]) ?? []
  return drawnRings({ entry, rings, areas: [] }, build).length > 0
}

/** The holes of a fairway that hold a green, say, are no islands: the green is painted there. */
function addIslands(
  build: BuildContext,
  layerName: string,
  islands: Ring[],
  laterRings: Ring[],
): void {
  const clipped = clippedRings(islands, build.clipBounds)
  if (clipped.length === 0) return
  const later = new MostlyInside(laterRings)
  const open = clipped.filter(ring => !later.holds(ring))
  if (open.length === 0) return
  const layer = addLayer(build, layerName)
  for (const ring of open) {
    const feature = addFeature(build, layer, number => `OsmRoughIsland_${number}`, {
      surface: 'rough',
      color: surfacePalette.get('rough') ?? fallbackColor,
      renderType: 'polygon',
      ...fitPolygonCurve(ring, build.clipBounds, build),
    })
    markTracedRing(feature, ring, 'golf-island')
  }
}

/** Golf on islands is painted after the water that surrounds it. */
export function splitGolfAtIslands(
  golf: OsmGolf,
  isOnIsland: (ring: Ring) => boolean,
): { main: OsmGolf; island: GolfRings } {
  const main = { ...golf }
  const island: GolfRings = emptyGolf()
  for (const list of golfRingLists) {
    main[list] = golf[list].filter(ring => !isOnIsland(ring))
    island[list] = golf[list].filter(isOnIsland)
  }
  if (golf.semiRoughs) {
    main.semiRoughs = golf.semiRoughs.filter(({ points }) => !isOnIsland(points))
    island.semiRoughs = golf.semiRoughs.filter(({ points }) => isOnIsland(points))
  }
  return { main, island }
}
