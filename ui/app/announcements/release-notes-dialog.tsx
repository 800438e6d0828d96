import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { Dialog } from '../../kit/dialog'
import styles from './release-notes.module.css'
import { ReleaseNotesList } from './release-notes-list'

type ReleaseNotesDialogProps = { open: boolean; onClose: () => void }

export function ReleaseNotesDialog({ open, onClose }: ReleaseNotesDialogProps) {
  return (
    <Dialog open={open} title="Release notes" onClose={onClose} className={styles.dialog}>
      {/* First in line for the focus, so that the arrow keys scroll the notes at once. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <section tabIndex={0} aria-label="Versions" className={styles.list}>
        <ErrorBoundary
          label="release notes"
          fallback={() => <p>The release notes couldn't be shown.</p>}
        >
          <ReleaseNotesList product="game" />
        </ErrorBoundary>
      </section>
      <button
        type="button"
        className={styles.close}
        aria-label="Close"
        title="Close"
        onClick={onClose}
      >
        ✕
      </button>
    </Dialog>
  )
}
