import { newTeeRef } from '../../../course/draft/card-draft-keys'
import type { CourseDraft } from '../../draft/course-draft'
import { sayJustAdded } from '../../draft/say-just-added'
import { nextAddedRow } from './tee-list'

/** Its row in the draft. */
export function addTee({
  addedRows,
  unread,
  setAddedRows,
}: Pick<CourseDraft, 'addedRows' | 'unread' | 'setAddedRows'>): string {
  // Those that were submitted keep theirs until the card is read.
  const submitted = unread.flatMap(({ content }) => content.addedRows)
  const id = newTeeRef(nextAddedRow([...submitted, ...addedRows]))
  setAddedRows([...addedRows, id])
  return id
}

/** Takes back a tee that the draft has added, with all that was filled in of it. */
export function discardTee(
  {
    drafts,
    addedRows,
    drop,
    setAddedRows,
  }: Pick<CourseDraft, 'drafts' | 'addedRows' | 'drop' | 'setAddedRows'>,
  teeId: string,
) {
  if (!addedRows.includes(teeId)) return sayJustAdded()
  setAddedRows(addedRows.filter(id => id !== teeId))
  const isOwn = (rowId: string) => rowId === teeId || rowId.startsWith(`${teeId}/`)
  drop(...[...drafts].flatMap(([key, { rowId }]) => (isOwn(rowId) ? key : [])))
}
