/** Tells each published change of a course as the draft's own list would, and in its place. */

import { addTo } from '../../../course/basics/add-to'
import { byId } from '../../../course/basics/by-id'
import { memoizePerRecord } from '../../../course/basics/memoize-per-record'
import { capitalise, countNoun } from '../../../course/basics/word-forms'
import { isPlainObject } from '../../../course/catalogs/json-value'
import { isGroundSetting } from '../../../course/catalogs/surfaces/ground-settings'
import type { DraftRowLabels } from '../../../course/draft/card/card-rows'
import { isLayerOp } from '../../../course/draft/changes/change-keys'
import type {
  CardTable,
  CardValue,
  DraftChange,
  DraftOrigin,
  LayoutAdd,
} from '../../../course/draft/changes/draft-change'
import {
  type ChangeGroupHead,
  type ChangeRowHead,
  madeInGameGroup,
  stepGroup,
} from '../../../course/draft/list/change-list'
import { draftListEntry } from '../../../course/draft/list/draft-list-entry'
import { gameEditEntries } from '../../../course/draft/list/game-edit-entries'
import {
  isPlacedByNoun,
  type RowPlace,
  type ShapeRowNamer,
} from '../../../course/draft/list/shape-rows'
import { pointListRows, pointUnitRows } from '../../../course/draft/shapes/row-edits'
import { mappedName } from '../../../course/draft/shapes/shape-names'
import { cardFieldNoun } from '../../../course/draft/words/card-words'
import { draftChangeWords } from '../../../course/draft/words/draft-change-words'
import { fieldDiffs, fieldLabelOf, fieldValueText } from '../../../course/draft/words/field-words'
import { groundSettingLabels } from '../../../course/draft/words/ground-setting-words'
import { reshapeWords } from '../../../course/draft/words/outline-words'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import { pointListRefsOf, pointListUsers } from '../../../course/sources/document/source-refs'
import type { HistoryChange } from '../../../server/types/course-history'
import {
  historyValueOrNone,
  historyValueText,
  humanizeFieldName,
  lonLatValueOf,
  outlinesInMetres,
  typedValueOf,
  unwrapValue,
} from './history-values'

export type HistoryContext = {
  namer: ShapeRowNamer
  rowLabels: DraftRowLabels
  /** The course as the server has it. */
  sources: PreparedSources | null
}

export type HistoryWords = { group: ChangeGroupHead; row: ChangeRowHead; text: string }

type Teller = (
  change: HistoryChange,
  context: HistoryContext,
  /** The change, and those that are told with it. */
  together: readonly HistoryChange[],
) => HistoryWords | null

const customAssetsGroup = { id: 'history:customAssets', label: 'Custom assets', order: 900 }
const otherChangesGroup = { id: 'history:other', label: 'Other changes', order: 1000 }
const revertsGroup = { id: 'history:reverts', label: 'Put back', order: 1001 }
const clubGroup = stepGroup('club', 'Club')
const treesGroup = stepGroup('trees', 'Trees')

const fromTo = (from: string, to: string) => `${from} → ${to}`

/** Some changes of a table may be told by no teller of it, and are then told by their names. */
export function historyChangeWords(
  change: HistoryChange,
  context: HistoryContext,
  together: readonly HistoryChange[] = [change],
): HistoryWords {
  for (const tell of tellers.get(change.table) ?? []) {
    const words = tell(change, context, together)
    if (words) return words
  }
  return otherChange(change)
}

function asDraftChange(
  change: DraftChange,
  { rowLabels }: HistoryContext,
  part: DraftOrigin['part'] = 'card',
): HistoryWords {
  const words = draftChangeWords(change, rowLabels, new Map())
  const { group, row, text } = draftListEntry(change, words, rowLabels, part)
  return { group, row: { id: `${group.id}:${row}`, title: row }, text }
}

