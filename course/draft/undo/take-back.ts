/** Takes one line out of a draft, with all that it was made from. */
import { isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { noSources } from '../../sources/document/sources-update'
import { type CardDraft, draftedTeeName } from '../card/card-rows'
import {
  backNineAddedField,
  isNewHoleRef,
  isOfNewTee,
  newClubRowId,
  parseNewYardageRef,
} from '../changes/card-draft-keys'
import { isLayerOp, isSourceEdit } from '../changes/change-keys'
import type { DraftChange, DraftLine } from '../changes/draft-change'
import { type PinFields, withoutSuccessor } from '../changes/layout-ops'
import { type MapHistory, withoutMapChanges } from '../changes/map-history'
import {
  type DraftContent,
  withCanopyOffset,
  withMap,
  withOverlayOffset,
  withoutKeys,
  withoutSlotChange,
  withPart,
  withSlot,
  withSurveyOffset,
  withTeeRemoved,
} from '../content/draft-content'
import { mapEditsOf, resolutionKey } from '../content/draft-lines'
import { mapOpSubjects, subjectsTouchedBy } from '../shapes/map-edit-subjects'

export function withoutLine(
  content: DraftContent,
  { change, origin }: DraftLine,
  sources: PreparedSources | null,
): DraftContent {
  switch (origin.part) {
    case 'card':
      return withoutCardLine(content, { change, origin })
    case 'align':
      if (change.op === 'surveyOffset') return withSurveyOffset(content, null, sources)
      if (change.op === 'canopyOffset') return withCanopyOffset(content, null)
      return change.op === 'overlayOffset'
        ? withOverlayOffset(content, change.overlay, null)
        : content
    case 'look':
      return change.op === 'look'
        ? withPart(content, 'look', withoutKeys(content.look, [change.field]))
        : content
    case 'merge':
      return withPart(content, 'merge', null)
    case 'slot':
      return change.op === 'holeOrder'
        ? withMap(
            content,
            withoutMapChanges(content.map, ({ op }) => op === 'holeOrder'),
          )
        : withoutSlotChange(
            withSlot(content, 'layout', withoutSuccessor(content.slots.layout, change)),
            origin.slot,
            origin.key,
          )
    case 'layers':
    case 'map':
      return withoutLines(content, [{ change, origin }], sources)
  }
}

/** The map is gone through once, however many lines are taken out of it. */
export function withoutLines(
  content: DraftContent,
  lines: readonly DraftLine[],
  sources: PreparedSources | null,
): DraftContent {
  const isOf = (part: DraftLine['origin']['part']) => (line: DraftLine) => line.origin.part === part
  const edits = lines
    .filter(isOf('map'))
    .flatMap(({ change }) => (isSourceEdit(change) ? change : []))
  const layers = new Set(lines.filter(isOf('layers')).map(({ change }) => resolutionKey(change)))
  let { map } = content
  if (edits.length > 0) map = withoutTouched(map, sources ?? noSources, edits)
  if (layers.size > 0) {
    map = withoutMapChanges(map, other => isLayerOp(other) && layers.has(resolutionKey(other)))
  }
  return withoutGoneTargets(
    lines
      .filter(({ origin }) => origin.part !== 'map' && origin.part !== 'layers')
      .reduce((rest, line) => withoutLine(rest, line, sources), withMap(content, map)),
  )
}

/**
 * With what was drawn in the place of the shapes that these lines take away, and with the others that it took the
 * place of: the parts of a shape that was split stand and fall with its removal.
 */
export function withGestures(
  lines: readonly DraftLine[],
  all: readonly DraftLine[],
): readonly DraftLine[] {
  const replacedBy = ({ change }: DraftLine) => (change.op === 'add' && change.insteadOf) || []
  const removed = new Set(
    lines.flatMap(line => (line.change.op === 'remove' ? line.change.unitId : replacedBy(line))),
  )
  const drawn = all.filter(line => replacedBy(line).some(id => removed.has(id)))
  const replaced = new Set(drawn.flatMap(replacedBy))
  const isReplaced = ({ change }: DraftLine) =>
    change.op === 'remove' && replaced.has(change.unitId)
  return [...lines, ...drawn, ...all.filter(isReplaced)]
}

/** Tees that were to play to a pin of the draft do so no more once it is taken out. */
export function withoutGoneTargets(content: DraftContent): DraftContent {
  const { layout } = content.slots
  const pins = new Set(layout.map(change => (change.op === 'layoutAdd' ? change.ref : null)))
  const isGone = ({ target }: PinFields) => !!target?.startsWith('new:') && !pins.has(target)
  const left = layout.flatMap((change): DraftChange | readonly DraftChange[] => {
    if (change.op === 'layoutRetag') return isGone(change) ? [] : change
    if (change.op === 'layoutAdd' && isGone(change)) return { ...change, target: undefined }
    if (change.op !== 'layoutMove' || !change.retag || !isGone(change.retag)) return change
    return { ...change, retag: undefined }
  })
  return withSlot(content, 'layout', left)
}

/** Whether a line can be taken out of the draft without others that it belongs with. */
export function isTakenBackAlone({ change, origin }: DraftLine): boolean {
  switch (origin.part) {
    case 'card':
      return origin.key !== undefined || change.op === 'removeTee'
    case 'map':
    case 'layers':
      return false
    default:
      return true
  }
}

/**
 * Without everything that was done to the shapes of these edits. An edit that is submitted stands
 * for many gestures, so that it is found by its shape.
 */
export function withoutTouched(
  map: MapHistory,
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): MapHistory {
  const batches = mapEditsOf(map)
  return withoutMapSubjects(map, sources, subjectsTouchedBy(sources, batches, edits))
}

/** Layer changes and the hole order stay in the gestures they belong to. */
export function withoutMapSubjects(
  map: MapHistory,
  sources: PreparedSources,
  subjects: Iterable<string>,
): MapHistory {
  const gone = new Set(subjects)
  const edits = mapEditsOf(map).flat()
  const table = mapOpSubjects(sources, edits)
  const isGone = (_: SourceEdit, index: number) => gone.has(table.subjects[index]!)
  const drawn = edits.filter(isGone).flatMap(edit => (edit.op === 'add' ? edit.pointLists : []))
  const outlines = new Set<unknown>(drawn.map(({ id }) => id))
  // What is set for a drawn shape goes with it.
  for (const [index, edit] of edits.entries()) {
    const { shape } = edit.op === 'add' && isGroundSetting(edit.value) ? edit.value : {}
    if (outlines.has(shape)) gone.add(table.subjects[index]!)
  }
  const dropped = new Set<object>(edits.filter(isGone))
  return withoutMapChanges(map, change => dropped.has(change))
}

function withoutCardLine(content: DraftContent, { change, origin }: DraftLine): DraftContent {
  const withoutCells = (isGone: (draft: CardDraft) => boolean) => {
    const kept = [...content.editedCells].filter(([, draft]) => !isGone(draft))
    return withPart(content, 'editedCells', new Map(kept))
  }
  if (origin.part === 'card' && origin.key) {
    return withPart(content, 'editedCells', withoutKeys(content.editedCells, [origin.key]))
  }
  switch (change.op) {
    case 'removeTee':
      return withTeeRemoved(content, change.name, false)
    case 'addClub':
      return withoutCells(({ rowId, value }) => rowId === newClubRowId || value === newClubRowId)
    case 'addHoles':
      return withoutCells(({ rowId }) => isNewHoleRef(rowId) || rowId === backNineAddedField.rowId)
    case 'addYardages':
      return withoutCells(({ rowId }) => parseNewYardageRef(rowId)?.teeId === change.teeId)
    case 'addTee': {
      const row = content.addedRows.find(
        id => draftedTeeName(content.editedCells, id) === change.name,
      )
      const addedRows = content.addedRows.filter(id => id !== row)
      const isOwn = ({ rowId }: CardDraft) => row !== undefined && isOfNewTee(row, rowId)
      return withPart(withoutCells(isOwn), 'addedRows', addedRows)
    }
    default:
      return content
  }
}
