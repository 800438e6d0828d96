/*
 * Turns a bunker's settings into the cross-section that is dug for it. The resolver derives a
 * variation from the bunker's key and a bearing from its surroundings, and hands both to the
 * profile builder, which scales, clamps and merges them with the style. Depth settings take a
 * separate path, which yields an extra depth in metres within the same range that the builder
 * clamps to.
 */
import {
  type BunkerSettings,
  type BunkerStyleId,
  bunkerRanges,
  bunkerStyles,
  defaultBunkerStyle,
  isBunkerStyle,
  isRevetted,
} from '../../catalogs/surfaces/bunker-styles'
import { type DigProfile, digProfileDefaults } from '../../catalogs/surfaces/dig-profile'
import type { Point } from '../../geometry/point'
import { bunkerFaceBearing } from './bunker-face-bearing'
import { type BunkerVariation, bunkerKeyOf, bunkerVariationOf } from './bunker-variation'

export interface BunkerSurroundings {
  greens: readonly (readonly Point[])[]
  holeLines: readonly (readonly Point[])[]
}

/**
 * NaN passes straight through, so open input needs a finite check first.
 */
const clamp = (value: number, { min, max }: { min: number; max: number }) =>
  Math.min(Math.max(value, min), max)

const toTenth = (value: number) => Math.round(value * 10) / 10

export function bunkerDigProfile(
  styleId: BunkerStyleId,
  lipCm: number,
  faceBearingDeg?: number,
  variation?: BunkerVariation,
  extraDepthM = 0,
): DigProfile {
  const style = bunkerStyles[styleId]
  const lipDropCm = clamp(lipCm * (variation?.lipScale ?? 1), bunkerRanges.lipCm)
  const styleDepthM = clamp(style.depthM * (variation?.depthScale ?? 1), bunkerRanges.depthM)
  // A revetted face is as deep as its lip. Other floors lie at least 5 cm below the lip: a 30 cm
  // lip over a 20 cm style depth gives 35.
  const depthCm = isRevetted(style) ? lipDropCm : Math.max(styleDepthM * 100, lipDropCm + 5)
  const extraM = Number.isFinite(extraDepthM) ? clamp(extraDepthM, bunkerRanges.extraDepthM) : 0
  // Later entries win: the style's shape overrides the defaults, and the computed depths override
  // both.
  const profile: DigProfile = {
    ...digProfileDefaults.bunker,
    ...style.shape,
    lipDropCm,
    bankDepthCm: depthCm,
    floorRunCm: 0,
    floorDepthCm: depthCm,
    belowRim: 1,
    extraDepthCm: toTenth(extraM * 100),
  }

  // The offset turns a found bearing only; without one the variation's own bearing stands in.
  const bearing =
    variation && faceBearingDeg !== undefined
      ? faceBearingDeg + variation.bearingOffsetDeg
      : (faceBearingDeg ?? variation?.ownBearingDeg)
  if (bearing === undefined) return profile
  // From 0.6 to 1.4 for a varied bunker, hence the cap on entryShallow. The bearing below wraps
  // before it is rounded, so 180 becomes -180.
  const strength = variation?.faceScale ?? 1
  return {
    ...profile,
    faceDeepen: style.face.faceDeepen * strength,
    entryShallow: Math.min(0.9, style.face.entryShallow * strength),
    entryStretch: style.face.entryStretch * strength,
    faceBearingDeg: toTenth(((bearing + 540) % 360) - 180),
  }
}

/** `key` is the bunker's stable key, such as the map element of its ring. */
export function resolveBunkerProfile(
  settings: BunkerSettings,
  hasOwnLip: boolean,
  ring: readonly Point[],
  key: string | null | undefined,
  { greens, holeLines }: BunkerSurroundings,
): DigProfile {
  const variation = bunkerVariationOf(bunkerKeyOf(key, ring))
  return bunkerDigProfile(
    settings.style,
    settings.lipCm,
    bunkerFaceBearing(ring, greens, holeLines),
    // A lip height set for this very bunker is meant exactly.
    hasOwnLip ? { ...variation, lipScale: 1 } : variation,
    settings.extraDepthM,
  )
}

/**
 * Steps of 5 cm: 0.33 m is 6.6 steps, rounded to 7, so 0.35.
 */
function toDepthStep(metres: number): number {
  return clamp(Math.round(metres * 20) / 20, bunkerRanges.extraDepthM)
}

const finite = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** The extra depth in metres that a bunker's depth settings ask for. */
export function bunkerExtraDepthFromDepth(
  look: Readonly<Record<string, unknown>>,
): number | undefined {
  // In this mode a missing shift gives undefined, even if a depth is set.
  if (look.bunkerDepthMode === 'shift') {
    const shiftM = finite(look.bunkerFloorShiftM)
    return shiftM === undefined ? undefined : toDepthStep(shiftM)
  }
  const depthM = finite(look.bunkerDepthM)
  if (depthM === undefined) return undefined
  const style =
    bunkerStyles[isBunkerStyle(look.bunkerStyle) ? look.bunkerStyle : defaultBunkerStyle]
  if (isRevetted(style)) return undefined
  const lipM = (finite(look.bunkerLipCm) ?? style.lipCm.start) / 100 + 0.05
  const wantedM = clamp(depthM, bunkerRanges.depthM)
  // Both depths are first raised to 5 cm below the lip, as in the profile. With a 30 cm lip, a
  // wanted 0.6 over a style's 0.2 gives 0.6 - 0.35 = 0.25.
  return toDepthStep(Math.max(wantedM, lipM) - Math.max(style.depthM, lipM))
}