const clubMove = (from: string, to: string): HistoryWords => ({
  group: clubGroup,
  row: { id: 'club:club-move', title: 'Club' },
  text: `Club: ${fromTo(from, to)}`,
})

const newClub: Teller = ({ kind, after, subject }) => {
  if (kind !== 'add') return null
  const club = unwrapValue(after)
  const given = isPlainObject(club) && typeof club.name === 'string' ? club.name : 'a new club'
  const name = subject?.toName ?? given
  return clubMove(subject?.fromName ?? '(none)', `${name}, a club of its own`)
}

const otherClub: Teller = ({ kind, field, before, after, subject }) =>
  kind === 'setField' && field === 'clubId'
    ? clubMove(
        historyValueOrNone(before, subject?.fromName, 'another club'),
        historyValueOrNone(after, subject?.toName, 'another club'),
      )
    : null

const clubField: Teller = ({ kind, field, before, after, subject, targetId }) => {
  if (kind !== 'setField' || !targetId) return null
  const named = cardFieldNoun(field)
  const noun = named === field ? humanizeFieldName(field).toLowerCase() : named
  const wordsOf = (value: unknown, name: string | undefined) =>
    field === 'cityId' ? historyValueOrNone(value, name, 'another town') : historyValueText(value)
  const text = `Club ${noun}: ${fromTo(wordsOf(before, subject?.fromName), wordsOf(after, subject?.toName))}`
  return {
    group: clubGroup,
    row: { id: `club:club:${targetId}`, title: subject?.title ?? 'Club' },
    text,
  }
}

const cardCell: Teller = ({ table, kind, field, before, after, targetId }, context) =>
  kind === 'setField' && targetId
    ? asDraftChange(
        {
          op: 'field',
          table: table as CardTable,
          rowId: targetId,
          field,
          value: (unwrapValue(after) ?? null) as CardValue,
          from: (unwrapValue(before) ?? null) as CardValue,
        },
        context,
      )
    : null

const teeOnCard: Teller = ({ kind, before, after }, context) => {
  const isAdded = kind === 'add'
  const name = unwrapValue(isAdded ? after : before)
  if (typeof name !== 'string') return null
  return asDraftChange(
    isAdded ? { op: 'addTee', name, isCombo: false } : { op: 'removeTee', name },
    context,
  )
}

const look: Teller = ({ field, before, after }, context) => {
  const record = isPlainObject(after) ? after : {}
  const from = unwrapValue(before) ?? null
  return asDraftChange(
    {
      op: 'look',
      field: typeof record.field === 'string' ? record.field : field,
      value: String(record.value ?? ''),
      from: from === null ? null : String(from),
    },
    context,
  )
}

const holeOrder: Teller = ({ after }, context) => {
  const { order } = (isPlainObject(after) ? after : {}) as { order?: unknown }
  const numbers = Array.isArray(order) ? order.filter(one => typeof one === 'number') : []
  return asDraftChange({ op: 'holeOrder', order: numbers }, context, 'slot')
}

const elementKinds: readonly string[] = ['teeBox', 'aimPoint', 'pin', 'dropZone']
const retagFields: readonly string[] = ['pinDay', 'pinPosition', 'target']

const holeElement: Teller = ({ kind, field, before, after, subject }, context) => {
  const { key, holeNumber = 0, elementKind = '', label = null } = subject ?? {}
  const made = (change: DraftChange) => asDraftChange(change, context, 'slot')
  const at = lonLatValueOf(after)
  const element = (elementKinds.includes(elementKind) ? elementKind : 'teeBox') as LayoutAdd['kind']
  // An element that is placed gets its position too.
  if (kind === 'add' && at) return made({ op: 'layoutAdd', kind: element, holeNumber, label, at })
  if (!key) return null
  if (kind === 'remove') return made({ op: 'layoutRemove', key })
  if (field === 'position' && at) {
    const from = lonLatValueOf(before)
    const move = { key, kind: element, holeNumber, label, to: at, ...(from && { from }) }
    return made({ op: 'layoutMove', ...move })
  }
  return retagFields.includes(field)
    ? made({ op: 'layoutRetag', key, [field]: unwrapValue(after) })
    : null
}

