import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ManagedAnnouncement } from '../../../server/types/announcements'
import { announcementsApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { Field } from '../../kit/field'
import { FormInput, FormTextarea } from '../../kit/form-input'
import admin from '../shared/admin.module.css'
import { ChoiceField, optionsOf } from '../shared/choice'
import { nextForm } from '../shared/next-form'
import {
  type AnnouncementForm,
  announcementRecord,
  announcementToForm,
  newAnnouncement,
  severityLooks,
  targetAppLabels,
  validateAnnouncement,
} from './announcement-form'
import { ContentForm, ContentRow, ContentSection } from './content-section'
import { type CheckedForm, useCheckedForm } from './use-checked-form'

const stale = [['announcements']]
const targetAppOptions = optionsOf(targetAppLabels)
const severityOptions = Object.entries(severityLooks).map(([value, { label }]) => ({
  value,
  label,
}))

const SeverityBadge = ({ severity }: Pick<ManagedAnnouncement, 'severity'>) => (
  <Badge tone={severityLooks[severity]?.tone} className={admin.badge}>
    {severityLooks[severity]?.label ?? severity}
  </Badge>
)

export function AnnouncementsSection() {
  const announcements = useQuery({
    queryKey: ['announcements', 'admin'],
    queryFn: () => announcementsApi.listAll(),
  })
  return (
    <ContentSection
      title="Announcements"
      description="Banner shown at the top of the web and desktop apps. Only active banners within their schedule window are shown; users can dismiss them."
      form={<PublishAnnouncement />}
      items={announcements.data?.items}
      isPending={announcements.isPending}
      emptyText="No announcements yet."
      row={announcement => <AnnouncementRow announcement={announcement} />}
    />
  )
}

const cleared = { title: '', message: '', linkUrl: '', linkLabel: '', startsAt: '', endsAt: '' }

function PublishAnnouncement() {
  const fields = useCheckedForm(newAnnouncement, validateAnnouncement)
  const publish = useWrite({
    write: (form: AnnouncementForm) =>
      announcementsApi.create({ ...announcementRecord(form), isActive: true }),
    stale,
    onSaved: sent => fields.setForm(form => nextForm(form, sent, { ...sent, ...cleared })),
  })
  return (
    <ContentForm fields={fields} saving={publish} labels={['Publish', 'Publishing…']}>
      <AnnouncementFields {...fields} linkHint="https://…" />
    </ContentForm>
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
  const toggle = useWrite({
    write: () => announcementsApi.update(id, { isActive: !isActive }),
    stale,
  })
  return (
    <ContentRow
      remove={() => announcementsApi.remove(id)}
      stale={stale}
      editor={close => <EditAnnouncement announcement={announcement} onDone={close} />}
      actions={
        <Button
          size="sm"
          variant="quiet"
          disabled={toggle.isPending}
          onClick={() => toggle.mutate()}
        >
          {isActive ? 'Deactivate' : 'Activate'}
        </Button>
      }
    >
      <SeverityBadge severity={severity} />
      <span className={admin.muted}>{targetAppLabels[targetApp]}</span>
      <span className={admin.grow} title={message}>
        {title && <strong>{title} </strong>}
        {message}
      </span>
      {!isActive && <span className={admin.muted}>(inactive)</span>}
    </ContentRow>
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
    onFresh: sent => fields.isStill(sent) && onDone(),
  })
  return (
    <ContentForm fields={fields} saving={save} labels={['Save', 'Saving…']} onCancel={onDone}>
      <AnnouncementFields {...fields} />
    </ContentForm>
  )
}
