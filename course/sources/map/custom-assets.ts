/** What players' own models and pictures may be, and what the parts of a model play as. */
import { pinLogoLimits } from '../../catalogs/look/pin-flag-look'

/**
 * Bytes in a mebibyte; the byte limits below are multiples of it.
 */
const MiB = 1024 * 1024

/**
 * Names ending in `Bytes` or `BytesPerPlayer` are in bytes: `maxBytes` is 24 × 1,048,576 =
 * 25,165,824. `nameMaxLength` is what `assetNameFromFile` cuts to.
 */
export const customAssetLimits = {
  maxBytes: 24 * MiB,
  maxLod0Triangles: 200_000,
  /** Triangles of a level of detail against the one before. */
  lodRatio: 0.6,
  lodsRequiredOverTriangles: 2000,
  minLodsOverThreshold: 2,
  maxLods: 5,
  maxTextureBytes: 16 * MiB,
  maxTextures: 16,
  maxTextureSize: 2048,
  maxSizeM: 200,
  maxHulls: 32,
  maxHullPoints: 64,
  maxAssetsPerPlayer: 200,
  maxBytesPerPlayer: 1024 * MiB,
  thumbnailSize: 512,
  thumbnailMaxBytes: 512 * 1024,
  nameMaxLength: 80,
} as const

/**
 * Starts from the limits for pin logos; the keys written after the spread would replace any of the
 * same name.
 */
export const pictureAssetLimits = {
  ...pinLogoLimits,
  maxImagesPerPlayer: 200,
  maxBytesPerPlayer: 200 * MiB,
} as const

type Choice = { label: string; hint: string }

/**
 * The keys are the values that `collisionMaterialOf` accepts, and both types below are derived
 * from them. After renaming a key, the old word is still read only if it is added to `olderNames`.
 */
export const collisionMaterials = {
  wood: { label: 'Wood', hint: 'A lively bounce: benches, decks, posts' },
  metal: { label: 'Metal', hint: 'A hard bounce that keeps its speed: signs, carts, rails' },
  rock: { label: 'Rock', hint: 'A hard, fast bounce: boulders, stone walls' },
  concrete: { label: 'Concrete', hint: 'Hard and flat: paths, steps, kerbs' },
  plastic: { label: 'Plastic', hint: 'A dull bounce: vinyl fences, bins, furniture' },
  dirt: { label: 'Dirt', hint: 'Bare earth: soft, little roll' },
  sand: { label: 'Sand', hint: 'Plays as a bunker' },
  pineStraw: { label: 'Pine Straw', hint: 'Needles under trees: soft, the ball sits down' },
  desert: { label: 'Desert', hint: 'Desert ground, played as sand' },
  tee: { label: 'Tee', hint: 'Plays as a tee box' },
  fairway: { label: 'Fairway', hint: 'Plays as fairway' },
  fringe: { label: 'Fringe', hint: 'Plays as the fringe round a green' },
  green: { label: 'Green', hint: 'Plays as a putting green' },
  semiRough: { label: 'Semi-rough', hint: 'Plays as the first cut of rough' },
  rough: { label: 'Rough', hint: 'Plays as rough: mounds, planted features' },
  deepRough: { label: 'Deep rough', hint: 'Plays as deep rough' },
  none: {
    label: 'No collision',
    hint: "The ball passes through it: leaves, thin decoration, anything it shouldn't hit",
  },
} as const satisfies Record<string, Choice>

export type CollisionMaterial = keyof typeof collisionMaterials
/**
 * "none" is a choice a person can make but no surface to play from, so it is left out here and in
 * `collisionGroups`.
 */
export type CollisionSurface = Exclude<CollisionMaterial, 'none'>

/**
 * The compiler checks that every name listed is a surface, but not that every surface is listed: a
 * new material has to be added to a group by hand.
 */
export const collisionGroups = [
  { label: 'Hard', surfaces: ['wood', 'metal', 'rock', 'concrete', 'plastic'] },
  { label: 'Ground', surfaces: ['dirt', 'sand', 'pineStraw', 'desert'] },
  {
    label: 'Grass',
    surfaces: ['tee', 'fairway', 'fringe', 'green', 'semiRough', 'rough', 'deepRough'],
  },
] as const satisfies { label: string; surfaces: CollisionSurface[] }[]

/**
 * Keyed by `unknown` so that a value of any type can be looked up without a check first; one that
 * is not listed gives undefined.
 */
const olderNames = new Map<unknown, CollisionSurface>([
  ['stone', 'rock'],
  ['turf', 'rough'],
  ['hazard', 'rough'],
])

/**
 * Gives undefined both for "none" and for a value that is not known; callers who must tell these
 * apart need `collisionMaterialOf`.
 */
export function collisionSurfaceOf(value: unknown): CollisionSurface | undefined {
  const material = collisionMaterialOf(value)
  return material === 'none' ? undefined : material
}

export function collisionMaterialOf(value: unknown): CollisionMaterial | undefined {
  // Only own keys count. With `in`, a word such as "constructor" would pass as a material.
  if (typeof value === 'string' && Object.hasOwn(collisionMaterials, value)) {
    return value as CollisionMaterial
  }
  // Current names were tried first, so an entry in the older names cannot override one of them.
  return olderNames.get(value)
}

export const blendModes = {
  opaque: {
    label: 'Opaque',
    hint: "Solid: you can't see through it. Wood, stone, metal, paint.",
  },
  masked: {
    label: 'Masked',
    hint: "Solid with holes cut where the colour's alpha is under the alpha clip: fences, grilles, leaves.",
  },
  translucent: {
    label: 'Translucent',
    hint: "See-through, like glass: the colour's alpha sets how clear it is.",
  },
} as const satisfies Record<string, Choice>

/**
 * Derived from the table, so a new entry there widens the type by itself; `ShadingModel` works the
 * same way.
 */
export type BlendMode = keyof typeof blendModes

export const shadingModels = {
  defaultLit: { label: 'Default Lit', hint: 'Lit like any solid surface.' },
  twoSidedFoliage: {
    label: 'Two Sided Foliage',
    hint: 'Leaves and grass: sunlight shines through them from behind, and they move in the wind.',
  },
} as const satisfies Record<string, Choice>

export type ShadingModel = keyof typeof shadingModels

/** Where a converted model keeps its own data among its glTF `extras`. */
export const assetExtrasKey = 'teskgolf'

/**
 * Control characters go first, then runs of white space shrink to one space, and only then is the
 * last extension cut. The second trim removes a space that stood before the dot: "two words .gltf"
 * becomes "two words". Only one extension of two to four letters or digits is removed, so
 * "oak.tar.gz" gives "oak.tar". Tabs and line breaks are control characters too, so they vanish
 * instead of becoming spaces.
 */
export function assetNameFromFile(fileName: string, fallback = 'Asset'): string {
  const name = fileName
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\.[a-z\d]{2,4}$/i, '')
    .trim()
  // A name with nothing left, as from ".glb", takes the fallback, which is cut to the same length.
  // Cutting comes last, so the extension doesn't use up any of the 80 characters.
  return (name || fallback).slice(0, customAssetLimits.nameMaxLength)
}
