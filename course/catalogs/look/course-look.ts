/**
 * A course's look: texts by key, stored with its draft, written to the game and
 * changed by it. Every writer of a value asks `isValidLookValue` first.
 */
import { housePresets } from '../buildings/house-preset'
import { regionalPlantingMixes } from '../trees/regional-planting-mixes'
import { formatTreeMix, parseTreeMix, type TreeMixEntry } from '../trees/tree-mix'
import {
  bunkerSands,
  desertSoils,
  lookSurfaceChoices,
  lookSurfaces,
  rockStyles,
  teeMarkers,
  turfSurfaces,
} from './look-choices'
import {
  isPinLogoValue,
  isValidPinFlagValue,
  pinFlagChoices,
  pinFlagKeyField,
} from './pin-flag-look'

export type CourseStyle = Record<string, string>

type LookSurface = (typeof lookSurfaces)[number]
type TurfSurface = (typeof turfSurfaces)[number]['id']

/** Texts of `first / 20` to `last / 20`; sums of 0.05 would not come out as short. */
const twentieths = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => String((first + index) / 20))

const drynessValues = twentieths(0, 20)
const warmthValues = twentieths(-20, 20)
const teeMarkerIds = teeMarkers.map(marker => marker.id)
const ownTeeMarkerValues = ['', ...teeMarkerIds]

const choicesByKey: ReadonlyMap<string, readonly string[]> = new Map<string, readonly string[]>([
  ['ground', ['parkland', 'desert']],
  ['treePreset', regionalPlantingMixes.map(mix => mix.id)],
  ['housePreset', housePresets],
  ['teeMarker', teeMarkerIds],
  ...[bunkerSands, desertSoils, rockStyles].map(
    ({ key, choices }) => [key, choices.map(choice => choice.id)] as const,
  ),
])

/** The part of the key after the prefix, when it is one of the names. */
function keyEnd<Name extends string>(key: string, prefix: string, names: readonly Name[]) {
  if (!key.startsWith(prefix)) return null
  return names.find(name => name === key.slice(prefix.length)) ?? null
}

const turfIds = turfSurfaces.map(surface => surface.id)

function drynessKeyTurf(key: string): TurfSurface | null {
  return keyEnd(key, 'surfaceDryness:', turfIds)
}

function warmthKeyTurf(key: string): TurfSurface | null {
  return keyEnd(key, 'surfaceWarmth:', turfIds)
}

function lookKeySurface(key: string): LookSurface | null {
  return keyEnd(key, 'surfaceLook:', lookSurfaces)
}

/** The tee, in lower case, whose own marker the key sets. */
function teeMarkerKeyTee(key: string): string | null {
  const id = /^teeMarker:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$/i.exec(key)?.[1]
  return id?.toLowerCase() ?? null
}

export function isLookField(key: unknown): key is string {
  if (typeof key !== 'string') return false
  return key === 'treeMix' || key === 'pinFlag:logo' || keyChoices(key) !== undefined
}

/** The texts that a key takes; empty when it takes free values, or is no look key. */
export function lookChoicesFor(key: string): readonly string[] {
  return keyChoices(key) ?? []
}

function keyChoices(key: string): readonly string[] | undefined {
  const field = pinFlagKeyField(key)
  if (field) return pinFlagChoices(field)
  if (drynessKeyTurf(key)) return drynessValues
  if (warmthKeyTurf(key)) return warmthValues
  if (lookKeySurface(key)) return lookSurfaceChoices
  if (teeMarkerKeyTee(key)) return ownTeeMarkerValues
  return choicesByKey.get(key)
}

export function isValidLookValue(key: unknown, value: unknown): value is string {
  if (!isLookField(key) || typeof value !== 'string') return false
  if (key === 'treeMix') return isTreeMixValue(value)
  if (key === 'pinFlag:logo') return isPinLogoValue(value)
  const field = pinFlagKeyField(key)
  return field ? isValidPinFlagValue(field, value) : lookChoicesFor(key).includes(value)
}

/** Only the form that the writer gives is accepted, so equal mixes are equal texts. */
function isTreeMixValue(value: string): boolean {
  return value === '' || formatTreeMix(parseTreeMix(value)) === value
}

/** The course's own mix; without one its preset's mix applies. */
export function lookTreeMix(look: Readonly<CourseStyle>): TreeMixEntry[] | undefined {
  const text = look.treeMix
  return text && isTreeMixValue(text) ? parseTreeMix(text) : undefined
}
