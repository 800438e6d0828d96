/** Sums up a draft's map edits in words, one summary for each thing that changed. */

import { capitalise } from '../../basics/word-forms'
import { isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import { sameCanonical } from '../changes/canonical-value'
import { groundSettingKey, groundSettingsOf } from '../shapes/ground-settings-of'
import {
  holesRenumbered,
  type MapOpSubjects,
  mapOpSubjects,
  storedTables,
} from '../shapes/map-edit-subjects'
import { mappedName } from '../shapes/shape-names'
import { slotLabel } from '../shapes/shape-nouns'
import {
  latestGroundSettings,
  netUnchangedSettingKeys,
  samePoints,
  settingIsDefault,
} from '../shapes/unchanged-map-edits'
import { fieldDiffs } from './field-words'
import { currentSettingText, defaultSettingText, groundSettingLabels } from './ground-setting-words'
import { reshapeWords } from './outline-words'

export interface MapChangeSummary {
  /** The subject, by which the change is taken back. */
  key: string
  kind: 'added' | 'removed' | 'changed' | 'refilled'
  noun: string
  /** The outline by which to find the shape: of a setting for it alone, or with a key that is gone. */
  shape?: string
  /** The name of a course-wide setting. */
  setting?: string
  change: string
  details?: string[]
}

export function describeMapEdits(
  sources: PreparedSources,
  batches: readonly (readonly SourceEdit[])[],
): MapChangeSummary[] {
  const edits = batches.flat()
  // A large course takes a while to search, and a map that opens is not to wait for that.
  if (edits.length === 0) return []
  const table = mapOpSubjects(sources, edits)
  const { valueOf: storedValues, listOf: storedLists } = storedTables(sources)
  /** What somebody else has deleted is still told by what it was. */
  const madeFrom = new Map(
    edits.flatMap(edit => (edit.op === 'unit' ? [[edit.unitId, edit.from] as const] : [])),
  )
  const storedSettings = groundSettingsOf(sources)
  const latestSettings = latestGroundSettings(sources, edits)
  const unchangedSettings = netUnchangedSettingKeys(sources, edits)

  const operations = new Map<string, Set<SourceEdit['op']>>()
  for (const [index, subject] of table.subjects.entries()) {
    const edit = edits[index]!
    if (edit.op === 'remove' && !table.removed.has(edit.unitId)) continue
    const known = operations.get(subject) ?? new Set()
    operations.set(subject, known.add(edit.op))
  }

  const reshapes = (subject: string) =>
    [...(table.pointsOf.get(subject) ?? [])]
      .map(([id, edit]) => ({ stored: storedLists.get(id), edit }))
      .filter(({ stored, edit }) => !samePoints(stored, edit))
      .map(({ stored, edit }) => reshapeWords(stored?.points, edit.points))

  const changedUnits = (subject: string) =>
    [...(table.unitsOf.get(subject) ?? [])].filter(
      id => !storedValues.has(id) || !sameCanonical(storedValues.get(id), table.valueOf.get(id)),
    )

  const fieldLines = (subject: string) =>
    changedUnits(subject).flatMap(id =>
      fieldDiffs(
        storedValues.get(id) ?? madeFrom.get(id),
        table.valueOf.get(id),
        table.slotOf.get(id) ?? '',
      ),
    )

  const mappedSetting = (key: string, shape: string) => {
    if (key === 'shape.name') return mappedName(sources, shape)
    return key === 'boundary.mode' && storedLists.get(shape)?.boundary?.inner ? 'inner' : undefined
  }

  const describeSetting = (
    subject: string,
    kind: 'added' | 'removed' | 'changed',
  ): MapChangeSummary | null => {
    const before = storedValues.get(subject)
    const after = table.valueOf.get(subject)
    const settingKey = groundSettingKey(kind === 'removed' ? before : after)
    if (settingKey !== undefined && unchangedSettings.has(settingKey)) return null
    if (kind === 'changed' && storedValues.has(subject) && sameCanonical(before, after)) return null
    if (kind === 'added' && settingIsDefault(storedSettings, after, latestSettings)) return null

    const { key = '', shape } = isGroundSetting(after) ? after : {}
    const label = groundSettingLabels.get(key) ?? (key || 'A course setting')
    const mapped = shape && mappedSetting(key, shape)
    const from = currentSettingText(storedSettings, key, shape, mapped)
    const textNow = kind === 'removed' ? defaultSettingText : currentSettingText
    const to = textNow(latestSettings, key, shape, mapped)
    const change = `${from} → ${to}`
    if (!shape) return { key: subject, kind, noun: 'Course setting', setting: label, change }
    const ownLabel = capitalise(label.replace(/^(?:Bunker|Path) /, ''))
    return { key: subject, kind, noun: 'Shape setting', shape, change: `${ownLabel}: ${change}` }
  }

  const describe = (subject: string, ops: Set<SourceEdit['op']>): MapChangeSummary | null => {
    if (ops.has('slots')) {
      const change = 'Refilled from the canopy map'
      return { key: subject, kind: 'refilled', noun: 'Tree', change }
    }
    if (subject === holesRenumbered) {
      if (changedUnits(subject).length === 0) return null
      return { key: subject, kind: 'changed', noun: 'Hole routing', change: 'Holes renumbered' }
    }
    const retyped = describeRetyped(subject, table, storedValues.get(subject))
    if (retyped?.kind === 'changed') return withDetails(retyped, reshapes(subject))
    if (retyped) return retyped

    const isAdded = ops.has('add') && !table.inStored.has(subject)
    const isRemoved = ops.has('remove')
    if (isAdded && isRemoved) return null
    // Somebody else has deleted it, too.
    if (isRemoved && sources.units.length > 0 && !table.inStored.has(subject)) return null
    const kind = isAdded ? 'added' : isRemoved ? 'removed' : 'changed'
    const slot = table.slotOf.get(subject) ?? ''
    if (slot === 'groundSettings') return describeSetting(subject, kind)

    const noun = slotLabel(slot, table.valueOf.get(subject)) ?? 'Shape'
    if (kind === 'added') {
      const change = table.padMarked.has(subject) ? 'Pad moved or reshaped' : 'Added'
      return { key: subject, kind, noun, change }
    }
    if (kind === 'removed') return { key: subject, kind, noun, change: 'Deleted' }
    const outlines = [...new Set(reshapes(subject))]
    const fields = fieldLines(subject)
    if (outlines.length === 0 && fields.length === 0) return null
    const [change = 'Changed', ...details] = [...outlines, ...lastOfEachLabel(fields)]
    return withDetails({ key: subject, kind, noun, change }, details)
  }

  return [...operations].flatMap(([subject, ops]) => describe(subject, ops) ?? [])
}

function describeRetyped(
  subject: string,
  table: MapOpSubjects,
  stored: unknown,
): MapChangeSummary | null {
  const successor = table.retyped.get(subject)
  const slot = table.slotOf.get(subject)
  if (!successor || slot === undefined) return null
  const noun = slotLabel(successor.slot, successor.value) ?? 'Shape'
  const [shape] = pointListRefsOf(successor.value)
  // Nobody knows a new shape by its first type.
  if (!table.inStored.has(subject)) {
    return { key: subject, kind: 'added', noun, shape, change: 'Added' }
  }
  const oldNoun = slotLabel(slot, stored) ?? 'Shape'
  return { key: subject, kind: 'changed', noun, shape, change: `Type: ${oldNoun} → ${noun}` }
}

const withDetails = (summary: MapChangeSummary, details: string[]): MapChangeSummary =>
  details.length > 0 ? { ...summary, details } : summary

/** Units told as one shape often change in the same field. */
const lastOfEachLabel = (lines: readonly string[]) =>
  new Map(lines.map(line => [line.split(': ', 1)[0], line])).values()
