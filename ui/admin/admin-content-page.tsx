import { Page } from '../frame/page'
import { AnnouncementsSection } from './content/announcements-section'
import { ReleaseNotesSection } from './content/release-notes-section'
import admin from './shared/admin.module.css'

export default function AdminContentPage() {
  return (
    <Page className={admin.page}>
      <ReleaseNotesSection />
      <AnnouncementsSection />
    </Page>
  )
}
