/** The words for the fields of a shape's value, and for how two values differ. */

import { capitalise } from '../../basics/word-forms'
import { meshNameText } from '../../catalogs/buildings/building-models'
import { schemeLabel } from '../../catalogs/buildings/colour-schemes'
import { roofTagLabels } from '../../catalogs/buildings/roof-words'
import { isPair, isPlainObject } from '../../catalogs/json-value'
import { isStepsSurface, pathSurfaces, stepsLabels } from '../../catalogs/surfaces/surface-classes'
import { familyWords, parseTreeMix } from '../../catalogs/trees/tree-mix'
import { singleSpeciesOf } from '../../catalogs/trees/tree-species-choice'
import { speciesLabel } from '../../catalogs/trees/vegetation-catalog'
import {
  isPenaltyAreaType,
  isWaterEdgeType,
  penaltyAreaLabels,
  waterEdgeLabels,
} from '../../sources/map/water-tags'
import { sameField, sameJson, spacingDefaults } from '../changes/canonical-value'
import { roundedText, settingValueText } from './ground-setting-words'
import { shiftWords } from './outline-words'

/** By field of a shape's value, or by map tag. */
export const fieldLabels: ReadonlyMap<string, string> = new Map([
  ['kind', 'Kind'],
  ['name', 'Name'],
  ['bridge:name', 'Name'],
  ['hazardType', 'Penalty area'],
  ['edgeType', 'Edge'],
  ['stretches', 'Edge at a node'],
  ['bankType', 'Bank'],
  ['species', 'Species'],
  ['teskgolf:hazard', 'Penalty area'],
  ['teskgolf:edge', 'Edge'],
  ['teskgolf:bank', 'Bank'],
  ['teskgolf:wall', 'Wall'],
  ['natural', 'Kind'],
  ['landuse', 'Kind'],
  ['building', 'Building'],
  ['highway', 'Road kind'],
  ['waterway', 'Waterway'],
  ['leisure', 'Kind'],
  ['number', 'Hole number'],
  ['type', 'Building type'],
  ['mesh', 'Variant'],
  ['scheme', 'Colour'],
  ['spacingCm', 'House spacing'],
  ['treeType', 'Species'],
  ['treeSpacingCm', 'Tree spacing'],
  ['outOfBoundsMode', 'OOB'],
  ['ramp', 'Ramp'],
  ['widthM', 'Width'],
  ['rotationDeg', 'Turned'],
  ['yaw', 'Turned'],
  ['scale', 'Size'],
  ...Object.entries(roofTagLabels),
])

/**
 * Used by absentFieldText for null or missing values. A field that is in neither this map nor
 * spacingDefaults reads "(none)".
 */
const absentTexts: ReadonlyMap<string, string> = new Map([
  ['treeType', "(course's mix)"],
  ['mesh', '(auto, by size and region)'],
  ['scheme', '(auto, by region)'],
  ['type', '(as mapped)'],
  ['surface', '(as mapped)'],
  ['kind', '(as mapped)'],
  ['hazardType', '(as mapped)'],
])

/** Told elsewhere, or never by the player's hand. */
const untoldFields = new Set([
  '$pts',
  'points',
  'widthSamples',
  'numberedByPlayer',
  'roofFaces',
  'building',
])

/**
 * The label depends on the slot and, for lines, on the surfaces on both sides of the change, so a
 * line that turns from a road into a path is labelled by the path.
 */
export function surfaceFieldLabel(slot: string, before: unknown, after: unknown): string {
  // Values that are not strings, such as a missing surface, never match, so an added or removed
  // surface is judged by its other side.
  const either = (test: (surface: string) => boolean) =>
    [before, after].some(surface => typeof surface === 'string' && test(surface))
  switch (slot) {
    case 'osmCtx.roadLines':
    case 'osmGolf.pathLines':
      // Steps are asked for before paths, so a change between steps and a path reads "Step type".
      if (either(isStepsSurface)) return 'Step type'
      return either(surface => pathSurfaces.includes(surface)) ? 'Path type' : 'Road type'
    case 'osmCtx.infrastructureLines':
      return 'Fence type'
    case 'osmCtx.landcoverRings':
      return 'Ground cover type'
    case 'groundBands':
    case 'treeGroundBands':
      return 'Ground'
    default:
      return 'Surface'
  }
}

