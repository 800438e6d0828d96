import { exportPluginOf } from '../../bridge/course-plugin-tag'
import type { HostJob, HostJobKind } from '../../bridge/types/host-job'
import { getBridge } from '../frame/bridge'
import { showFailure } from '../frame/failure-text'
import { Button } from '../kit/button'
import { Notice } from '../kit/notice'
import styles from './host-work.module.css'

type Work = { doing: string; cancel?: 'cancelUe5' | 'cancelSync' | 'cancelRecook' }

/** The host's work with plugins of the editor project, as somebody reads who has to wait for it. */
const works: Record<HostJobKind, Work | null> = {
  export: { doing: 'Exporting', cancel: 'cancelUe5' },
  duplicate: { doing: 'Copying', cancel: 'cancelUe5' },
  assetExport: { doing: 'Exporting the assets of', cancel: 'cancelUe5' },
  migration: { doing: 'Bringing over', cancel: 'cancelUe5' },
  publish: { doing: 'Publishing' },
  restore: { doing: 'Downloading a plugin source' },
  projectSync: { doing: 'Updating the Plotwright project', cancel: 'cancelSync' },
  upgradeRebuild: { doing: 'Rebuilding courses for a newer engine', cancel: 'cancelRecook' },
  upgradePublish: { doing: 'Publishing rebuilt courses', cancel: 'cancelRecook' },
  terrain: null,
  gameSync: null,
}

/** The editor does one of these at a time, for whichever course. */
export const holdsEditor = ({ kind }: HostJob) => works[kind]?.cancel === 'cancelUe5'

/** Whether a job has to do with a course's plugins or packages. */
export const worksOn = ({ courseId, files = [] }: HostJob, projectId: string) =>
  courseId === projectId ||
  files.some(file => exportPluginOf(file.replace(/^.*[/\\]/s, ''), projectId) !== undefined)

/** What is under way, each with its way to end it. */
export function HostWork({ jobs }: { jobs: readonly HostJob[] }) {
  return jobs.map(({ id, kind, subject }) => {
    const { doing, cancel } = works[kind] ?? {}
    if (!doing) return null
    return (
      <Notice key={id} tone="info">
        <div className={styles.work}>
          <span role="status">
            {`${[doing, subject].filter(Boolean).join(' ')} in the background…`}
          </span>
          {cancel && (
            <Button
              size="sm"
              title="Cancel the running task"
              onClick={() =>
                getBridge()
                  ?.[cancel]()
                  .catch(error => showFailure(error, 'Could not cancel it'))
              }
            >
              Cancel
            </Button>
          )}
        </div>
      </Notice>
    )
  })
}
