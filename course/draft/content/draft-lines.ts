/** Lists the changes of a draft, each with its place in it, and counts them for the player. */

import { memoizeLatest } from '../../basics/memoize-latest'
import type { HoleLayout } from '../../layout/layout-document'
import { cardChanges, isNewClubUnnamed } from '../card/card-changes'
import type { CardRowLabels, DraftRowLabels } from '../card/card-rows'
import { duplicatePinDayMessage, duplicateTeeNameMessage } from '../card/given-twice'
import { changeKey, isLayerOp, isSourceEdit, waterKey } from '../changes/change-keys'
import type {
  CanvasChange,
  DraftChange,
  DraftLine,
  SlotName,
  SourceEdit,
} from '../changes/draft-change'
import { batchesInForce, type MapHistory } from '../changes/map-history'
import { ownIdOf } from '../shapes/map-edit-subjects'
import type { DraftContent } from './draft-content'
import { isFootprintUnbuilt, unbuiltFootprint } from './footprint-blocker'

/**
 * Gives the lines of a draft, and makes anew only those whose part has changed: the map alone has
 * thousands.
 */
export function createLineReader() {
  const card = memoizeLatest(
    (
      editedCells: DraftContent['editedCells'],
      addedRows: DraftContent['addedRows'],
      removedTees: DraftContent['removedTees'],
      labels: CardRowLabels,
    ) => {
      const { changes, unnamed } = cardChanges({ editedCells, addedRows, removedTees, labels })
      const lines = changes.map(
        ({ change, key }): DraftLine => ({ change, origin: { part: 'card', ...(key && { key }) } }),
      )
      return { lines, unnamed: unnamed.length }
    },
  )
  const align = memoizeLatest(({ survey, canopy, overlays }: DraftContent['align']): DraftLine[] =>
    [survey, canopy, ...overlays.values()].flatMap(change =>
      change ? [{ change, origin: { part: 'align' } }] : [],
    ),
  )
  const slotReader = (slot: SlotName) =>
    memoizeLatest((changes: readonly DraftChange[]): DraftLine[] =>
      changes.map(change => ({ change, origin: { part: 'slot', slot, key: changeKey(change) } })),
    )
  const slots = { terrain: slotReader('terrain'), layout: slotReader('layout') }
  const look = memoizeLatest((edits: DraftContent['look']): DraftLine[] =>
    [...edits].map(([field, { value, from }]) => ({
      change: { op: 'look', field, value, from },
      origin: { part: 'look' },
    })),
  )
  const map = memoizeLatest((history: MapHistory): DraftLine[] =>
    batchesInForce(history).flatMap(batch =>
      batch
        .filter(change => change.op !== 'holeOrder')
        .map(change => ({ change, origin: { part: isLayerOp(change) ? 'layers' : 'map' } })),
    ),
  )
  const all = memoizeLatest(
    (
      merge: DraftContent['merge'],
      overruled: DraftContent['overruled'],
      ...parts: DraftLine[][]
    ) => {
      const lines = parts.flat()
      if (merge) lines.push({ change: merge, origin: { part: 'merge' } })
      return overruled.size > 0 ? lines.map(line => overruledLine(line, overruled)) : lines
    },
  )

  return (content: DraftContent, labels: CardRowLabels) => {
    const cardLines = card(content.editedCells, content.addedRows, content.removedTees, labels)
    const lines = all(
      content.merge,
      content.overruled,
      cardLines.lines,
      align(content.align),
      slots.terrain(content.slots.terrain),
      slots.layout(content.slots.layout),
      look(content.look),
      map(content.map),
    )
    return { lines: lines as readonly DraftLine[], unnamed: cardLines.unnamed }
  }
}

/** Identifies the line that a conflict was about, whatever value it was compared with. */
export function resolutionKey(change: DraftChange): string {
  if (isSourceEdit(change)) return `map:${ownIdOf(change)}`
  return changeKey({ ...change, from: undefined } as DraftChange)
}

