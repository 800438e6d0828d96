/** What a player does with the draft as a whole. */
import { type DraftItem, isTakeable } from '../../course/draft/list/draft-groups'
import type { Gesture } from '../gesture'
import { undoneParts } from '../player'

export const draftGestures: Record<string, Gesture> = {
  undo({ studio, editor }, pick) {
    const parts = pick(undoneParts.filter(parts => studio.draft().undoes(parts)))
    if (parts) studio.draft().undo(parts)
    editor.renew()
  },
  redo({ studio, editor }, pick) {
    const parts = pick(undoneParts.filter(parts => studio.draft().redoes(parts)))
    if (parts) studio.draft().redo(parts)
    editor.renew()
  },
  submit: ({ submit }, pick) => submit(pick([true, true, false]), pick(['mine', 'theirs'])),
  read: ({ readOn }) => readOn(),
  'take out': ({ takeOut, listed, editor }, pick) => {
    const isAnyNew = listed().some(({ text }) => text === 'Added')
    // Edges that lie as close as those of a shape and its parts are fitted together.
    const canReturn = ({ text }: DraftItem) => text !== 'Deleted' || !isAnyNew
    takeOut(pick(listed().filter(isTakeable).filter(canReturn)))
    editor.renew()
  },
  reload: ({ reload }) => reload(),
}
