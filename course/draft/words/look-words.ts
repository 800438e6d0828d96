/** The words for a course's look. */
import { bunkerSands, desertSoils, turfSurfaces } from '../../catalogs/look/look-choices'
import { assetIdOf } from '../../catalogs/look/pin-flag-look'
import type { DraftRowLabels } from '../card/card-rows'
import type { ChangeWords, LookChange } from '../changes/draft-change'

const lookFieldNouns: ReadonlyMap<string, string> = new Map([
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
  { lookShown, assetNames }: DraftRowLabels,
): ChangeWords {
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
  return { what: `The course's ${lookFieldNoun(field)}`, ...(old && { from: old }), to: value }
}