export function fieldLabelOf(
  field: string,
  slot: string,
  before?: unknown,
  after?: unknown,
): string | undefined {
  // Surface has no entry in fieldLabels, since its label can't be known from the field name alone.
  if (field === 'surface') return surfaceFieldLabel(slot, before, after)
  // For bridges, "kind" would be too vague, so these two slots override the general label. Fields
  // without a label give undefined, which lets a caller choose its own fallback.
  const isBridge = slot === 'osmCtx.bridgeAreas' || slot === 'osmCtx.bridges'
  return field === 'kind' && isBridge ? 'Bridge type' : fieldLabels.get(field)
}

/**
 * An unlabelled field is told by its own name, split at capitals, underscores and colons:
 * "laneCount" is split into "lane Count" before it is capitalised.
 */
export function fieldLabel(field: string, slot: string, before?: unknown, after?: unknown): string {
  const words = field.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/[_:]/g, ' ')
  return fieldLabelOf(field, slot, before, after) ?? capitalise(words)
}

/**
 * Takes centimetres: 450 becomes "4.5 m".
 */
const metresText = (centimetres: number) => `${roundedText(centimetres / 100)} m`

/**
 * Spacings come first because they have a default that can be named in metres.
 */
export function absentFieldText(field: string): string {
  const spacing = spacingDefaults.get(field)
  return spacing ? `(default ${metresText(spacing)})` : (absentTexts.get(field) ?? '(none)')
}

const titleWords = (text: string) => text.split('_').map(capitalise).join(' ')

/**
 * The prefixes are checked before the single species, and text that fits none of the forms is
 * returned trimmed but otherwise unchanged.
 */
export function treeTypeText(treeType: string): string {
  const text = treeType.trim()
  if (text.startsWith('family:')) return `${familyWords(text).join(', ')} family`
  if (text.startsWith('mix:')) {
    const entries = parseTreeMix(text)
    // A mix of one entry is told as that species, since it mixes nothing; a mix that parses to no
    // entries reads "own mix, empty".
    if (entries.length > 1) return `own mix of ${entries.length}`
    return entries[0] ? speciesLabel(entries[0].species) : 'own mix, empty'
  }
  const species = singleSpeciesOf(text)
  return species ? speciesLabel(species) : text
}

/**
 * Null and undefined count as absent. For the rest, the field's own words come first, and
 * settingValueText takes over where there are none.
 */
export function fieldValueText(field: string, value: unknown): string {
  if ((value ?? null) === null) return absentFieldText(field)
  // Without this line, a spacing whose field ends in "Cm" would be told in centimetres, while its
  // default is told in metres.
  if (typeof value === 'number' && spacingDefaults.has(field)) return metresText(value)
  return (typeof value === 'string' && ownWords(field, value)) || settingValueText(field, value)
}

/**
 * Returns undefined for fields or values it has no words for, which sends fieldValueText on to the
 * general text.
 */
function ownWords(field: string, value: string): string | undefined {
  switch (field) {
    case 'treeType':
      return treeTypeText(value)
    case 'mesh':
      return meshNameText(value)
    case 'scheme':
      return schemeLabel(value)
    case 'hazardType':
      return isPenaltyAreaType(value) ? penaltyAreaLabels[value] : undefined
    case 'edgeType':
    case 'stretches':
      return isWaterEdgeType(value) ? waterEdgeLabels[value] : undefined
    case 'surface':
      // Steps have labels of their own; other surfaces are told by splitting their name at the
      // underscores.
      return stepsLabels.get(value) ?? titleWords(value)
    case 'type':
    case 'kind':
      return titleWords(value)
    default:
      return undefined
  }
}

