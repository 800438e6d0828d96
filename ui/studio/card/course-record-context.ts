import { createContext, useContext, useEffect } from 'react'
import type { CardDrafts } from '../../../course/draft/card/card-rows'
import type { CardCell } from '../../../course/draft/content/draft-content'
import type { PendingCells } from './record-cells'

/** What every field of a course's record reads and writes. */
export type CourseRecord = {
  editedCells: CardDrafts
  pendingFor: PendingCells
  /** `from` is what the server holds. */
  setDraft(cell: CardCell, from: CardCell['value']): void
  /** Keeps the step to do until the function that it gives is called. */
  hold(reason: string): () => void
}

export const CourseRecordContext = createContext<CourseRecord | null>(null)

export function useCourseRecord(): CourseRecord {
  const record = useContext(CourseRecordContext)
  if (!record) throw new Error('This belongs inside a course record')
  return record
}

/** The step is not done while a field shows something that is no value of its cell. */
export function useStepBlocker(reason: string | null) {
  const hold = useContext(CourseRecordContext)?.hold
  useEffect(() => (reason === null ? undefined : hold?.(reason)), [hold, reason])
}
