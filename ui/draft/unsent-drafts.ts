/** Holds on this machine what a closed page could not save any more. */
import { isPlainObject, parseJson } from '../../course/catalogs/json-value'
import type { UnsentDraft } from './draft-saver'

export type UnsentDrafts = ReturnType<typeof unsentDraftOf>

export function unsentDraftOf(userId: string, courseId: string) {
  const key = `teskgolf.unsentDraft.${userId}.${courseId.toLowerCase()}`
  return {
    read(): UnsentDraft | null {
      try {
        const stored = parseJson(localStorage.getItem(key))
        return isPlainObject(stored) ? (stored as UnsentDraft) : null
      } catch {
        return null
      }
    },
    write(draft: UnsentDraft | null) {
      try {
        if (draft) localStorage.setItem(key, JSON.stringify(draft))
        else localStorage.removeItem(key)
      } catch {
        // Full or blocked. An older one would bring back an older draft.
        try {
          localStorage.removeItem(key)
        } catch {}
      }
    },
  }
}
