import type { DeepRoughLabel, LabelStatus } from '../../../server/types/deep-rough-labels'
import type { BadgeTone } from '../../kit/badge'

export const labelStatusNames = {
  draft: { label: 'Draft', tone: 'warning' },
  reviewed: { label: 'Reviewed', tone: 'success' },
} as const satisfies Record<LabelStatus, { label: string; tone: BadgeTone }>

export const formatLabelDate = (time: string | null | undefined): string =>
  time
    ? new Date(time).toLocaleDateString('en-US', {
        month: 'short',
        day: 'numeric',
        year: 'numeric',
      })
    : 'never'

export const labelGuidePath = (courseId: string): string =>
  `/app/play/courses/${encodeURIComponent(courseId)}/guide/golf`

export function labelSummary(label: DeepRoughLabel): string {
  const { pieces, areaHa, confidence, importedAt, status, reviewedAt, reviewedBy } = label
  return [
    `${pieces} piece${pieces === 1 ? '' : 's'}`,
    `${areaHa.toFixed(1)} ha`,
    confidence && `${confidence} confidence`,
    `drafted ${formatLabelDate(importedAt)}`,
    status === 'reviewed' &&
      `reviewed ${formatLabelDate(reviewedAt)}${reviewedBy ? ` by ${reviewedBy}` : ''}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

const uuid = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** What the form of a new label course sends; null while it can't be sent. */
export function labelCourseRecord(courseId: string, world: string) {
  const sourceCourseId = courseId.trim()
  const digits = world.trim()
  if (!uuid.test(sourceCourseId) || !/^\d*$/.test(digits)) return null
  return { sourceCourseId, datasetWorld: digits ? Number(digits) : null }
}
