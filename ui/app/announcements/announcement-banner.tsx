import { useState } from 'react'
import { useAnnouncements } from '../../frame/announcements/news-queries'
import styles from './announcement-banner.module.css'
import { readDismissed, storeDismissed } from './dismissed-announcements'

/** The announcement comes late, and what it pushes down may be about to be pressed. */
const keepPageInPlace = (band: HTMLElement | null) =>
  band?.nextElementSibling?.scrollBy(0, band.offsetHeight)

/** One announcement at a time, until the player dismisses it. */
export function AnnouncementBanner({ app }: { app: 'desktop' | 'web' }) {
  const { data } = useAnnouncements(app)
  const [dismissed, setDismissed] = useState(readDismissed)
  const shown = data?.items?.find(({ id }) => !dismissed.includes(id))
  if (!shown) return null

  function dismiss(id: string) {
    const ids = [...dismissed, id]
    setDismissed(ids)
    storeDismissed(ids)
  }

  return (
    <section
      ref={keepPageInPlace}
      aria-label="Announcement"
      className={styles.band}
      data-severity={shown.severity}
    >
      <p className={styles.words}>
        {shown.title && (
          <>
            <strong>{shown.title}</strong>{' '}
          </>
        )}
        {shown.message}
        {shown.linkUrl && isWebAddress(shown.linkUrl) && (
          <>
            {' '}
            <a href={shown.linkUrl} target="_blank" rel="noreferrer">
              {shown.linkLabel || 'Learn more'}
            </a>
          </>
        )}
      </p>
      <button
        type="button"
        className={styles.dismiss}
        aria-label="Dismiss announcement"
        title="Dismiss announcement"
        onClick={event => {
          // A double click would dismiss the next one, too, before anyone has read it.
          if (event.detail < 2) dismiss(shown.id)
        }}
      >
        ✕
      </button>
    </section>
  )
}

/** Anything else, a script address for instance, would run with the page's rights. */
const isWebAddress = (address: string) => /^https?:\/\//i.test(address)
