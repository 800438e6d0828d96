import { housePresetLabels } from '../../catalogs/buildings/house-preset'
import {
  bunkerSands,
  desertSoils,
  rockStyles,
  teeMarkers,
  turfSurfaces,
} from '../../catalogs/look/look-choices'
import { assetIdOf, type PinFlagField, pinFlagLabels } from '../../catalogs/look/pin-flag-look'
import { regionalPlantingMixes } from '../../catalogs/trees/regional-planting-mixes'
import type { DraftRowLabels } from '../card/card-rows'
import type { ChangeWords, LookChange } from '../changes/draft-change'
import { treeTypeText } from './field-words'

const pinFlagNouns: Record<PinFlagField, string> = {
  colorMode: 'flag colours',
  frontColor: 'front pin flag',
  middleColor: 'middle pin flag',
  backColor: 'back pin flag',
  flagColor: 'flag colour',
  pattern: 'flag pattern',
  patternColor: 'flag pattern colour',
  patternScale: 'flag pattern size',
  logoSize: 'flag logo size',
  stickPattern: 'flagstick pattern',
  stickColor: 'flagstick colour',
  stickColor2: 'second flagstick colour',
  stickStripes: 'flagstick bands',
  paintedCupRim: 'painted cup',
}

const lookFieldNouns: ReadonlyMap<string, string> = new Map([
  ...Object.entries(pinFlagNouns).map(([field, noun]) => [`pinFlag:${field}`, noun] as const),
  ...[bunkerSands, desertSoils].map(({ key, label }) => [key, label.toLowerCase()] as const),
  ...turfSurfaces.flatMap(({ id, label }) => [
    [`surfaceDryness:${id}`, `${label.toLowerCase()} dryness`] as const,
    [`surfaceWarmth:${id}`, `${label.toLowerCase()} warmth`] as const,
  ]),
  ['grass', 'grass'],
  ['ground', 'ground'],
  ['treePreset', 'trees'],
  ['treeMix', 'tree mix'],
  ['housePreset', 'houses'],
  ['desertRegion', 'desert'],
])

/** Other fields are named as they are spelt; the id of a tee or a shape says nothing to a player. */
export const lookFieldNoun = (field: string): string =>
  lookFieldNouns.get(field) ??
  field
    .replace(/:[0-9a-f]{8}-[0-9a-f-]{27}$/i, '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replaceAll(':', ' ')
    .toLowerCase()

const namesOf = (choices: readonly { id: string; label: string }[]) =>
  new Map(choices.map(({ id, label }) => [id, label]))

const valueNames: ReadonlyMap<string, ReadonlyMap<string, string>> = new Map([
  ...[bunkerSands, desertSoils, rockStyles].map(
    ({ key, choices }) => [key, namesOf(choices)] as const,
  ),
  ...Object.entries(pinFlagLabels).map(
    ([field, labels]) => [`pinFlag:${field}`, new Map(Object.entries(labels))] as const,
  ),
  ['pinFlag:paintedCupRim', new Map(Object.entries({ true: 'yes', false: 'no' }))],
  ['teeMarker', namesOf(teeMarkers)],
  ['treePreset', namesOf(regionalPlantingMixes)],
  ['housePreset', new Map(Object.entries(housePresetLabels))],
])

/** As the panel shows it where it is set. */
function valueText(field: string, value: string): string {
  if (!value) return field.startsWith('teeMarker:') ? "the course's" : 'none'
  if (/^surface(Dryness|Warmth):|^pinFlag:logoSize$/.test(field)) {
    return `${Math.round(Number(value) * 100)} %`
  }
  if (field === 'treeMix') return treeTypeText(value)
  // A tee can have markers of its own.
  return valueNames.get(field.replace(/^teeMarker:.*/, 'teeMarker'))?.get(value) ?? value
}

const courseGroundNames: ReadonlyMap<string, string> = new Map([
  ['parkland', 'Deep rough'],
  ['desert', 'Desert'],
])
const groundName = (value: string) => courseGroundNames.get(value) ?? value

function logoWords(value: string, assetNames: DraftRowLabels['assetNames']): string {
  if (!value) return 'none'
  const asset = assetIdOf(value)
  return asset ? (assetNames?.get(asset) ?? 'a picture') : "the course's own logo"
}

export function lookChangeWords(
  { field, value, from }: LookChange,
  { lookShown, assetNames, teeNames }: DraftRowLabels,
): ChangeWords & { to: string } {
  // Once a change is published, the course shows what came of it.
  const shown = lookShown?.[field]
  const old = from ?? (shown === value ? null : shown) ?? null
  if (field === 'ground') {
    return { what: 'Course ground', ...(old && { from: groundName(old) }), to: groundName(value) }
  }
  if (field === 'pinFlag:logo') {
    return {
      what: 'Flag logo',
      ...(old !== null && { from: logoWords(old, assetNames) }),
      to: logoWords(value, assetNames),
    }
  }
  const tee = teeNames.get(field.replace(/^teeMarker:/, ''))
  return {
    what: `The course's ${tee ? `${tee} tee marker` : lookFieldNoun(field)}`,
    ...(old && { from: valueText(field, old) }),
    to: valueText(field, value),
  }
}