/** One line for each thing that differs between two values of a shape. */
export function fieldDiffs(before: unknown, after: unknown, slot: string): string[] {
  // Compares by sameField, which is given the key and so can treat fields differently. A shape
  // that is added or removed works too, as a side that is no object counts as empty.
  return differingKeys(before, after, sameField)
    .filter(({ key }) => !untoldFields.has(key))
    .flatMap(({ key, from, to }) => {
      // A point is told as one shift from old to new: from [3, 4] to [5, 1] passes 2 and -3. If
      // either side is not a pair, the general line at the end takes it.
      if (key === 'point' && isPair(from) && isPair(to)) {
        return [shiftWords(to[0] - from[0], to[1] - from[1])]
      }
      // A picture's middle is a longitude and a latitude.
      if (key === 'center') return ['Moved']
      if (key === 'widthsM') return widthDiffs(from, to)
      // Tags are compared one level deeper, giving a line for each tag that differs; one side may
      // be missing. The untold fields are not filtered out here, so a "building" tag is told
      // although a "building" field is not.
      if (key === 'tags' && (isPlainObject(from) || isPlainObject(to))) {
        return differingKeys(from, to, (_tag, a, b) => sameJson(a, b)).map(tag => {
          const label = fieldLabel(tag.key, slot, tag.from, tag.to)
          return `${label}: ${settingValueText(tag.key, tag.from)} → ${settingValueText(tag.key, tag.to)}`
        })
      }
      const label = fieldLabel(key, slot, from, to)
      return [`${label}: ${fieldValueText(key, from)} → ${fieldValueText(key, to)}`]
    })
}

/**
 * Lists the keys of both sides once each, the old ones first, and keeps those that differ. A key
 * found on one side only has undefined on the other.
 */
function differingKeys(
  before: unknown,
  after: unknown,
  same: (key: string, from: unknown, to: unknown) => boolean,
): { key: string; from: unknown; to: unknown }[] {
  const old = isPlainObject(before) ? before : {}
  const fresh = isPlainObject(after) ? after : {}
  // Reads own properties only, so a key such as "constructor" doesn't pick up an inherited member
  // on the side that lacks it.
  const member = (record: Record<string, unknown>, key: string) =>
    Object.hasOwn(record, key) ? record[key] : undefined
  return [...new Set([...Object.keys(old), ...Object.keys(fresh)])]
    .map(key => ({ key, from: member(old, key), to: member(fresh, key) }))
    .filter(({ key, from, to }) => !same(key, from, to))
}

/**
 * Widths are matched by position and nodes are counted from 1. The longer list sets the length,
 * and a missing or null width reads "(default)".
 */
function widthDiffs(before: unknown, after: unknown): string[] {
  const old: unknown[] = Array.isArray(before) ? before : []
  const fresh: unknown[] = Array.isArray(after) ? after : []
  const text = (width: unknown) =>
    (width ?? null) === null ? '(default)' : settingValueText('widthM', width)
  const changes = Array.from({ length: Math.max(old.length, fresh.length) }, (_, node) => ({
    node: `Width at node ${node + 1}`,
    change: `${text(old[node])} → ${text(fresh[node])}`,
    isSame: sameJson(old[node], fresh[node]),
  }))
  const [first] = changes
  // If every node changed with the same text, one line is enough: [2, 2] to [3, 3] gives "Width: 2
  // m → 3 m", whereas [2, 2] to [2, 3] names node 2 alone. Since every() is true for an empty
  // list, the next line also asks for a first entry.
  const isWholeLine = changes.every(({ change, isSame }) => !isSame && change === first?.change)
  if (first && isWholeLine) return [`Width: ${first.change}`]
  return changes.flatMap(({ node, change, isSame }) => (isSame ? [] : `${node}: ${change}`))
}
