import {
  createContext,
  useCallback,
  useContext,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { sameEntries } from '../frame/use-same-record'
import { type CourseDraft, detachedDraft } from './course-draft'

/** The draft of the course whose pages these are, outside React's rendering. */
export type DraftSource = { read(): CourseDraft; subscribe(listener: () => void): () => void }

export const DraftContext = createContext<DraftSource | null>(null)

/**
 * What `select` takes from the open course's draft. The component renders again only when that
 * changes: take the few members that are shown, also several in a record or list.
 */
export function useDraft<Selected>(select: (draft: CourseDraft) => Selected): Selected {
  const course = useContext(DraftContext)
  const [detached] = useState(() => (course ? null : createDetached()))
  const source = course ?? detached ?? createDetached()
  const last = useRef<{ selected: Selected } | null>(null)
  const read = useCallback(() => {
    const selected = select(source.read())
    if (!last.current || !sameEntries(last.current.selected, selected)) last.current = { selected }
    return last.current.selected
  }, [source, select])
  return useSyncExternalStore(source.subscribe, read)
}

const everything = (draft: CourseDraft) => draft

/** The whole draft, for pages that show most of it. */
export const useCourseDraft = (): CourseDraft => useDraft(everything)

function createDetached(): DraftSource {
  const listeners = new Set<() => void>()
  let draft = detachedDraft(next => {
    draft = next
    for (const listener of listeners) listener()
  })
  return {
    read: () => draft,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
