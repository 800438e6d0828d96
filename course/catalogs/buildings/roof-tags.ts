/*
 * Turns a building's free-form map tags into roof facts with usable numbers, and turns edits back
 * into tags. Reading is lenient: text that can't be used becomes null, or a flat shape, and
 * nothing throws for it here. Edits work on a copy and then remove tags that would contradict the
 * result. turnRoof joins both halves, reading the direction first and writing the turned one as an
 * edit.
 */
import { parseLocaleNumber } from '../../locale-number'
import type { OsmTags } from '../osm-element'
import { parseOsmHeight } from './osm-height'

/**
 * The shapes that other shape names are reduced to; RoofShape and the first entries of builtShapes
 * are derived from this list.
 */
export const roofShapes = ['flat', 'gabled', 'hipped', 'skillion', 'pyramidal'] as const

export type RoofShape = (typeof roofShapes)[number]

/** The building tags a player may edit. */
export const roofTagKeys = [
  'height',
  'roof:shape',
  'roof:angle',
  'roof:direction',
  'roof:height',
] as const

export type RoofTagKey = (typeof roofTagKeys)[number]

/**
 * Metres and degrees. applyRoofEdit doesn't consult these limits, so its caller has to keep to
 * them.
 */
export const roofEditRanges = {
  heightM: { min: 2, max: 300 },
  pitchDeg: { min: 0, max: 75 },
  directionDeg: { min: 0, max: 360 },
} as const

/** What a building's tags say about its roof; null where they say nothing usable. */
export interface RoofFacts {
  shape: RoofShape
  heightM: number | null
  levels: number | null
  /**
   * Degrees, at least 0 and below 85.
   */
  pitchDeg: number | null
  /** Degrees clockwise from north, from 0 to below 360. */
  directionDeg: number | null
  /**
   * Unlike heightM, this may be 0.
   */
  roofHeightM: number | null
  /** The ridge runs across the building's long side. */
  across: boolean
}

/**
 * An absent field leaves its tag as it was.
 */
export interface RoofEdit {
  heightM?: number
  shape?: RoofShape
  /** Null removes the tag. */
  pitchDeg?: number | null
  directionDeg?: number | null
}

/**
 * A Map rather than an object, so that a tag value such as 'constructor' finds nothing.
 */
const builtShapes: ReadonlyMap<string, RoofShape> = new Map<string, RoofShape>([
  ...roofShapes.map((shape): [string, RoofShape] => [shape, shape]),
  ['half-hipped', 'hipped'],
  ['mansard', 'hipped'],
  ['gambrel', 'gabled'],
  ['saltbox', 'gabled'],
  ['round', 'gabled'],
  ['dome', 'pyramidal'],
  ['onion', 'pyramidal'],
  ['cone', 'pyramidal'],
  ['pyramid', 'pyramidal'],
])

/**
 * The position gives the bearing: 'e' is at index 4, and 4 * 22.5 = 90.
 */
const compassPoints = 'n nne ne ene e ese se sse s ssw sw wsw w wnw nw nnw'.split(' ')

/** Brings degrees into [0, 360). */
export const fullCircle = (degrees: number) => ((degrees % 360) + 360) % 360

/**
 * Flat stands for a missing or unknown shape too; a caller that must tell them apart has to look
 * at the tag itself.
 */
export const roofShapeOf = (value: string | null | undefined): RoofShape =>
  builtShapes.get(value?.trim().toLowerCase() ?? '') ?? 'flat'

/**
 * Takes the number at the start and ignores the rest, so '3;4' gives 3 and '12,5 deg' gives 12.5.
 * NaN marks text that starts with no number.
 */
function leadingNumber(text: string | undefined): number {
  const match = /^\s*(-?\d+(?:[.,]\d+)?)/.exec(text ?? '')
  return match ? parseLocaleNumber(match[1]!) : Number.NaN
}

/**
 * Here the whole text must be a number or a compass point: '90 deg' gives null, where
 * leadingNumber would take the 90.
 */
function readDirection(text: string | undefined): number | null {
  const value = text?.trim().toLowerCase() ?? ''
  if (/^-?\d+(?:[.,]\d+)?$/.test(value)) return keep(fullCircle(parseLocaleNumber(value)), 0)
  const index = compassPoints.indexOf(value)
  return index < 0 ? null : index * 22.5
}

