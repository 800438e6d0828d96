import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useRef } from 'react'
import { isSame } from '../../../course/basics/is-same'
import type { ReleaseNote } from '../../../server/types/release-notes'
import { formatReleaseDate } from '../../frame/announcements/release-date'
import { releaseNotesApi } from '../../frame/api/server'
import { rebaseForm } from '../../frame/rebase-form'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { TextAreaField, TextField } from '../../kit/text-field'
import admin from '../shared/admin.module.css'
import { ChoiceField, optionsOf } from '../shared/choice'
import { latestOf } from '../shared/latest-of'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { ContentForm, ContentRow, ContentSection, type EditorLife } from './content-section'
import {
  newReleaseNote,
  productLabels,
  type ReleaseNoteForm,
  releaseNoteRecord,
  releaseNoteToForm,
  tagLooks,
  validateReleaseNote,
} from './release-note-form'
import { type CheckedForm, useCheckedForm } from './use-checked-form'

type NoteEdits = Partial<ReleaseNoteForm>

const stale = [['releaseNotes']]
const addKey = ['releaseNotes', 'add']
const addLabels = ['Add note', 'Adding…'] as const
const productOptions = optionsOf(productLabels)
const tagOptions = Object.entries(tagLooks).map(([value, { label }]) => ({ value, label }))

const TagBadge = ({ tag }: Pick<ReleaseNote, 'tag'>) => (
  <Badge tone={tagLooks[tag]?.tone} className={admin.badge}>
    {tagLooks[tag]?.label ?? tag}
  </Badge>
)

const useReleaseNotes = () =>
  useQuery({ queryKey: ['releaseNotes', 'all'], queryFn: () => releaseNotesApi.list('all') })

function useFindNewNote() {
  const notes = useReleaseNotes()
  return (edits: NoteEdits, stored?: ReleaseNote) => {
    const { product, version, title } = releaseNoteRecord(edits, stored)
    return refetchAndFindNew(
      notes,
      data => data.notes,
      one => one.product === product && one.version === version && one.title === title,
    )
  }
}

export function ReleaseNotesSection() {
  const notes = useReleaseNotes()
  return (
    <ContentSection
      title="Release notes"
      description="Shown in the desktop launcher, grouped by version (newest first). Notes sharing a version are ordered by sort order. Game notes appear on the Play page, Plotwright notes under the course list — the two products version independently."
      form={<AddReleaseNote />}
      items={notes.data?.notes}
      read={notes}
      emptyText="No release notes yet."
      row={(note, edit) => <ReleaseNoteRow note={note} onEdit={edit} />}
      editor={(note, life) => <EditReleaseNote note={note} {...life} />}
    />
  )
}

function AddReleaseNote() {
  const fields = useCheckedForm(addKey, newReleaseNote, validateReleaseNote)
  const title = useRef<HTMLInputElement>(null)
  const add = useWrite({
    mutationKey: addKey,
    toast: ['Release note', 'added'],
    write: (edits: NoteEdits) => releaseNotesApi.create(releaseNoteRecord(edits)),
    findMade: useFindNewNote(),
    stale,
    onSaved(sent) {
      fields.setEdits(now => rebaseForm(now, sent, { ...sent, title: '', body: '' }))
      title.current?.focus()
    },
  })
  const isHalfFilled = Boolean(fields.form.title.trim() || fields.form.body.trim())
  return (
    <ContentForm {...{ fields, isHalfFilled }} saving={add} labels={addLabels}>
      <ReleaseNoteFields {...fields} titleRef={title} />
    </ContentForm>
  )
}

type FieldsProps = CheckedForm<ReleaseNoteForm> & {
  titleRef?: React.Ref<HTMLInputElement>
  children?: ReactNode
}

function ReleaseNoteFields({ field, titleRef, children }: FieldsProps) {
  return (
    <div className={admin.fields}>
      <ChoiceField label="Product" options={productOptions} {...field('product')} />
      <TextField label="Version *" placeholder="v0.2.2" {...field('version')} />
      <ChoiceField label="Tag" options={tagOptions} {...field('tag')} />
      <TextField label="Sort order" type="number" min={0} {...field('sortOrder')} />
      <TextField label="Title *" className={admin.wide} ref={titleRef} {...field('title')} />
      <TextAreaField label="Body" className={admin.wide} rows={2} {...field('body')} />
      {children}
    </div>
  )
}

function ReleaseNoteRow({ note, onEdit }: { note: ReleaseNote; onEdit: () => void }) {
  return (
    <ContentRow remove={() => releaseNotesApi.remove(note.id)} stale={stale} onEdit={onEdit}>
      <span className={admin.muted}>{productLabels[note.product]}</span>
      <span className={admin.code}>{note.version}</span>
      <TagBadge tag={note.tag} />
      <span className={admin.cutBefore} title={note.title}>
        <span>{note.title}</span>
        {note.releasedAt && (
          <span className={admin.muted}> · {formatReleaseDate(note.releasedAt)}</span>
        )}
      </span>
    </ContentRow>
  )
}

function EditReleaseNote({ note, isGone, onDone }: { note: ReleaseNote } & EditorLife) {
  const stored = releaseNoteToForm(note)
  const saveKey = ['releaseNotes', 'save', note.id]
  const fields = useCheckedForm(saveKey, stored, validateReleaseNote)
  const findNewNote = useFindNewNote()
  const save = useWrite({
    mutationKey: saveKey,
    toast: ['Release note', 'saved'],
    async write(edits: NoteEdits) {
      if (isGone) return releaseNotesApi.create(releaseNoteRecord(edits, note))
      const { notes = [] } = await releaseNotesApi.list('all')
      const now = latestOf(notes, note)
      const { releasedAt } = { ...releaseNoteToForm(now), ...edits }
      const record = { ...releaseNoteRecord(edits, now), releasedAt: releasedAt || null }
      return releaseNotesApi.update(note.id, record)
    },
    findMade: async edits => (isGone ? findNewNote(edits, note) : undefined),
    stale,
    onFresh: sent => fields.isStill(sent) && onDone(),
  })
  return (
    <ContentForm
      fields={fields}
      isHalfFilled={!isSame(fields.form, stored)}
      saving={save}
      labels={isGone ? addLabels : ['Save', 'Saving…']}
      onCancel={onDone}
    >
      <ReleaseNoteFields {...fields}>
        <TextField label="Released at" type="date" {...fields.field('releasedAt')} />
      </ReleaseNoteFields>
    </ContentForm>
  )
}
