import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ManagedAnnouncement } from '../../../server/types/announcements'
import { announcementsApi } from '../../frame/api/server'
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
  type AnnouncementForm,
  announcementRecord,
  announcementToForm,
  newAnnouncement,
  severityLooks,
  targetAppLabels,
  validateAnnouncement,
} from './announcement-form'
import { type CheckedForm, useCheckedForm } from './use-checked-form'

const stale = [['announcements']]
const targetAppOptions = optionsOf(targetAppLabels)
const severityOptions = Object.entries(severityLooks).map(([value, { label }]) => ({
  value,
  label,
}))

export function AnnouncementsSection() {
  const announcements = useQuery({
    queryKey: ['announcements', 'admin'],
    queryFn: () => announcementsApi.listAll(),
  })
  const list = announcements.data?.items ?? []
  const isNew = useArrivals(announcements.data && list.map(({ id }) => id))

  return (
    <Card
      title="Announcements"
      description="Banner shown at the top of the web and desktop apps. Only active banners within their schedule window are shown; users can dismiss them."
    >
      <PublishAnnouncement />
      {list.length > 0 ? (
        <ul className={admin.list} aria-label="Announcements">
          {list.map(one => (
            <li key={one.id} className={classNames(isNew(one.id) && admin.arrived)}>
              <AnnouncementRow announcement={one} />
            </li>
          ))}
        </ul>
      ) : (
        <p className={admin.muted}>
          {announcements.isPending ? 'Loading…' : 'No announcements yet.'}
        </p>
      )}
    </Card>
  )
}

const cleared = { title: '', message: '', linkUrl: '', linkLabel: '', startsAt: '', endsAt: '' }

function PublishAnnouncement() {
  const fields = useCheckedForm(newAnnouncement, validateAnnouncement)
  const publish = useWrite({
    write: (form: AnnouncementForm) =>
      announcementsApi.create({ ...announcementRecord(form), isActive: true }),
    stale,
    onSaved: sent => fields.setForm(form => clearSent(form, sent, cleared)),
  })

  return (
    <form
      className={admin.form}
      onSubmit={event => {
        event.preventDefault()
        if (publish.isPending) return
        publish.reset()
        if (fields.passes()) publish.mutate(fields.form)
      }}
    >
      <AnnouncementFields {...fields} linkHint="https://…" />
      <div className={admin.buttons}>
        <Button type="submit" variant="primary" disabled={publish.isPending}>
          {publish.isPending ? 'Publishing…' : 'Publish'}
        </Button>
        <FailureLine of={[publish]} />
      </div>
    </form>
  )
}

type FieldsProps = CheckedForm<AnnouncementForm> & { linkHint?: string }

function AnnouncementFields({ form, errors, set, linkHint }: FieldsProps) {
  return (
    <div className={admin.fields}>
      <Field label="Title" error={errors.title} className={admin.wide}>
        <FormInput value={form.title} onChange={event => set('title', event.target.value)} />
      </Field>
      <Field label="Message *" error={errors.message} className={admin.wide}>
        <FormTextarea
          rows={2}
          value={form.message}
          onChange={event => set('message', event.target.value)}
        />
      </Field>
      <ChoiceField
        label="Severity"
        value={form.severity}
        options={severityOptions}
        onChange={value => set('severity', value as AnnouncementForm['severity'])}
      />
      <ChoiceField
        label="Target app"
        value={form.targetApp}
        options={targetAppOptions}
        onChange={value => set('targetApp', value as AnnouncementForm['targetApp'])}
      />
      <Field label="Link URL" error={errors.linkUrl}>
        <FormInput
          placeholder={linkHint}
          value={form.linkUrl}
          onChange={event => set('linkUrl', event.target.value)}
        />
      </Field>
      <Field label="Link label" error={errors.linkLabel}>
        <FormInput
          value={form.linkLabel}
          onChange={event => set('linkLabel', event.target.value)}
        />
      </Field>
      <Field label="Starts at">
        <FormInput
          type="datetime-local"
          value={form.startsAt}
          onChange={event => set('startsAt', event.target.value)}
        />
      </Field>
      <Field label="Ends at">
        <FormInput
          type="datetime-local"
          value={form.endsAt}
          onChange={event => set('endsAt', event.target.value)}
        />
      </Field>
    </div>
  )
}

function AnnouncementRow({ announcement }: { announcement: ManagedAnnouncement }) {
  const { id, severity, targetApp, title, message, isActive } = announcement
  const [isEdited, setEdited] = useState(false)
  const toggle = useWrite({
    write: () => announcementsApi.update(id, { isActive: !isActive }),
    stale,
  })
  const remove = useWrite({ write: () => announcementsApi.remove(id), stale })
  if (isEdited) {
    return <EditAnnouncement announcement={announcement} onDone={() => setEdited(false)} />
  }

  const look = severityLooks[severity]
  return (
    <div className={admin.row}>
      <Badge tone={look?.tone} className={admin.badge}>
        {look?.label ?? severity}
      </Badge>
      <span className={admin.muted}>{targetAppLabels[targetApp]}</span>
      <span className={admin.grow} title={message}>
        {title && <strong>{title} </strong>}
        {message}
      </span>
      {!isActive && <span className={admin.muted}>(inactive)</span>}
      <Button size="sm" variant="quiet" onClick={() => setEdited(true)}>
        Edit
      </Button>
      <Button size="sm" variant="quiet" disabled={toggle.isPending} onClick={() => toggle.mutate()}>
        {isActive ? 'Deactivate' : 'Activate'}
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

type EditProps = { announcement: ManagedAnnouncement; onDone: () => void }

function EditAnnouncement({ announcement, onDone }: EditProps) {
  // As it was when "Edit" was pressed: a refetch must not pass for the writer's change.
  const [stored] = useState(announcement)
  const fields = useCheckedForm(announcementToForm(stored), validateAnnouncement)
  const save = useWrite({
    write: (form: AnnouncementForm) =>
      announcementsApi.update(stored.id, announcementRecord(form, stored)),
    stale,
    onFresh: onDone,
  })

  return (
    <form
      className={admin.form}
      onSubmit={event => {
        event.preventDefault()
        if (save.isPending) return
        save.reset()
        if (fields.passes()) save.mutate(fields.form)
      }}
    >
      <AnnouncementFields {...fields} />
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
