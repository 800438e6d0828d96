import { useMemo } from 'react'
import type { DraftContent } from '../../course/draft/content/draft-content'
import { submittedSince } from './draft-state'
import { useDraft } from './use-draft'

/** Lists, maps and records of edits, with the later ones in force. */
export function laidOver<Part>(before: Part, after: Part): Part {
  if (Array.isArray(before) && Array.isArray(after)) return [...before, ...after] as Part
  if (before instanceof Map && after instanceof Map) return new Map([...before, ...after]) as Part
  if (!isRecord(before) || !isRecord(after)) return after ?? before
  const names = Object.keys({ ...before, ...after }) as (keyof Part)[]
  return Object.fromEntries(names.map(name => [name, laidOver(before[name], after[name])])) as Part
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Map)

/** What was submitted after a page has read this of the course, the oldest first. */
export function useUnread(readAt: number): readonly DraftContent[] {
  const unreadSubmits = useDraft(draft => draft.unreadSubmits)
  return useMemo(() => submittedSince(unreadSubmits, readAt), [unreadSubmits, readAt])
}

/**
 * A part of the draft as a page shows it. What was submitted stays in sight, under later edits, until
 * the page has read the course with it: `readAt` is when it last read what the part is laid over.
 */
export function useWithSubmitted<Part>(
  part: Part,
  partOf: (content: DraftContent) => Part,
  readAt: number,
  join: (before: Part, after: Part) => Part = laidOver,
): Part {
  const unread = useUnread(readAt)
  return useMemo(
    () => [...unread.map(partOf), part].reduce((before, after) => join(before, after)),
    [unread, part, partOf, join],
  )
}