/**
 * What the server's rows are called on the map; of several outlines of one row the first counts, and an island never
 * stands for the lake or the fairway around it.
 */
const shapesOfRows = memoizePerRecord((course: PreparedSources) => {
  const islands = course.units.filter(
    ({ slot }) => slot === 'osmCtx.waterIslandRings' || slot.startsWith('osmGolf.islands.'),
  )
  const ofIslands = new Set(islands.flatMap(({ value }) => pointListRefsOf(value)))
  const pointLists = course.pointLists.filter(({ id }) => !ofIslands.has(id))
  const sources = { ...course, pointLists }
  const rows = [...pointListRows(sources), ...pointUnitRows(sources)].reverse()
  const elements = sources.pointLists.flatMap(({ id, osmSource }) =>
    osmSource ? [[osmSource.elementRef, id] as const] : [],
  )
  return new Map([
    ...elements.reverse(),
    ...rows.flatMap(([key, { row }]) =>
      [row.id, row.ref].flatMap(name => (name ? [[name, key] as const] : [])),
    ),
    ...sources.units.flatMap(({ id, value }) =>
      isGroundSetting(value) && value.shape ? [[id, value.shape] as const] : [],
    ),
  ])
})

const placedKind = (kind: string) =>
  kind === 'remove' ? 'removed' : kind === 'add' ? 'added' : 'changed'

const isPutBack = (after: unknown) => unwrapValue(after) === false

const deletedText = (after: unknown) => (isPutBack(after) ? 'Put back' : 'Deleted')

function placeOfShape(
  { id, kind, targetId, subject }: HistoryChange,
  { namer, sources }: HistoryContext,
): RowPlace {
  const { title } = subject ?? {}
  const noun = subject?.kind ? capitalise(subject.kind.replaceAll('_', ' ')) : 'Shape'
  const key = (sources && shapesOfRows(sources).get(targetId ?? '')) ?? targetId ?? id
  const place = namer.shape({ key, kind: placedKind(kind), noun })
  return title && isPlacedByNoun(place) ? { ...place, row: { ...place.row, title } } : place
}

const golfShape: Teller = (change, context, together) => {
  const texts = new Set(together.map(golfShapeText))
  // What lies in it is cut out anew.
  if (texts.size > 1) texts.delete('Reshaped')
  return { ...placeOfShape(change, context), text: [...texts].join(', ') }
}

function golfShapeText({ field, kind, before, after }: HistoryChange): string {
  const [from, to] = [before, after].map(historyValueText) as [string, string]
  switch (field) {
    case 'shape':
      if (kind === 'add') return 'Added'
      break
    case 'deleted':
      return deletedText(after)
    case 'geometry': {
      const [old, outline] = outlinesInMetres(before, after)
      return outline ? reshapeWords(old, outline) : 'Reshaped'
    }
    case 'title':
    case 'name':
      return `Name: ${fromTo(from, to)}`
    case 'kind':
      return `Type: ${fromTo(capitalise(from), capitalise(to))}`
  }
  return fieldText(field, unwrapValue(before), unwrapValue(after))
}

function fieldText(field: string, before: unknown, after: unknown): string {
  const label =
    groundSettingLabels.get(field) ??
    fieldLabelOf(field, '', before, after) ??
    humanizeFieldName(field)
  return `${label}: ${fromTo(fieldValueText(field, before), fieldValueText(field, after))}`
}

/** What a field is called depends on where the course keeps its shape. */
function slotOfShape({ targetId }: HistoryChange, { sources }: HistoryContext): string {
  if (!sources || !targetId) return ''
  const key = shapesOfRows(sources).get(targetId) ?? targetId
  const [unitId = key] = pointListUsers(sources.units).get(key) ?? []
  return byId(sources.units).get(unitId)?.slot ?? ''
}

