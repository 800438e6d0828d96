export function AnnouncementBanner(_props: { app: 'desktop' | 'web' }) {
  return null
}
