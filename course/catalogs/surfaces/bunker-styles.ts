/*
 * Describes six ready-made bunker styles and the limits for the numbers a player may set beside
 * them. A style is not a whole dig profile: `shape` overrides some fields of the plain bunker and
 * `face` gives the three fields that shape it toward the green, so both have to be laid over a
 * complete profile. Lip height and depth stand outside those parts. Code that holds a style id as
 * loose text passes it through `isBunkerStyle` before looking it up.
 */
import type { DigProfile } from './dig-profile'

/**
 * Units are mixed: `lipCm` and the profile fields ending in Cm are centimetres, `depthM` is
 * metres. A field left out of `shape` keeps the plain bunker's value, which is how every style but
 * links stays without a sod wall.
 */
export interface BunkerStyle {
  label: string
  help: string
  /** The style's usual lip heights, and the one used when none is set. */
  lipCm: { min: number; max: number; start: number }
  /** How deep it is dug below the rim. */
  depthM: number
  /** Laid over the plain bunker's profile. */
  shape: Partial<DigProfile>
  /** The shaping toward the green at full strength. */
  face: Pick<DigProfile, 'faceDeepen' | 'entryShallow' | 'entryStretch'>
}

/**
 * `bunkerStyles` is a Record over these ids, so a new id does not compile until it has an entry
 * there.
 */
export type BunkerStyleId = 'links' | 'heathland' | 'parkland' | 'flashed' | 'desert' | 'municipal'

export interface BunkerSettings {
  style: BunkerStyleId
  lipCm: number
  extraDepthM?: number
}

/** In the order of the style choice. */
export const bunkerStyles: Readonly<Record<BunkerStyleId, BunkerStyle>> = {
  links: {
    label: 'Links pot',
    help: 'Small, deep pots behind a near-vertical revetted wall of stacked turf, a flat sand floor.',
    lipCm: { min: 60, max: 150, start: 90 },
    depthM: 1.3,
    shape: {
      lipWidthCm: 45,
      lipRoundness: 0.15,
      bankWidthCm: 120,
      floorBowlCm: 0,
      edgeNoise: 0.1,
      surfaceNoiseCm: 1,
      revetLayerCm: 10,
    },
    face: { faceDeepen: 0.3, entryShallow: 0.8, entryStretch: 0 },
  },
  heathland: {
    label: 'Ragged heathland',
    help: 'Sand flashed up a steep face to a broken turf lip: capes, bays and grass noses.',
    lipCm: { min: 15, max: 30, start: 22 },
    depthM: 0.9,
    shape: {
      lipWidthCm: 8,
      lipRoundness: 0.4,
      bankWidthCm: 140,
      floorBowlCm: 8,
      edgeNoise: 0.6,
      surfaceNoiseCm: 4,
    },
    face: { faceDeepen: 0.25, entryShallow: 0.75, entryStretch: 2 },
  },
  parkland: {
    label: 'Grass-faced parkland',
    help: 'A grass face rolling down to a sand floor under a rounded lip.',
    lipCm: { min: 8, max: 15, start: 12 },
    depthM: 0.2,
    shape: {
      lipWidthCm: 15,
      lipRoundness: 1,
      bankWidthCm: 160,
      floorBowlCm: 5,
      edgeNoise: 0.2,
      surfaceNoiseCm: 2,
    },
    face: { faceDeepen: 0.2, entryShallow: 0.75, entryStretch: 1.5 },
  },
  flashed: {
    label: 'Flashed modern',
    help: 'Sand flashed up the face right to a crisp, low lip.',
    lipCm: { min: 3, max: 8, start: 5 },
    depthM: 0.6,
    shape: {
      lipWidthCm: 5,
      lipRoundness: 0.7,
      bankWidthCm: 220,
      floorBowlCm: 6,
      edgeNoise: 0.1,
      surfaceNoiseCm: 2,
    },
    face: { faceDeepen: 0.25, entryShallow: 0.75, entryStretch: 1 },
  },
  desert: {
    label: 'Desert shallow',
    help: 'Shallow, flashed and clean-edged, barely below the ground round it.',
    lipCm: { min: 2, max: 5, start: 3 },
    depthM: 0.4,
    shape: {
      lipWidthCm: 10,
      lipRoundness: 1,
      bankWidthCm: 260,
      floorBowlCm: 3,
      edgeNoise: 0.05,
      surfaceNoiseCm: 1.5,
    },
    face: { faceDeepen: 0.1, entryShallow: 0.6, entryStretch: 1 },
  },
  municipal: {
    label: 'Clean municipal',
    help: 'Smooth, shallow and round-lipped, with a grass face.',
    lipCm: { min: 5, max: 10, start: 8 },
    depthM: 0.45,
    shape: {
      lipWidthCm: 15,
      lipRoundness: 1,
      bankWidthCm: 140,
      floorBowlCm: 2,
      edgeNoise: 0,
      surfaceNoiseCm: 1,
    },
    face: { faceDeepen: 0.1, entryShallow: 0.6, entryStretch: 1 },
  },
}

export const defaultBunkerStyle: BunkerStyleId = 'parkland'

/**
 * These limits are wider than a style's usual ones: parkland normally has a lip of 8 to 15 cm, yet
 * 0 to 150 is allowed. The extra depth of -1 to 2 m is the same span as the -100 to 200 cm of the
 * profile's `extraDepthCm`.
 */
export const bunkerRanges = {
  lipCm: { min: 0, max: 150, step: 1 },
  depthM: { min: 0, max: 2, step: 0.05 },
  extraDepthM: { min: -1, max: 2, step: 0.05 },
} as const

/**
 * `Object.hasOwn` keeps out inherited names such as "toString", which `in` would accept. The
 * typeof test comes first because an array like ['links'] would otherwise be turned into the key
 * "links" and pass.
 */
export const isBunkerStyle = (text: unknown): text is BunkerStyleId =>
  typeof text === 'string' && Object.hasOwn(bunkerStyles, text)

/** A revetted bunker is as deep as its wall of stacked sods. */
export const isRevetted = (style: BunkerStyle) => (style.shape.revetLayerCm ?? 0) > 0