const mapFeature: Teller = (change, context) => {
  const { table, field, before, after, targetId = '' } = change
  const place = placeOfShape(change, context)
  if (table === 'directory.features') return { ...place, text: featureText(change) }
  const name = field.replace(/^v\//, '')
  if (['points', 'curve', 'keys', 'geometry'].includes(name)) return { ...place, text: 'Reshaped' }
  const { sources } = context
  const shape = name === 'shape.name' && sources && shapesOfRows(sources).get(targetId)
  // The first name that a player gives takes the place of the map's.
  const from = typedValueOf(before) ?? (shape ? mappedName(sources, shape) : null)
  const text =
    name === 'value'
      ? fieldDiffs(before, after, slotOfShape(change, context)).join(', ') || 'Changed'
      : fieldText(name, from, typedValueOf(after))
  return { ...place, text }
}

function featureText({ field, kind, after }: HistoryChange): string {
  if (field === 'deleted') return deletedText(after)
  if (field === 'source' || kind === 'add') return 'Added'
  if (field === 'frame') return "Moved onto the course's realigned map"
  return field === 'slots' ? 'Filled again from the map' : `${humanizeFieldName(field)}: changed`
}

const plantVerbs: ReadonlyMap<string, string> = new Map([
  ['add', 'added'],
  ['remove', 'taken off'],
  ['move', 'moved'],
])

const plant: Teller = ({ table, field, kind, after }) => {
  const isRock = table === 'directory.scenery_pieces'
  const isArea = !isRock && field === 'treeArea'
  const { op = kind } = (isPlainObject(after) ? after : {}) as { op?: unknown }
  const verb = plantVerbs.get(kind) ?? (op === 'size' ? 'resized' : 'changed')
  const noun = isRock ? 'Rock' : isArea ? 'Tree area' : field === 'trees' ? 'Trees' : 'Tree'
  const row = isRock
    ? { id: 'layers:rock', title: 'Rocks' }
    : { id: 'layers:tree', title: isArea ? 'Tree areas' : 'Trees' }
  return { group: treesGroup, row, text: `${noun} ${verb}` }
}

const customAsset: Teller = change => {
  const { id, subject, targetId } = change
  if (subject?.kind !== 'customAsset') return null
  const row = { id: `assets:${targetId ?? id}`, title: subject.title ?? 'Custom asset' }
  return { group: customAssetsGroup, row, text: customAssetText(change) }
}

function customAssetText({ field, kind, after }: HistoryChange): string {
  if (field === 'shape' && kind === 'add') return 'Placed'
  if (field === 'deleted') return isPutBack(after) ? 'Put back' : 'Taken off'
  if (field === 'geometry') return 'Moved'
  const tags = unwrapValue(after)
  if (field !== 'tags' || !isPlainObject(tags)) return 'Changed'
  const number = (value: unknown) => ((value ?? '') === '' ? Number.NaN : Number(value))
  const [yaw, scale] = [number(tags.yawDeg), number(tags.scale)]
  const parts = [
    !Number.isNaN(yaw) && `Turned to ${Math.round(yaw)}°`,
    !Number.isNaN(scale) && `Size ${Math.round(scale * 100) / 100}×`,
  ]
  return parts.filter(Boolean).join(', ') || 'Changed'
}

const yards: Teller = ({ field, after }) => {
  const record = unwrapValue(after)
  const count = (name: string) => Number(isPlainObject(record) ? record[name] : 0) || 0
  const moved = count('lotsMoved')
  const wordsOf = (parts: (string | false)[], otherwise: string): HistoryWords => ({
    group: otherChangesGroup,
    row: { id: 'history:yards', title: 'Yards' },
    text: parts.filter(Boolean).join(', ') || otherwise,
  })
  if (field === 'sceneryOnFences') {
    const fences = count('fencesTaken') + count('fencesCut')
    return wordsOf(
      [
        fences > 0 && `${countNoun(fences, 'yard fence')} put on the mapped fences`,
        moved > 0 && `${countNoun(moved, 'yard')} moved onto them`,
      ],
      'Yards put on the mapped fences',
    )
  }
  if (field !== 'yardsToBoundary') return null
  const fences = count('fencesMoved') + count('fencesTaken')
  return wordsOf(
    [
      moved > 0 && `${countNoun(moved, 'yard')} brought to the out-of-bounds line`,
      fences > 0 && `${countNoun(fences, 'yard fence')} with ${moved === 1 ? 'it' : 'them'}`,
    ],
    'Yards brought to the out-of-bounds line',
  )
}

/** What is told and reverted as one change: ground is reshaped in hundreds of blocks, and a fringe has two outlines. */
function thingOf({ id, table, field, targetId, reverted }: HistoryChange): string {
  const isOutline = table === 'directory.golf_shapes' && field === 'geometry'
  const thing = table === 'course.groundBlock' ? table : (isOutline && targetId) || id
  return reverted ? `${thing} reverted` : thing
}

export function toldTogether(changes: readonly HistoryChange[]): HistoryChange[][] {
  const things = new Map<string, HistoryChange[]>()
  for (const change of changes) addTo(things, thingOf(change), change)
  return [...things.values()]
}

/** Recorded as the draft had it. */
const draftedOf = ({ table, after }: HistoryChange) =>
  isPlainObject(after) ? ({ op: table.slice('course.'.length), ...after } as DraftChange) : null

const draftedChange: Teller = (recorded, context, together) => {
  const change = draftedOf(recorded)
  if (!change) return null
  const changes = together.flatMap(one => draftedOf(one) ?? [])
  const [inGame] = gameEditEntries(changes.filter(isLayerOp))
  return inGame
    ? { group: madeInGameGroup, row: inGame.row, text: inGame.item.text }
    : asDraftChange(change, context)
}

const revert: Teller = () => ({
  group: revertsGroup,
  row: { id: 'history:revert', title: 'Changes put back' },
  text: 'A change put back',
})

const tellers: ReadonlyMap<string, readonly Teller[]> = new Map([
  ['clubs', [newClub, clubField]],
  ['courses', [otherClub, cardCell]],
  ['holes', [cardCell]],
  ['hole_tees', [cardCell]],
  ['tees', [cardCell, teeOnCard]],
  ['course.look', [look]],
  ['course.addHoles', [draftedChange]],
  ['course.canvas', [draftedChange]],
  ['course.surroundings', [draftedChange]],
  ['course.surveyOffset', [draftedChange]],
  ['course.canopyOffset', [draftedChange]],
  ['course.overlayOffset', [draftedChange]],
  ['course.groundBlock', [draftedChange]],
  ['course.shapeSetting', [draftedChange]],
  ['directory.hole_order', [holeOrder]],
  ['directory.hole_elements', [holeElement]],
  ['directory.golf_shapes', [golfShape]],
  ['directory.features', [mapFeature]],
  ['directory.feature_fields', [mapFeature]],
  ['directory.tree_tiles', [plant]],
  ['directory.scenery_pieces', [plant]],
  ['directory.landmarks', [customAsset]],
  ['directory.scenery_shapes', [yards]],
  ['history.revert', [revert]],
])

function otherChange({ table, field, kind, before, after }: HistoryChange): HistoryWords {
  const text =
    kind === 'add'
      ? 'Added'
      : kind === 'remove'
        ? 'Taken off'
        : `${humanizeFieldName(field)}: ${fromTo(historyValueText(before), historyValueText(after))}`
  const title = humanizeFieldName(table.replace(/^[a-z]+\./, ''))
  return { group: otherChangesGroup, row: { id: `history:${table}`, title }, text }
}
