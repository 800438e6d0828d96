import { Page } from '../frame/page'
import { PageHeader } from '../kit/page-header'
import { AnnouncementsSection } from './content/announcements-section'
import { ReleaseNotesSection } from './content/release-notes-section'
import admin from './shared/admin.module.css'

export default function AdminContentPage() {
  return (
    <Page className={admin.page}>
      <PageHeader title="Release notes & announcements" />
      <ReleaseNotesSection />
      <AnnouncementsSection />
    </Page>
  )
}
