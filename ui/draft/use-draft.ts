import { createContext, useCallback, useContext, useRef, useSyncExternalStore } from 'react'
import { sameEntries } from '../frame/use-same-record'
import type { CourseDraft } from './course-draft'

/** The draft of the course whose pages these are, outside React's rendering. */
export type DraftSource = { read(): CourseDraft; subscribe(listener: () => void): () => void }

export const DraftContext = createContext<DraftSource | null>(null)

/** For what reads the draft later than it is drawn. */
export function useDraftSource(): DraftSource {
  const source = useContext(DraftContext)
  if (!source) throw new Error('Only pages of an open course have a draft')
  return source
}

/**
 * What `select` takes from the open course's draft. The component renders again only when that
 * changes: take the few members that are shown, also several in a record or list.
 */
export function useDraft<Selected>(select: (draft: CourseDraft) => Selected): Selected {
  const source = useDraftSource()
  const last = useRef<{ selected: Selected } | null>(null)
  const read = useCallback(() => {
    const selected = select(source.read())
    if (!last.current || !sameEntries(last.current.selected, selected)) last.current = { selected }
    return last.current.selected
  }, [source, select])
  return useSyncExternalStore(source.subscribe, read)
}
