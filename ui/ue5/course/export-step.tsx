/*
 * Draws the export step: the job's panel on top, then the instructions, the buttons and the list
 * of plugins. A click on a plugin's Export goes to `exporting.start`, and what becomes of it comes
 * back as `exporting.job`, which the panel shows for as long as there is one, finished or not. A
 * zip that was cooked inside UE5 has no such job, so `reloadPackages` is the way to look for it by
 * hand.
 */
import { getBridge } from '../../frame/bridge'
import { Button } from '../../kit/button'
import { ExportJobPanel } from './export-job-panel'
import { type PluginListProps, PluginsToExport } from './local-versions-list'
import styles from './ue5-course-page.module.css'
import type { Exporting } from './use-export-job'

type ExportStepProps = {
  list: PluginListProps
  exporting: Exporting
  isPublishing: boolean
  /**
   * Decides whether the button to the Publish step is there at all; a running export or publish
   * only disables it.
   */
  hasPackages: boolean
  reloadPackages: () => void
  openPublish: () => void
}

export function ExportStep(props: ExportStepProps) {
  const { list, exporting, isPublishing, hasPackages, reloadPackages, openPublish } = props
  // Refresh needs the desktop bridge, so it stays disabled in a plain browser. The plugin list is
  // left out when there are no versions, or its heading would stand over an empty list.
  return (
    <>
      {exporting.job && <ExportJobPanel job={exporting.job} onCancel={exporting.cancel} />}
      <h2>Step 3 · Export the package</h2>
      <p>
        Cook a version into a packaged build (Windows + Linux) using its <b>Export</b> button above
        — it cooks in the background and the zip is tagged with that version.
      </p>
      <div className={styles.byHand}>
        <h3>Or export inside UE5</h3>
        <ol>
          <li>
            In the editor menu bar, open <b>Plotwright ▸ Export Course</b>.
          </li>
          <li>
            Wait for the cook to finish — the zip lands in <code>Saved/CourseExports</code>.
          </li>
          <li>
            Return here; it appears under <b>Publish</b> automatically (hit Refresh if not).
          </li>
        </ol>
      </div>
      <div className={styles.buttons}>
        <Button
          title="Re-scan the exports folder for newly cooked packages"
          disabled={!getBridge() || isPublishing}
          onClick={reloadPackages}
        >
          Refresh
        </Button>
        {hasPackages && (
          <Button
            variant="primary"
            title="Continue to the Publish step"
            disabled={exporting.isBusy || isPublishing}
            onClick={openPublish}
          >
            Next: Publish →
          </Button>
        )}
      </div>
      {list.versions.length > 0 && <PluginsToExport {...list} onExport={exporting.start} />}
    </>
  )
}
