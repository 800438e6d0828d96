/** What joining a design with the real course does to its shapes, in words and colours. */
import type { JoinMap } from '../../../server/types/directory-ue5'

export type JoinChange = JoinMap['shapes'][number]['change']

/** In the order in which they are shown. */
export const joinChanges: Record<JoinChange, { label: string; help: string; colour: string }> = {
  added: {
    label: 'Added',
    help: 'Your shapes, put on the real course',
    colour: '#f472b6',
  },
  replaced: {
    label: 'Replaced',
    help: "The real course's shapes yours take the place of",
    colour: '#f87171',
  },
  cut: {
    label: 'Cut back',
    help: "The real course's shapes yours cut back where they overlap",
    colour: '#fbbf24',
  },
  merged: {
    label: 'Merged',
    help: "The real world's lakes yours overlap, joined with yours into one body of water",
    colour: '#38bdf8',
  },
  removed: {
    label: 'Taken off',
    help: "The real course's shapes yours cover completely",
    colour: '#f87171',
  },
  kept: {
    label: 'Kept',
    help: "The real course's shapes joining leaves as they are",
    colour: '#94a3b8',
  },
}

const shapeKindNouns = new Map([
  ['rough', ['rough', 'roughs']],
  ['semiRough', ['semi-rough', 'semi-roughs']],
  ['fairway', ['fairway', 'fairways']],
  ['fringe', ['fringe', 'fringes']],
  ['green', ['green', 'greens']],
  ['tee', ['tee', 'tees']],
  ['bunker', ['bunker', 'bunkers']],
  ['waterHazard', ['water hazard', 'water hazards']],
  ['deepRough', ['deep rough', 'deep roughs']],
  ['desert', ['desert', 'deserts']],
  ['pineStraw', ['pine straw', 'pine straws']],
  ['path', ['path', 'paths']],
  ['outOfBounds', ['out-of-bounds line', 'out-of-bounds lines']],
  ['water', ['lake or river', 'lakes and rivers']],
  ['building', ['building', 'buildings']],
])

export function countShapes(kind: string, count: number): string {
  const [one, many] = shapeKindNouns.get(kind) ?? [kind, `${kind}s`]
  return `${count} ${count === 1 ? one : many}`
}

/** From the bottom of the map to its top. */
const shapeKindOrder = [
  'trees',
  'desert',
  'deepRough',
  'pineStraw',
  'rough',
  'semiRough',
  'fairway',
  'fringe',
  'water',
  'waterHazard',
  'bunker',
  'tee',
  'green',
  'building',
]

/** -1 for a kind without a place, which comes first. */
export const shapeKindRank = (kind: string) => shapeKindOrder.indexOf(kind)

const shapeKindSurfaces = new Map([
  ['bunker', 'sand'],
  ['waterHazard', 'hazard'],
  ['path', 'cart_path'],
  ['outOfBounds', 'out_of_bounds'],
  ['water', 'osm:water'],
])

/** The surface in whose colour a shape is drawn. */
export const shapeKindSurface = (kind: string) => shapeKindSurfaces.get(kind) ?? kind

/** Drawn as outlines, since they stand on what is below them. */
export const outlineKinds: ReadonlySet<string> = new Set(['building', 'trees'])

export const treeAreaColour = '#2f7d32'

/** The longest side in pixels of the picture that holds a course's trees. */
export const treeDotsMaxSide = 4096

/** Drawn over the course, after everything else. */
export const offCourseSurfaces: ReadonlySet<string> = new Set([
  'houses',
  'street',
  'service_road',
  'track',
  'motorway',
  'boulevard',
  'sidewalk',
  'road',
  'railway',
  'power_line',
  'fence',
  'wall',
  'hedge',
])

/** Left out of the real world where the player's own course is drawn. */
export const courseSurfaces: ReadonlySet<string> = new Set([
  'tee',
  'green',
  'fairway',
  'fringe',
  'rough',
  'semi_rough',
  'deep_rough',
  'pine_straw',
  'desert',
  'sand',
  'hazard',
  'out_of_bounds',
])

const versionSurfaceNames = new Map([
  ['bunker', 'sand'],
  ['water_hazard', 'hazard'],
  ['lateral_water_hazard', 'hazard'],
  ['cartpath', 'concrete'],
  ['semiRough', 'semi_rough'],
  ['deepRough', 'deep_rough'],
  ['pineStraw', 'pine_straw'],
])

/** Saved versions of a design have names of their own for some surfaces. */
export const versionSurface = (golf: string) => versionSurfaceNames.get(golf) ?? golf
