/** How each surface is mapped in OpenStreetMap, if at all. */

type Tags = Readonly<Record<string, string>>

/**
 * One surface's entry in surfaceOsmTags. The last two fields are optional here, but `ours`
 * requires both, so entries built with it carry them. Neither helper yields 'proposed', which is
 * why fringe is written out as a literal.
 */
export type SurfaceMapping = {
  /**
   * The pairs belong together on one element: clubhouse carries both golf=clubhouse and
   * building=yes. They do not identify a surface, since lake, lake_surface and ocean all have
   * natural=water and nothing else.
   */
  tags: Tags
  /** Established practice, a tag that was only proposed, or a surface that no map knows. */
  fidelity: 'mapped' | 'proposed' | 'ours'
  /** Why no map knows it. */
  reason?: string
  /** What a mapper should map instead. */
  insteadMap?: string
}

/**
 * Leaves reason and insteadMap unset, so code that shows them has to look at fidelity first or
 * allow for undefined.
 */
const mapped = (tags: Tags): SurfaceMapping => ({ tags, fidelity: 'mapped' })
/**
 * The tags are an empty object, not a missing one, so they can be read without a null check.
 * Having an entry therefore does not mean having tags: semi_rough is found with no pairs at all,
 * while a surface without an entry, such as asphalt, gives undefined.
 */
const ours = (reason: string, insteadMap: string): SurfaceMapping => ({
  tags: {},
  fidelity: 'ours',
  reason,
  insteadMap,
})

/** Where two surfaces share a tag, the map's shape is the first one's. */
export const surfaceOsmTags: ReadonlyMap<string, SurfaceMapping> = new Map(
  Object.entries({
    fairway: mapped({ golf: 'fairway' }),
    green: mapped({ golf: 'green' }),
    tee: mapped({ golf: 'tee' }),
    sand: mapped({ golf: 'bunker' }),
    rough: mapped({ golf: 'rough' }),
    out_of_bounds: mapped({ golf: 'out_of_bounds' }),
    course_boundary: mapped({ leisure: 'golf_course' }),
    cart_path: mapped({ golf: 'cartpath' }),
    hazard: mapped({ golf: 'water_hazard' }),
    lateral_hazard: mapped({ golf: 'lateral_water_hazard' }),
    lake: mapped({ natural: 'water' }),
    lake_surface: mapped({ natural: 'water' }),
    river: mapped({ natural: 'water', water: 'river' }),
    ocean: mapped({ natural: 'water' }),
    wetland: mapped({ natural: 'wetland' }),
    watercourse: mapped({ waterway: 'stream' }),
    clubhouse: mapped({ golf: 'clubhouse', building: 'yes' }),
    driving_range: mapped({ golf: 'driving_range' }),
    practice_area: mapped({ golf: 'practice' }),
    toilets: mapped({ amenity: 'toilets' }),
    snack_bar: mapped({ amenity: 'fast_food' }),
    shelter: mapped({ amenity: 'shelter' }),
    tree: mapped({ natural: 'tree' }),
    trees: mapped({ natural: 'wood' }),
    tree_row: mapped({ natural: 'tree_row' }),
    scrub: mapped({ natural: 'scrub' }),
    hedge: mapped({ barrier: 'hedge' }),
    fence: mapped({ barrier: 'fence' }),
    wall: mapped({ barrier: 'wall' }),
    fringe: { tags: { golf: 'fringe' }, fidelity: 'proposed' },
    semi_rough: ours(
      'a band computed outward from the fairway, not a mapped area',
      'move the fairway edge it is measured from',
    ),
    deep_rough: ours(
      'our fill for ground no other surface covers, not a mapped area',
      'natural=scrub, natural=heath, natural=grassland or landuse=meadow, where the ground really is that',
    ),
    course_area: ours(
      'the grass-spawn boundary, which is a build detail',
      "the course's own leisure=golf_course boundary, which is editable as course_boundary",
    ),
    pine_straw: ours(
      'a surface the game plays, with no golf=* value',
      'natural=wood with the trees that drop it',
    ),
    dirt: ours(
      'a bare-ground surface with no golf=* value',
      'surface=dirt or surface=ground on the area it belongs to',
    ),
  }),
)
