import type { EventTier } from '../../../server/types/tournaments'

/** With the points of the winner. */
export const eventTierOptions: { value: EventTier; label: string }[] = [
  { value: 'major', label: 'Major (750)' },
  { value: 'standard', label: 'Standard (500)' },
  { value: 'side', label: 'Side (300)' },
]

/** The build of its course that publishing has pinned. */
export const buildText = (courseVersionId: string | null | undefined): string =>
  courseVersionId ? ` · build ${courseVersionId.slice(0, 8)}` : ''
