/**
 * The map editor shows an edit at once, without waiting for a document. If the draft refuses the edit, or has
 * the same shapes after it as before, no new document comes. The editor then has to take its last one again.
 */
export function createEditReturns() {
  let isAhead = false
  let given: unknown
  return {
    /** The editor shows an edit that no document has brought yet. */
    markEditorAhead() {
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
