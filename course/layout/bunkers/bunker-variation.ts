/** Makes every bunker of a course a little different, and always the same way. */

import { openRing, ringCentroid } from '../../geometry/canvas-geometry'
import type { Point } from '../../geometry/point'
import { textHash } from '../../geometry/text-hash'

const bunkerVariation = { lip: 0.25, depth: 0.15, face: 0.4 } as const

export interface BunkerVariation {
  lipScale: number
  depthScale: number
  faceScale: number
  /** Added to a found face bearing. */
  bearingOffsetDeg: number
  /** The face bearing where none is found. */
  ownBearingDeg: number
}

/** The mean of the ring's corners; a closing point does not count twice. */
export const openRingCentroid = (ring: readonly Point[]) => ringCentroid(openRing(ring))

/** The bunker's stable key, else its place, which changes only when the bunker moves. */
export function bunkerKeyOf(key: string | null | undefined, ring: readonly Point[]): string {
  if (key) return key
  const [x, y] = openRingCentroid(ring)
  return `${x.toFixed(1)},${y.toFixed(1)}`
}

/** A number from 0 to below 1; stored courses rely on its exact value. */
function fractionOf(key: string, salt: number): number {
  let hash = textHash(key, 2166136261 ^ salt)
  hash = Math.imul(hash ^ (hash >>> 15), 2246822519)
  hash = Math.imul(hash ^ (hash >>> 13), 3266489917)
  return ((hash ^ (hash >>> 16)) >>> 0) / 4294967296
}

export function bunkerVariationOf(key: string): BunkerVariation {
  const scale = (spread: number, salt: number) => 1 - spread + 2 * spread * fractionOf(key, salt)
  return {
    lipScale: scale(bunkerVariation.lip, 1),
    depthScale: scale(bunkerVariation.depth, 2),
    faceScale: scale(bunkerVariation.face, 3),
    bearingOffsetDeg: (2 * fractionOf(key, 4) - 1) * 30,
    ownBearingDeg: fractionOf(key, 5) * 360 - 180,
  }
}
