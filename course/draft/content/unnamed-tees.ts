/** Tees without a name are in no list of changes: only the page that they were begun on has them. */

import type { TeeCells } from '../card/card-drafts-from-changes'
import { type CardDrafts, draftedTeeName } from '../card/card-rows'
import { cardDraftKey, freeTeeRows, isOfNewTee } from '../changes/card-draft-keys'
import type { DraftContent } from './draft-content'

/** Stored on players' machines under these names. */
export type UnnamedTees = { drafts: CardDrafts; addedRows: readonly string[] }

/** Null when each has a name. */
export function unnamedTeesOf({ editedCells, addedRows }: TeeCells): UnnamedTees | null {
  const rows = addedRows.filter(row => !draftedTeeName(editedCells, row))
  const cells = [...editedCells].filter(([, { rowId }]) => rows.some(row => isOfNewTee(row, rowId)))
  return rows.length > 0 ? { addedRows: rows, drafts: new Map(cells) } : null
}

/** The draft with the tees that were begun in the other one, after its own. */
export function withUnnamedTees(content: DraftContent, unnamed: UnnamedTees | null): DraftContent {
  if (!unnamed) return content
  const { drafts, addedRows } = unnamed
  const cells = new Map(content.editedCells)
  const free = freeTeeRows([...content.addedRows, ...addedRows])
  const rows = addedRows.map(row => {
    const next = content.addedRows.includes(row) ? free() : row
    for (const draft of drafts.values()) {
      if (!isOfNewTee(row, draft.rowId)) continue
      const moved = { ...draft, rowId: next + draft.rowId.slice(row.length) }
      cells.set(cardDraftKey(moved), moved)
    }
    return next
  })
  return { ...content, editedCells: cells, addedRows: [...content.addedRows, ...rows] }
}
