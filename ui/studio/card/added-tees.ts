import { isOfNewTee, newTeeRef } from '../../../course/draft/changes/card-draft-keys'
import type { CourseDraft } from '../../draft/course-draft'
import { nextAddedRow } from './tee-list'

/** Its row in the draft. */
export function addTee({
  addedRows,
  setAddedRows,
}: Pick<CourseDraft, 'addedRows' | 'setAddedRows'>): string {
  const id = newTeeRef(nextAddedRow(addedRows))
  setAddedRows([...addedRows, id])
  return id
}

/** Takes back a tee that the draft has added, with all that was filled in of it. */
export function discardTee(
  {
    editedCells,
    addedRows,
    drop,
    setAddedRows,
  }: Pick<CourseDraft, 'editedCells' | 'addedRows' | 'drop' | 'setAddedRows'>,
  teeId: string,
) {
  setAddedRows(addedRows.filter(id => id !== teeId))
  drop(...[...editedCells].flatMap(([key, { rowId }]) => (isOfNewTee(teeId, rowId) ? key : [])))
}
