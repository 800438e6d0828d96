/** Rewrites the edits of a draft to suit the card that the page has. */
import { cardChanges } from '../card/card-changes'
import { cardDraftsFromChanges } from '../card/card-drafts-from-changes'
import { cardRowLabels, type StoredCard } from '../card/card-rows'
import { isCardChange } from '../changes/change-keys'
import type { DraftList } from '../content/draft-lists'
import type { DraftLists } from './merge-drafts'

/**
 * A new hole's par is a cell of the card once the hole is on it. Without this, who has read the card sooner would
 * seem to have changed the par.
 */
export function inWordsOfCard(
  lists: DraftLists,
  card: StoredCard | null,
  courseId: string,
): DraftLists {
  const reworded = (list: DraftList): DraftList => {
    const changes = list.filter(isCardChange)
    if (!card || changes.length === 0) return list
    const cells = cardDraftsFromChanges(changes, card, courseId)
    const labels = cardRowLabels(card, cells.editedCells, cells.addedRows)
    const said = cardChanges({ ...cells, labels }).changes.map(({ change }) => change)
    return [...said, ...list.filter(change => !isCardChange(change))]
  }
  return lists.map(reworded)
}
