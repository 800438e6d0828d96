import type {
  ReleaseNote,
  ReleaseNoteProduct,
  ReleaseNoteRecord,
  ReleaseNoteTag,
} from '../../../server/types/release-notes'
import { releaseDay } from '../../frame/announcements/release-date'
import type { BadgeTone } from '../../kit/badge'

export const productLabels = {
  game: 'Game',
  builder: 'Plotwright',
} as const satisfies Record<ReleaseNoteProduct, string>

export const tagLooks = {
  new: { label: 'New', tone: 'accent' },
  fix: { label: 'Fix', tone: 'warning' },
  improved: { label: 'Improved', tone: 'success' },
} as const satisfies Record<ReleaseNoteTag, { label: string; tone: BadgeTone }>

export type ReleaseNoteForm = {
  product: ReleaseNoteProduct
  version: string
  tag: ReleaseNoteTag
  title: string
  body: string
  sortOrder: string
  /** Only an existing note has one. */
  releasedAt: string
}

export const newReleaseNote: ReleaseNoteForm = {
  product: 'game',
  version: '',
  tag: 'new',
  title: '',
  body: '',
  sortOrder: '0',
  releasedAt: '',
}

export const releaseNoteToForm = (note: ReleaseNote): ReleaseNoteForm => ({
  ...note,
  body: note.body ?? '',
  sortOrder: String(note.sortOrder),
  releasedAt: releaseDay(note.releasedAt ?? ''),
})

export type FormErrors<Form> = Partial<Record<keyof Form, string>>

export function validateReleaseNote({
  version,
  title,
  body,
  sortOrder,
}: ReleaseNoteForm): FormErrors<ReleaseNoteForm> {
  const errors: FormErrors<ReleaseNoteForm> = {}
  if (!version.trim()) errors.version = 'Version is required.'
  else if (version.length > 32) errors.version = 'Version must be 32 characters or less.'

  if (!title.trim()) errors.title = 'Title is required.'
  else if (title.length > 255) errors.title = 'Title must be 255 characters or less.'

  if (body.length > 4000) errors.body = 'Body must be 4000 characters or less.'

  const order = Number(sortOrder)
  if (!Number.isInteger(order) || order < 0) {
    errors.sortOrder = 'Sort order must be 0 or greater.'
  }
  return errors
}

/** What edits make of the stored note, or of a new one. */
export function releaseNoteRecord(
  edits: Partial<ReleaseNoteForm>,
  stored?: ReleaseNote,
): ReleaseNoteRecord {
  const form = { ...(stored ? releaseNoteToForm(stored) : newReleaseNote), ...edits }
  return {
    product: form.product,
    version: form.version.trim(),
    tag: form.tag,
    title: form.title.trim(),
    body: form.body.trim() || null,
    sortOrder: Number(form.sortOrder),
  }
}
