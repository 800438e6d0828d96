/*
 * Draws the row of one exported zip, with buttons to test, publish, reveal and delete it. The row
 * keeps no state: what is installed, what is being published and what is locked arrive through
 * `work`, so rows that share one `work` lock and unlock together. Once the installed test build
 * names this zip as its source, the uninstall button takes the place of the test button.
 * Uninstalling is a component of its own, since an installed build can outlast the zip that it
 * came from and then needs the button elsewhere.
 */
import type { ExportZipEntry } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { formatBytes } from '../../frame/format-bytes'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import styles from './ue5-course-page.module.css'
import type { Publishing } from './use-publish'
import type { TestInstalls } from './use-test-installs'

export type ExportRowWork = {
  tests: TestInstalls
  publishing: Publishing
  /**
   * The row calls this on the click itself and asks nothing first, so a confirmation is up to
   * whoever passes it in.
   */
  onDelete: (zip: ExportZipEntry) => void
}

/** One cooked package. */
export function ExportRow({ zip, work }: { zip: ExportZipEntry; work: ExportRowWork }) {
  const { path, fileName, sizeBytes, modifiedMs } = zip
  const { tests, publishing, onDelete } = work
  // The installed build is matched by file name, whereas installing and publishing go by path.
  // With nothing installed the left side is undefined, which equals no file name.
  const isInGame = tests.installed?.sourceZip === fileName
  return (
    <li className={styles.row}>
      <div className={styles.what}>
        <span className={styles.name}>
          {fileName}
          {isInGame && (
            <Badge
              tone="accent"
              title={`This build is installed in ${tests.target} as a test build`}
            >
              In game
            </Badge>
          )}
        </span>
        <small>{`${formatBytes(sizeBytes)} · ${new Date(modifiedMs).toLocaleString()}`}</small>
      </div>
      <div className={styles.buttons}>
        {isInGame ? (
          <UninstallButton tests={tests} />
        ) : (
          <Button
            size="sm"
            title={`Install into ${tests.target} to play-test (no upload)`}
            disabled={tests.installingPath !== null || tests.isUninstalling}
            onClick={() => tests.install(path)}
          >
            {tests.installingPath === path ? 'Installing…' : 'Test'}
          </Button>
        )}
        <Button
          size="sm"
          variant="primary"
          title="Upload this package and make it the live, downloadable version"
          disabled={!publishing.canPublish}
          onClick={() => publishing.publish(path)}
        >
          {publishing.running?.files?.includes(path) ? 'Publishing…' : 'Publish'}
        </Button>
        <Button
          size="sm"
          title="Show this package in the file explorer"
          onClick={() =>
            getBridge()
              ?.revealExportFolder(path)
              .catch(error => showFailure(error, 'Could not open the folder'))
          }
        >
          Folder
        </Button>
        <Button
          size="sm"
          variant="quiet"
          title="Delete this exported package from disk"
          disabled={publishing.isRunning}
          onClick={() => onDelete(zip)}
        >
          Delete
        </Button>
      </div>
    </li>
  )
}

/**
 * It locks during an install as well as during a removal, by the same two values as the Test
 * button, so neither can be started from these buttons while the other runs.
 */
export const UninstallButton = ({ tests }: { tests: TestInstalls }) => (
  <Button
    size="sm"
    title={`Remove the test build from ${tests.target} so the game offers the published version again`}
    disabled={tests.isUninstalling || tests.installingPath !== null}
    onClick={tests.uninstall}
  >
    {tests.isUninstalling ? 'Removing…' : 'Uninstall'}
  </Button>
)
