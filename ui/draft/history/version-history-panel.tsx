import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { CourseVersion } from '../../../server/types/course-history'
import { courseHistoryKey } from '../../courses/course-queries'
import { courseHistoryApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { ChangePreview } from './change-preview'
import { FoldedEntry } from './folded-entry'
import { noChangesText, publishedText, versionTitle } from './history-labels'
import { OsmDifferencesPanel } from './osm-differences-panel'
import styles from './version-history-panel.module.css'
import { VersionRevertActions } from './version-revert-actions'

type Props = { courseId: string; heading?: string }

const usualHeading = 'Version history'

/** What became of a course since it was listed, for its page among the courses to play. */
export function VersionHistoryPanel({ courseId, heading = usualHeading }: Props) {
  return (
    <section
      className={styles.panel}
      aria-label={heading === usualHeading ? 'Course version history' : heading}
    >
      <h3>{heading}</h3>
      <Versions key={courseId} courseId={courseId} />
    </section>
  )
}

function Versions({ courseId }: { courseId: string }) {
  const isAdmin = useAuth().authState?.user.role === 'admin'
  /** Where each page begins, from the newest to the one that is shown. */
  const [cursors, setCursors] = useState<readonly (string | null)[]>([null])
  const cursor = cursors.at(-1) ?? null
  const history = useQuery({
    queryKey: courseHistoryKey(courseId, cursor),
    queryFn: () => courseHistoryApi.versions(courseId, cursor),
    meta: { quiet: true },
  })
  const { data } = history
  const next = data?.next
  return (
    <>
      {!data && (
        <ReadState
          read={history}
          loading="Loading version history…"
          failed="Could not load version history."
          retryLabel="Load it again"
        />
      )}
      {data?.items.length === 0 && <p>No published versions recorded yet.</p>}
      {data?.items.map(version => (
        <FoldedEntry
          key={version.changesetId}
          title={<VersionSummary version={version} />}
          tooltip="Show every change in this version"
        >
          {version.changes.length === 0 && <p>{noChangesText}</p>}
          {version.changes.map(change => (
            <ChangePreview key={change.id} change={change} />
          ))}
          {isAdmin && <VersionRevertActions courseId={courseId} version={version} />}
        </FoldedEntry>
      ))}
      <OsmDifferencesPanel courseId={courseId} isAdmin={isAdmin} />
      {(cursors.length > 1 || next) && (
        <div className={styles.buttons}>
          {cursors.length > 1 && (
            <Button
              size="sm"
              title="Show newer versions"
              onClick={() => setCursors(cursors.slice(0, -1))}
            >
              Newer versions
            </Button>
          )}
          {next && (
            <Button
              size="sm"
              title="Show older versions"
              onClick={() => setCursors([...cursors, next])}
            >
              Older versions
            </Button>
          )}
        </div>
      )}
    </>
  )
}

function VersionSummary({ version }: { version: CourseVersion }) {
  const { author, source, publishedAt, comment } = version
  const isSync = source === 'osm'
  const parts = [
    versionTitle(version),
    author,
    !(isSync && author === 'OSM sync') && (isSync ? 'OSM sync' : source),
    publishedText(publishedAt),
  ]
  return (
    <>
      {parts.filter(Boolean).join(' · ')}
      {comment && <span className={styles.comment}>“{comment}”</span>}
    </>
  )
}
