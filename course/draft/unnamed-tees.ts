/** Tees without a name are in no list of changes: only the page that they were begun on has them. */
import { cardDraftKey, freeTeeRows } from './card-draft-keys'
import type { TeeCells } from './card-drafts-from-changes'
import { draftedTeeName } from './card-rows'
import type { DraftContent } from './draft-content'

/** Null when each has a name. */
export function unnamedTeesOf({ drafts, addedRows }: TeeCells): TeeCells | null {
  const rows = addedRows.filter(row => !draftedTeeName(drafts, row))
  const cells = [...drafts].filter(([, { rowId }]) => rows.some(row => isOf(row, rowId)))
  return rows.length > 0 ? { addedRows: rows, drafts: new Map(cells) } : null
}

const isOf = (row: string, rowId: string) => rowId === row || rowId.startsWith(`${row}/`)

/** The draft with the tees that were begun in the other one, after its own. */
export function withUnnamedTees(
  content: DraftContent,
  { drafts, addedRows }: TeeCells,
): DraftContent {
  const unnamed = addedRows.filter(row => !draftedTeeName(drafts, row))
  if (unnamed.length === 0) return content
  const cells = new Map(content.drafts)
  const free = freeTeeRows([...content.addedRows, ...unnamed])
  const rows = unnamed.map(row => {
    const next = content.addedRows.includes(row) ? free() : row
    for (const draft of drafts.values()) {
      if (!isOf(row, draft.rowId)) continue
      const moved = { ...draft, rowId: next + draft.rowId.slice(row.length) }
      cells.set(cardDraftKey(moved), moved)
    }
    return next
  })
  return { ...content, drafts: cells, addedRows: [...content.addedRows, ...rows] }
}
