/** What a course maker can change about a published version, in words. */

export type VersionChange = 'activate' | 'deactivate' | 'delete'

type Words = {
  title: (label: string) => string
  words: (label: string) => string
  /** For the active version. */
  warning?: string
  confirm: string
  working: string
  /** When the failure says nothing itself: above the table, and in the dialog. */
  failed: string
  failedHere: string
}

export const versionChanges: Record<VersionChange, Words> = {
  activate: {
    title: label => `Activate ${label}?`,
    words: () => 'This version will be published to the public as the current downloadable build.',
    confirm: 'Activate',
    working: 'Activating...',
    failed: 'Failed to set active version.',
    failedHere: 'Failed to activate version.',
  },
  deactivate: {
    title: label => `Deactivate ${label}?`,
    words: () =>
      'This will unpublish the course from the public until a new active version is set.',
    confirm: 'Deactivate',
    working: 'Deactivating...',
    failed: 'Failed to deactivate version.',
    failedHere: 'Failed to deactivate version.',
  },
  delete: {
    title: () => 'Delete Version',
    words: label => `Delete ${label}?`,
    warning:
      'This version is currently active. Deleting it will unpublish this course until another version is activated or uploaded.',
    confirm: 'Delete',
    working: 'Deleting...',
    failed: 'Failed to delete version.',
    failedHere: 'Failed to delete package version.',
  },
}
