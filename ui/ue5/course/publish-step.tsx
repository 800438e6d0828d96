/*
 * Draws the publish step: a way back when nothing is exported, the progress of a running publish,
 * the choice of a zip from disk, and the plugins with their packages. What can be published, and
 * what is being published, comes from `work.publishing`, and the same `work` goes down to the
 * package rows, so the zip button here and the buttons there follow one state. The progress line
 * reads only the newest report of the running job.
 */
import type { ExportZipEntry } from '../../../bridge/types/ue5'
import { formatBytes } from '../../frame/format-bytes'
import { Button } from '../../kit/button'
import { Progress } from '../../kit/progress'
import type { ExportRowWork } from './export-row'
import { type PluginListProps, PluginsToPublish } from './local-versions-list'
import styles from './ue5-course-page.module.css'
import type { Publishing } from './use-publish'

type PublishStepProps = {
  projectId: string
  list: PluginListProps
  exports: readonly ExportZipEntry[]
  work: ExportRowWork
  openExport: () => void
}

export function PublishStep({ projectId, list, exports, work, openExport }: PublishStepProps) {
  const { running, canPublish, chooseZip } = work.publishing
  // Packages outlast the plugin that they were cooked from.
  const hasFiles = list.versions.length + exports.length > 0
  return (
    <>
      <h2>Step 4 · Publish</h2>
      <p>
        Publish a cooked export to make it the live, downloadable version for players. Each
        version's exports are listed under it above — or choose any zip from disk below.
      </p>
      {exports.length === 0 && (
        <p>
          No exported packages yet. Go back to{' '}
          <button
            type="button"
            className={styles.link}
            title="Go back to the Export step to cook a package"
            onClick={openExport}
          >
            Export
          </button>
          , or choose a zip manually below.
        </p>
      )}
      {running && <PublishProgressLine job={running} />}
      <div className={styles.buttons}>
        <Button
          title="Pick a cooked course .zip from disk and publish it"
          disabled={!canPublish}
          onClick={chooseZip}
        >
          Choose zip…
        </Button>
      </div>
      {hasFiles && <PluginsToPublish {...list} {...{ projectId, exports, work }} />}
    </>
  )
}

function PublishProgressLine({ job }: { job: NonNullable<Publishing['running']> }) {
  // The last report stands for the whole state of the job. A job that has not reported yet has
  // none, and nothing is drawn for it.
  const progress = job.news.at(-1)?.word
  if (!progress) return null
  const { phase, message, currentFile, bytesDone, bytesTotal } = progress
  // A percentage needs a named file and a total above zero, which also rules out a division by
  // zero. 30 of 120 bytes give 25; without a total the bar gets null and the byte counts are left
  // out.
  const isMeasured = Boolean(currentFile) && bytesTotal > 0
  return (
    <div className={styles.publishing}>
      <Progress
        label="Publishing"
        percent={isMeasured ? Math.round((bytesDone / bytesTotal) * 100) : null}
      />
      <p>
        <span>{message || phase}</span>
        {isMeasured && <span>{`${formatBytes(bytesDone)}/${formatBytes(bytesTotal)}`}</span>}
      </p>
    </div>
  )
}
