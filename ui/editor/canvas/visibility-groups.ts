/** Groups of surfaces that the map shows and hides as a whole. */

export const visibilityGroups = [
  {
    id: 'golf',
    label: 'Golf',
    surfaces: [
      'fairway',
      'semi_rough',
      'rough',
      'deep_rough',
      'fringe',
      'green',
      'tee',
      'sand',
      'hazard',
      'out_of_bounds',
      'course_area',
      'cart_path',
      'pine_straw',
      'dirt',
    ],
  },
  { id: 'water', label: 'Water', surfaces: ['lake', 'lake_surface', 'ocean', 'river', 'wetland'] },
  {
    id: 'planting',
    label: 'Trees & hedges',
    surfaces: ['trees', 'hedge', 'scrub', 'orchard', 'vineyard'],
  },
  {
    id: 'buildings',
    label: 'Buildings & yards',
    surfaces: [
      'houses',
      'house_footprint',
      'residential',
      'garden',
      'playground',
      'pitch',
      'cemetery',
      'concrete',
    ],
  },
  {
    id: 'paving',
    label: 'Paving & parking',
    surfaces: ['driveway', 'driveway_double', 'walkway', 'sidewalk', 'lot'],
  },
  {
    id: 'roads',
    label: 'Roads & paths',
    surfaces: [
      'road',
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
      'steps_metal',
      'steps_wood',
      'bridleway',
      'asphalt',
      'railway',
      'bridge',
    ],
  },
  { id: 'barriers', label: 'Walls & fences', surfaces: ['wall', 'fence', 'power_line'] },
  {
    id: 'land',
    label: 'Land cover',
    surfaces: [
      'grass',
      'park',
      'meadow',
      'heath',
      'farmland',
      'gravel',
      'beach',
      'dune',
      'desert',
      'rocks',
      'landcover',
    ],
  },
  { id: 'other', label: 'Everything else', surfaces: [] },
] as const satisfies readonly { id: string; label: string; surfaces: readonly string[] }[]

export type VisibilityGroupId = (typeof visibilityGroups)[number]['id']

/** Shown when the editor opens, beside those that the page needs. */
export const defaultVisibilityGroups: readonly VisibilityGroupId[] = ['golf', 'water']

const groupOfSurface = new Map<string, VisibilityGroupId>(
  visibilityGroups.flatMap(({ id, surfaces }) =>
    surfaces.map((surface): [string, VisibilityGroupId] => [surface, id]),
  ),
)

export const visibilityGroupOf = (surface: string): VisibilityGroupId =>
  groupOfSurface.get(surface) ?? 'other'

/** In the table's order. */
export function visibilityGroupsPresent(surfaces: Iterable<string>): VisibilityGroupId[] {
  const present = new Set<VisibilityGroupId>()
  for (const surface of surfaces) present.add(visibilityGroupOf(surface))
  return visibilityGroups.map(({ id }) => id).filter(id => present.has(id))
}
