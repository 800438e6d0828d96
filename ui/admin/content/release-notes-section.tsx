import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useRef, useState } from 'react'
import type { ReleaseNote } from '../../../server/types/release-notes'
import { releaseDate } from '../../frame/announcements/release-date'
import { releaseNotesApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/field'
import { FormInput, FormTextarea } from '../../kit/form-input'
import admin from '../shared/admin.module.css'
import { ChoiceField, optionsOf } from '../shared/choice'
import { clearSent } from '../shared/clear-sent'
import { FailureLine } from '../shared/failure-line'
import { useArrivals } from '../shared/use-arrivals'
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

const stale = [['releaseNotes']]
const productOptions = optionsOf(productLabels)
const tagOptions = Object.entries(tagLooks).map(([value, { label }]) => ({ value, label }))

export function ReleaseNotesSection() {
  const notes = useQuery({
    queryKey: ['releaseNotes', 'all'],
    queryFn: () => releaseNotesApi.list('all'),
  })
  const list = notes.data?.notes ?? []
  const isNew = useArrivals(notes.data && list.map(({ id }) => id))

  return (
    <Card
      title="Release notes"
      description="Shown in the desktop launcher, grouped by version (newest first). Notes sharing a version are ordered by sort order. Game notes appear on the Play page, Plotwright notes under the course list — the two products version independently."
    >
      <AddReleaseNote />
      {list.length > 0 ? (
        <ul className={admin.list} aria-label="Release notes">
          {list.map(note => (
            <li key={note.id} className={classNames(isNew(note.id) && admin.arrived)}>
              <ReleaseNoteRow note={note} />
            </li>
          ))}
        </ul>
      ) : (
        <p className={admin.muted}>{notes.isPending ? 'Loading…' : 'No release notes yet.'}</p>
      )}
    </Card>
  )
}

function AddReleaseNote() {
  const fields = useCheckedForm(newReleaseNote, validateReleaseNote)
  const title = useRef<HTMLInputElement>(null)
  const add = useWrite({
    write: (form: ReleaseNoteForm) => releaseNotesApi.create(releaseNoteRecord(form)),
    stale,
    onSaved(sent) {
      fields.setForm(form => clearSent(form, sent, { title: '', body: '' }))
      title.current?.focus()
    },
  })

  return (
    <form
      className={admin.form}
      noValidate
      onSubmit={event => {
        event.preventDefault()
        if (add.isPending) return
        add.reset()
        if (fields.passes()) add.mutate(fields.form)
      }}
    >
      <ReleaseNoteFields {...fields} titleRef={title} />
      <div className={admin.buttons}>
        <Button type="submit" variant="primary" disabled={add.isPending}>
          {add.isPending ? 'Adding…' : 'Add note'}
        </Button>
        <FailureLine of={[add]} />
      </div>
    </form>
  )
}

type FieldsProps = CheckedForm<ReleaseNoteForm> & {
  titleRef?: React.Ref<HTMLInputElement>
  children?: ReactNode
}

function ReleaseNoteFields({ form, errors, set, titleRef, children }: FieldsProps) {
  return (
    <div className={admin.fields}>
      <ChoiceField
        label="Product"
        value={form.product}
        options={productOptions}
        onChange={value => set('product', value as ReleaseNoteForm['product'])}
      />
      <Field label="Version *" error={errors.version}>
        <FormInput
          placeholder="v0.2.2"
          value={form.version}
          onChange={event => set('version', event.target.value)}
        />
      </Field>
      <ChoiceField
        label="Tag"
        value={form.tag}
        options={tagOptions}
        onChange={value => set('tag', value as ReleaseNoteForm['tag'])}
      />
      <Field label="Sort order" error={errors.sortOrder}>
        <FormInput
          type="number"
          min={0}
          value={form.sortOrder}
          onChange={event => set('sortOrder', event.target.value)}
        />
      </Field>
      <Field label="Title *" error={errors.title} className={admin.wide}>
        <FormInput
          ref={titleRef}
          value={form.title}
          onChange={event => set('title', event.target.value)}
        />
      </Field>
      <Field label="Body" error={errors.body} className={admin.wide}>
        <FormTextarea
          rows={2}
          value={form.body}
          onChange={event => set('body', event.target.value)}
        />
      </Field>
      {children}
    </div>
  )
}

function ReleaseNoteRow({ note }: { note: ReleaseNote }) {
  const [isEdited, setEdited] = useState(false)
  const remove = useWrite({ write: () => releaseNotesApi.remove(note.id), stale })
  if (isEdited) return <EditReleaseNote note={note} onDone={() => setEdited(false)} />

  const tag = tagLooks[note.tag]
  return (
    <div className={admin.row}>
      <span className={admin.muted}>{productLabels[note.product]}</span>
      <span className={admin.code}>{note.version}</span>
      <Badge tone={tag?.tone} className={admin.badge}>
        {tag?.label ?? note.tag}
      </Badge>
      <span className={admin.grow} title={note.title}>
        {note.title}
        {note.releasedAt && <span className={admin.muted}> · {releaseDate(note.releasedAt)}</span>}
      </span>
      <Button size="sm" variant="quiet" onClick={() => setEdited(true)}>
        Edit
      </Button>
      <Button
        size="sm"
        variant="quiet"
        className={admin.delete}
        disabled={remove.isPending}
        onClick={() => remove.mutate()}
      >
        Delete
      </Button>
    </div>
  )
}

function EditReleaseNote({ note, onDone }: { note: ReleaseNote; onDone: () => void }) {
  const fields = useCheckedForm(releaseNoteToForm(note), validateReleaseNote)
  const date = useRef<HTMLInputElement>(null)
  const save = useWrite({
    write: (form: ReleaseNoteForm) =>
      releaseNotesApi.update(note.id, {
        ...releaseNoteRecord(form),
        releasedAt: form.releasedAt || null,
      }),
    stale,
    onFresh: onDone,
  })

  return (
    <form
      className={admin.form}
      noValidate
      onSubmit={event => {
        event.preventDefault()
        if (save.isPending) return
        save.reset()
        // A date typed halfway reads as none, and would take the stored one away.
        if (date.current?.validity.badInput) date.current.reportValidity()
        else if (fields.passes()) save.mutate(fields.form)
      }}
    >
      <ReleaseNoteFields {...fields}>
        <Field label="Released at">
          <FormInput
            ref={date}
            type="date"
            value={fields.form.releasedAt}
            onChange={event => fields.set('releasedAt', event.target.value)}
          />
        </Field>
      </ReleaseNoteFields>
      <div className={admin.buttons}>
        <Button type="submit" variant="primary" disabled={save.isPending}>
          {save.isPending ? 'Saving…' : 'Save'}
        </Button>
        <Button variant="quiet" disabled={save.isPending} onClick={onDone}>
          Cancel
        </Button>
        <FailureLine of={[save]} />
      </div>
    </form>
  )
}
