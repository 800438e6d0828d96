/** Tees without a name are in no list of changes: only the page that they were begun on has them. */
import { cardDraftKey, newTeeRef } from './card-draft-keys'
import { draftedTeeName } from './card-rows'
import type { DraftContent } from './draft-content'

/** The draft with the tees that were begun in the other one, after its own. */
export function withUnnamedTees(
  content: DraftContent,
  { drafts, addedRows }: Pick<DraftContent, 'drafts' | 'addedRows'>,
): DraftContent {
  const unnamed = addedRows.filter(row => !draftedTeeName(drafts, row))
  if (unnamed.length === 0) return content
  const cells = new Map(content.drafts)
  const rows = unnamed.map((row, index) => {
    const next = newTeeRef(content.addedRows.length + index + 1)
    for (const draft of drafts.values()) {
      if (draft.rowId !== row && !draft.rowId.startsWith(`${row}/`)) continue
      const moved = { ...draft, rowId: next + draft.rowId.slice(row.length) }
      cells.set(cardDraftKey(moved), moved)
    }
    return next
  })
  return { ...content, drafts: cells, addedRows: [...content.addedRows, ...rows] }
}
