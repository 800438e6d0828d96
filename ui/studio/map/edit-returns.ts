/**
 * The map editor shows an edit at once, and hears of an undo by the document that follows. When the
 * draft has the same shapes before and after, or refuses the edit, no other comes: the last must return.
 */
export function createEditReturns() {
  let isAhead = false
  let given: unknown
  return {
    /** The editor shows an edit that no document has brought yet. */
    isEdited() {
      isAhead = true
    },
    /** Told of every document that the editor is given, and when the shapes have caught up. */
    mustReturn(document: unknown, isUpToDate: boolean): boolean {
      const isNew = document !== given
      given = document
      if (!isUpToDate) return false
      const mustReturn = isAhead && !isNew
      isAhead = false
      return mustReturn
    },
  }
}
