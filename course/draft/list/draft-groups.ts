/** Lists a draft for its player: every change in words, by step and by the thing that changed. */

import { capitalise, countNoun } from '../../basics/word-forms'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import type { CardDrafts, DraftRowLabels } from '../card/card-rows'
import { isLayerOp, isSourceEdit } from '../changes/change-keys'
import type { DraftLine, LayerChange, MapBatchChange } from '../changes/draft-change'
import { withoutMapChanges } from '../changes/map-history'
import { type DraftContent, withMap } from '../content/draft-content'
import { countLines } from '../content/draft-lines'
import {
  areaEditsText,
  editCountsText,
  rockEditCounts,
  treeEditCounts,
} from '../plants/plant-edit-counts'
import { treeEditsOf } from '../plants/tree-tile-edits'
import { waterEditsById, waterStretchEditsById } from '../shapes/water-edits'
import {
  isTakenBackAlone,
  withoutGoneTargets,
  withoutLine,
  withoutMapSubjects,
} from '../undo/take-back'
import { draftChangeWords, waterFieldNouns, waterValueText } from '../words/draft-change-words'
import type { MapChangeSummary } from '../words/map-edit-words'
import {
  type ChangeGroup,
  ChangeGroupCollector,
  type ChangeItem,
  madeInGameGroup,
  stepGroup,
} from './change-list'
import { draftListEntry } from './draft-list-entry'
import { gameEditEntries } from './game-edit-entries'
import type { ShapeRowNamer } from './shape-rows'

type Without = (content: DraftContent, sources: PreparedSources | null) => DraftContent

export type DraftItem = ChangeItem & {
  /** What a summary of map edits is about. */
  mapKey?: string
  /** Takes the item's changes out of the draft. */
  without?: Without
}

export const isTakeable = ({ mapKey, without }: DraftItem) =>
  mapKey !== undefined || without !== undefined

type ListedDraft = {
  lines: readonly DraftLine[]
  rowLabels: DraftRowLabels
  editedCells: CardDrafts
  /** What the map's edits come to; null while the course's sources are not there. */
  shapeChanges: readonly MapChangeSummary[] | null
}

const treesGroup = stepGroup('trees', 'Trees')

const withoutLayers =
  (isGone: (change: LayerChange) => boolean): Without =>
  content =>
    withMap(
      content,
      withoutMapChanges(
        content.map,
        (change: MapBatchChange) => isLayerOp(change) && isGone(change),
      ),
    )

export function draftGroups(
  { lines, rowLabels, editedCells, shapeChanges }: ListedDraft,
  namer: ShapeRowNamer,
): ChangeGroup<DraftItem>[] {
  const groups = new ChangeGroupCollector<DraftItem>()
  const layers: LayerChange[] = []
  const countOf = (isOf: (change: LayerChange) => boolean) =>
    countLines(lines.filter(({ change }) => isLayerOp(change) && isOf(change)))
  const unlisted = shapeChanges ? 0 : lines.filter(({ origin }) => origin.part === 'map').length
  // The map's edits have to go along, and cannot while the map is not there.
  const canTakeBack = (line: DraftLine) =>
    isTakenBackAlone(line) && !(unlisted > 0 && line.change.op === 'surveyOffset')
  let number = 0
  for (const line of lines) {
    const { change, origin } = line
    if (isLayerOp(change)) layers.push(change)
    if (origin.part === 'map' || origin.part === 'layers') continue
    const words = draftChangeWords(change, rowLabels, editedCells)
    const { group, row, text, details } = draftListEntry(change, words, rowLabels, origin.part)
    groups.add(
      group,
      { id: `${group.id}:${row}`, title: row },
      {
        id: `line:${number++}`,
        text,
        ...(details && { details }),
        ...(canTakeBack(line) && {
          without: (content, sources) => withoutLine(content, line, sources),
        }),
      },
    )
  }

  for (const { op, title, text } of plantTexts(layers)) {
    if (!text) continue
    const id = `layers:${op}`
    const isOf = (change: LayerChange) => change.op === op
    const item = {
      id,
      text: `${title}: ${text}`,
      count: countOf(isOf),
      without: withoutLayers(isOf),
    }
    groups.add(treesGroup, { id, title }, item)
  }
  for (const { row, item, covers } of gameEditEntries(layers)) {
    groups.add(madeInGameGroup, row, { ...item, without: withoutLayers(covers) })
  }
  for (const [waterId, text] of waterTexts(layers)) {
    const { group, row } = namer.water(waterId)
    const isGone = (change: LayerChange) => 'waterId' in change && change.waterId === waterId
    const item = { id: row.id, text, count: countOf(isGone), without: withoutLayers(isGone) }
    groups.add(group, row, item)
  }
  for (const summary of shapeChanges ?? []) {
    const { group, row } = namer.shape(summary)
    const { key, change: text, details } = summary
    groups.add(group, row, { id: `map:${key}`, text, mapKey: key, ...(details && { details }) })
  }
  if (unlisted > 0) {
    // Only the map tells them apart, and while it can't open they hold back the rest of the draft.
    const text = `${countNoun(unlisted, 'edit')} to the course's shapes`
    const without: Without = content =>
      withMap(content, withoutMapChanges(content.map, isSourceEdit))
    const item = { id: 'map', text, count: unlisted, without }
    groups.add(stepGroup('map', 'Map'), { id: 'map', title: 'Shapes' }, item)
  }
  return groups.list()
}

function plantTexts(layers: readonly LayerChange[]) {
  const trees = treeEditsOf(layers)
  const rocks = layers.flatMap(change => (change.op === 'rock' ? [change.edit] : []))
  const treeTexts = [editCountsText(treeEditCounts(trees)), areaEditsText(trees)]
  return [
    { op: 'tree', title: 'Trees', text: treeTexts.filter(Boolean).join(', ') },
    { op: 'rock', title: 'Rocks', text: editCountsText(rockEditCounts(rocks)) },
  ] as const
}

/** By water body, in the order in which they were first edited. */
function waterTexts(layers: readonly LayerChange[]): Map<string, string> {
  const fields = waterEditsById(layers)
  const stretches = waterStretchEditsById(layers)
  const ids = new Set(layers.flatMap(change => ('waterId' in change ? [change.waterId] : [])))
  return new Map(
    [...ids].map(id => {
      const parts = (
        Object.entries(fields.get(id) ?? {}) as [keyof typeof waterFieldNouns, string][]
      ).map(([field, value]) => `${waterFieldNouns[field]} ${waterValueText(field, value)}`)
      const nodes = stretches.get(id)?.size ?? 0
      if (nodes > 0) parts.push(`edge at ${countNoun(nodes, 'node')}`)
      return [id, capitalise(parts.join(', '))]
    }),
  )
}

export function withoutItems(
  content: DraftContent,
  items: readonly DraftItem[],
  sources: PreparedSources | null,
): DraftContent {
  const subjects = items.flatMap(({ mapKey }) => mapKey ?? [])
  const others = withoutGoneTargets(
    items.reduce((rest, { without }) => without?.(rest, sources) ?? rest, content),
  )
  return sources && subjects.length > 0
    ? withMap(others, withoutMapSubjects(others.map, sources, subjects))
    : others
}