const keep = (value: number | undefined, min: number) =>
  value !== undefined && Number.isFinite(value) && value >= min ? value : null

/**
 * The smallest positive double as the minimum makes "at least" mean "above zero".
 */
const keepPositive = (value: number | undefined) => keep(value, Number.MIN_VALUE)

export function readRoofTags(tags: OsmTags | null | undefined): RoofFacts {
  // Kept in a variable because the upper limit is tested separately: 84.9 stays, 85 becomes null.
  const pitch = keep(leadingNumber(tags?.['roof:angle']), 0)
  return {
    shape: roofShapeOf(tags?.['roof:shape']),
    heightM: keepPositive(parseOsmHeight(tags?.height ?? '')),
    levels: keepPositive(leadingNumber(tags?.['building:levels'])),
    pitchDeg: pitch !== null && pitch < 85 ? pitch : null,
    directionDeg: readDirection(tags?.['roof:direction']),
    roofHeightM: keep(parseOsmHeight(tags?.['roof:height'] ?? ''), 0),
    across: tags?.['roof:orientation']?.trim().toLowerCase() === 'across',
  }
}

const toTenth = (value: number) => String(Math.round(value * 10) / 10)

export function applyRoofEdit(
  tags: OsmTags | null | undefined,
  edit: RoofEdit,
): Record<string, string> {
  // The caller's record stays unchanged, and null tags give an empty record to start from.
  const edited: Record<string, string> = { ...tags }
  const set = (key: RoofTagKey, value: string | null) => {
    if (value === null) delete edited[key]
    else edited[key] = value
  }
  const { heightM, shape, pitchDeg, directionDeg } = edit
  if (heightM !== undefined) set('height', toTenth(heightM))
  if (shape !== undefined) set('roof:shape', shape)
  if (pitchDeg !== undefined) set('roof:angle', pitchDeg === null ? null : toTenth(pitchDeg))
  if (directionDeg !== undefined) {
    set(
      'roof:direction',
      directionDeg === null ? null : String(Math.round(fullCircle(directionDeg))),
    )
  }
  // A measured roof height would overrule the new shape or pitch.
  if (shape !== undefined || pitchDeg !== undefined) set('roof:height', null)
  // The own-key test matters because a missing shape also reads as flat. Without it, changing the
  // height of a building that has just a roof:angle would delete that angle.
  if (Object.hasOwn(edited, 'roof:shape') && roofShapeOf(edited['roof:shape']) === 'flat') {
    set('roof:angle', null)
    set('roof:direction', null)
    set('roof:height', null)
  }
  return edited
}

/** The tags of a building that is turned clockwise: its roof faces the wall that it did. */
export function turnRoof<Tags extends OsmTags | null | undefined>(tags: Tags, degrees: number) {
  const { shape, directionDeg } = readRoofTags(tags)
  // Returns the same object when there is nothing to turn. Otherwise the sum may pass 360, as
  // applyRoofEdit wraps it: 300 + 90 becomes 30.
  if (!degrees || shape === 'flat' || directionDeg === null) return tags
  return applyRoofEdit(tags, { directionDeg: directionDeg + degrees })
}

/**
 * Missing and null count as equal, but values are compared as text, so '7' and '7.0' differ.
 */
export const roofTagsDiffer = (a: OsmTags | null | undefined, b: OsmTags | null | undefined) =>
  roofTagKeys.some(key => (a?.[key] ?? null) !== (b?.[key] ?? null))

/** Who gave a roof tag its value. */
export function roofValueOrigin(
  key: RoofTagKey,
  tags: OsmTags | null | undefined,
  building:
    | { readonly edited?: readonly string[]; readonly measured?: readonly string[] }
    | null
    | undefined,
): 'default' | 'player' | 'measured' | 'mapped' {
  if (tags?.[key] === undefined) return 'default'
  // Asked before the measured list, since a key can be in both.
  if (building?.edited?.includes(key)) return 'player'
  if (building?.measured?.includes(key)) return 'measured'
  return 'mapped'
}
