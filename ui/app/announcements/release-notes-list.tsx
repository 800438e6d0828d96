import type { ReleaseNoteProduct, ReleaseNoteTag } from '../../../server/types/release-notes'
import { useReleaseNotes } from '../../frame/announcements/news-queries'
import { formatReleaseDate } from '../../frame/announcements/release-date'
import { ReadState } from '../../frame/read-state'
import styles from './release-notes.module.css'

const tagLabels: Record<ReleaseNoteTag, string> = { new: 'New', fix: 'Fix', improved: 'Improved' }

export function ReleaseNotesList({ product }: { product?: ReleaseNoteProduct }) {
  const notes = useReleaseNotes(product)
  if (!notes.data) return <ReadState read={notes} failed="The release notes couldn't be loaded." />
  if (!notes.data.releases?.length) return <p>No release notes yet.</p>

  return notes.data.releases.map(release => (
    <section key={release.version} className={styles.release}>
      <header className={styles.heading}>
        <h3>{release.version}</h3>
        {release.date && <span>{formatReleaseDate(release.date)}</span>}
      </header>
      <ul className={styles.notes}>
        {release.notes.map((note, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: notes carry no id and never move
          <li key={index} className={styles.note}>
            <span className={styles.tag} data-tag={note.tag}>
              {tagLabels[note.tag]}
            </span>
            <div className={styles.words}>
              <p className={styles.title}>{note.title}</p>
              {note.body && <p>{note.body}</p>}
            </div>
          </li>
        ))}
      </ul>
    </section>
  ))
}