function overruledLine(line: DraftLine, overruled: DraftContent['overruled']): DraftLine {
  // Map edits are compacted first, so that many lines become one.
  if (line.origin.part === 'map') return line
  return { ...line, change: overruledChange(line.change, overruled) }
}

export function overruledChange<Change extends DraftChange>(
  change: Change,
  overruled: DraftContent['overruled'],
): Change {
  const over = overruled.get(resolutionKey(change))
  return over ? { ...change, from: over.from } : change
}

/** Trees that were deleted and planted anew count once, as the new trees. */
const isBulkRemoval = ({ change }: DraftLine) =>
  (change.op === 'tree' || change.op === 'rock') &&
  (change.edit.op === 'removeLaid' || change.edit.op === 'removeTraced')

const isPlanting = (line: DraftLine | undefined) =>
  (line?.change.op === 'tree' || line?.change.op === 'rock') && line.change.edit.op === 'add'

/** Changes with the same key count as one, such as all values that a slider passed. */
export function elementKey({ change }: DraftLine): string | null {
  if (change.op !== 'tree' && change.op !== 'rock') return waterKey(change)
  const { edit } = change
  const name =
    ('id' in edit && edit.id) || ('areaId' in edit && edit.areaId) || ('ref' in edit && edit.ref)
  return name ? `${change.op}:${name}` : null
}

/** How many changes the lines are to a player, without those to the map's shapes. */
export function countLines(lines: readonly DraftLine[]): number {
  const counted = lines.filter(({ origin }) => origin.part !== 'map')
  const has = (op: DraftChange['op']) => Number(counted.some(({ change }) => change.op === op))
  const others = counted.filter(
    ({ change }) => change.op !== 'groundBlock' && change.op !== 'shapeSetting',
  )
  let count = has('groundBlock') + has('shapeSetting')
  const elements = new Map<string, { added: boolean; removed: boolean }>()
  for (const [index, line] of others.entries()) {
    const key = isBulkRemoval(line) ? null : elementKey(line)
    if (key === null) {
      if (!isBulkRemoval(line) || !isPlanting(others[index + 1])) count++
      continue
    }
    const op = 'edit' in line.change ? line.change.edit.op : null
    const element = elements.get(key) ?? { added: false, removed: false }
    if (op === 'add') element.added = true
    if (op === 'remove') element.removed = true
    elements.set(key, element)
  }
  return count + [...elements.values()].filter(({ added, removed }) => !(added && removed)).length
}

export const mapEditsOf = (map: MapHistory): SourceEdit[][] =>
  batchesInForce(map)
    .map(batch => batch.filter(isSourceEdit))
    .filter(batch => batch.length > 0)

export const unnamedTeeText = 'A tee you started has no name: name it or take it off.'

const unnamedClubText = 'The new club has no name: name it, or pick another club.'

/**
 * Says what keeps a draft from being submitted. `builtFootprint` is the one of the draft's footprints
 * that is known to have terrain; only the launcher builds terrain.
 */
export function draftBlockers(
  content: DraftContent,
  unnamed: number,
  builtFootprint: CanvasChange | null,
  isLauncher: boolean,
  teeNames: DraftRowLabels['teeNames'],
  layouts: readonly HoleLayout[] = [],
): string[] {
  const { slots, editedCells } = content
  const footprint = slots.terrain.find(change => change.op === 'canvas')
  const isUnbuilt = footprint && isFootprintUnbuilt(footprint, builtFootprint)
  const several = `${unnamed} tees you started have no name: name them or take them off.`
  const texts = [
    isUnbuilt ? unbuiltFootprint[isLauncher ? 'launcher' : 'web'] : null,
    unnamed > 0 ? (unnamed === 1 ? unnamedTeeText : several) : null,
    isNewClubUnnamed(editedCells) ? unnamedClubText : null,
    duplicateTeeNameMessage(content, teeNames),
    duplicatePinDayMessage(layouts, slots.layout),
  ]
  return texts.filter(text => text !== null)
}
