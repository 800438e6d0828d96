import { useQuery } from '@tanstack/react-query'
import { isSame } from '../../../course/basics/is-same'
import type { ManagedAnnouncement } from '../../../server/types/announcements'
import { announcementsApi } from '../../frame/api/server'
import { rebaseForm } from '../../frame/rebase-form'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { TextAreaField, TextField } from '../../kit/text-field'
import admin from '../shared/admin.module.css'
import { ChoiceField, optionsOf } from '../shared/choice'
import { latestOf } from '../shared/latest-of'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import {
  type AnnouncementForm,
  announcementRecord,
  announcementToForm,
  newAnnouncement,
  severityLooks,
  targetAppLabels,
  validateAnnouncement,
} from './announcement-form'
import { ContentForm, ContentRow, ContentSection, type EditorLife } from './content-section'
import { type CheckedForm, useCheckedForm } from './use-checked-form'

type AnnouncementEdits = Partial<AnnouncementForm>

const stale = [['announcements']]
const publishKey = ['announcements', 'publish']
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

const useAllAnnouncements = () =>
  useQuery({ queryKey: ['announcements', 'admin'], queryFn: () => announcementsApi.listAll() })

function useFindNewAnnouncement() {
  const announcements = useAllAnnouncements()
  return (edits: AnnouncementEdits, stored?: ManagedAnnouncement) => {
    const { title, message } = announcementRecord(edits, stored)
    return refetchAndFindNew(
      announcements,
      data => data.items,
      one => one.title === title && one.message === message,
    )
  }
}

export function AnnouncementsSection() {
  const announcements = useAllAnnouncements()
  return (
    <ContentSection
      title="Announcements"
      description="Banner shown at the top of the web and desktop apps. Only active banners within their schedule window are shown; users can dismiss them."
      form={<PublishAnnouncement />}
      items={announcements.data?.items}
      read={announcements}
      emptyText="No announcements yet."
      row={(announcement, edit) => <AnnouncementRow announcement={announcement} onEdit={edit} />}
      editor={(announcement, life) => <EditAnnouncement stored={announcement} {...life} />}
    />
  )
}

const publishLabels = ['Publish', 'Publishing…'] as const
const cleared = { title: '', message: '', linkUrl: '', linkLabel: '', startsAt: '', endsAt: '' }

function PublishAnnouncement() {
  const fields = useCheckedForm(publishKey, newAnnouncement, validateAnnouncement)
  const publish = useWrite({
    mutationKey: publishKey,
    toast: ['Announcement', 'published'],
    write: (edits: AnnouncementEdits) =>
      announcementsApi.create({ ...announcementRecord(edits), isActive: true }),
    findMade: useFindNewAnnouncement(),
    stale,
    onSaved: sent => fields.setEdits(now => rebaseForm(now, sent, { ...sent, ...cleared })),
  })
  const isHalfFilled = !isSame({ ...fields.form, ...cleared }, fields.form)
  return (
    <ContentForm {...{ fields, isHalfFilled }} saving={publish} labels={publishLabels}>
      <AnnouncementFields {...fields} linkHint="https://…" />
    </ContentForm>
  )
}

type FieldsProps = CheckedForm<AnnouncementForm> & { linkHint?: string }

function AnnouncementFields({ field, linkHint }: FieldsProps) {
  return (
    <div className={admin.fields}>
      <TextField label="Title" className={admin.wide} {...field('title')} />
      <TextAreaField label="Message *" className={admin.wide} rows={2} {...field('message')} />
      <ChoiceField label="Severity" options={severityOptions} {...field('severity')} />
      <ChoiceField label="Target app" options={targetAppOptions} {...field('targetApp')} />
      <TextField label="Link URL" placeholder={linkHint} {...field('linkUrl')} />
      <TextField label="Link label" {...field('linkLabel')} />
      <TextField label="Starts at" type="datetime-local" {...field('startsAt')} />
      <TextField label="Ends at" type="datetime-local" {...field('endsAt')} />
    </div>
  )
}

type RowProps = { announcement: ManagedAnnouncement; onEdit: () => void }

function AnnouncementRow({ announcement, onEdit }: RowProps) {
  const { id, severity, targetApp, title, message, isActive } = announcement
  const toggle = useWrite({
    write: () => announcementsApi.update(id, { isActive: !isActive }),
    stale,
  })
  return (
    <ContentRow
      remove={() => announcementsApi.remove(id)}
      stale={stale}
      onEdit={onEdit}
      actions={
        <Button
          size="sm"
          variant="quiet"
          disabled={toggle.isPending}
          onClick={onFirstClick(() => toggle.mutate())}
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

type EditProps = { stored: ManagedAnnouncement } & EditorLife

function EditAnnouncement({ stored, isGone, onDone }: EditProps) {
  const before = announcementToForm(stored)
  const saveKey = ['announcements', 'save', stored.id]
  const fields = useCheckedForm(saveKey, before, validateAnnouncement)
  const findNewAnnouncement = useFindNewAnnouncement()
  const save = useWrite({
    mutationKey: saveKey,
    toast: ['Announcement', 'saved'],
    async write(edits: AnnouncementEdits) {
      if (isGone) {
        const { isActive } = stored
        return announcementsApi.create({ ...announcementRecord(edits, stored), isActive })
      }
      const { items } = await announcementsApi.listAll()
      return announcementsApi.update(stored.id, announcementRecord(edits, latestOf(items, stored)))
    },
    findMade: async edits => (isGone ? findNewAnnouncement(edits, stored) : undefined),
    stale,
    onFresh: sent => fields.isStill(sent) && onDone(),
  })
  return (
    <ContentForm
      fields={fields}
      isHalfFilled={!isSame(fields.form, before)}
      saving={save}
      labels={isGone ? publishLabels : ['Save', 'Saving…']}
      onCancel={onDone}
    >
      <AnnouncementFields {...fields} />
    </ContentForm>
  )
}
