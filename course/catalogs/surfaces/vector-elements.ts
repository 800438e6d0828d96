/** How the element types of a course's vector GPS data map onto surfaces. */

export const vectorElementSurfaces: ReadonlyMap<string, string> = new Map(
  Object.entries({
    Fairway: 'fairway',
    Green: 'green',
    Bunker: 'sand',
    Teebox: 'tee',
    Perimeter: 'rough',
    Background: 'deep_rough',
    Water: 'lake',
    Creek: 'river',
    Sand: 'sand',
    Tree: 'trees',
    Vegetation: 'trees',
    Path: 'concrete',
    Bridge: 'concrete',
  }),
)

/** The band made round an element by moving its outline outward by so many metres. */
export const vectorElementBands: ReadonlyMap<string, { surface: string; offsetM: number }> =
  new Map(
    Object.entries({
      Fairway: { surface: 'semi_rough', offsetM: 1 },
      Green: { surface: 'fringe', offsetM: 0.66 },
    }),
  )

/** Types in none of these lists are read as polygons. */
export const vectorElementKinds = {
  withoutSurface: [
    'Centralpath',
    'Greencenter',
    'Teeboxcenter',
    'HoleNumber',
    'HoleCount',
    'ShapeCount',
    'Shapes',
    'Clubhouse',
  ],
  lines: ['Path', 'Creek'],
  points: ['Tree'],
} as const satisfies Record<string, readonly string[]>
