import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { exportPluginOf } from '../../../bridge/course-plugin-tag'
import type { ExportZipEntry } from '../../../bridge/types/ue5'
import { coursesApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { formatBytes } from '../../frame/format-bytes'
import { useHostJobs } from '../../frame/host-job'
import { ReadState } from '../../frame/read-state'
import { useLeaveGuard, useUnsavedGuard } from '../../frame/unsaved-changes'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { ErrorState } from '../../kit/error-state'
import { Notice } from '../../kit/notice'
import { Progress } from '../../kit/progress'
import { showToast } from '../../kit/toast'
import { HostWork, holdsEditor, worksOn } from '../host-work'
import { localVersionsQuery, ue5Keys } from '../ue5-queries'
import { useEngineCheck, useLinuxSupportCheck } from './engine-checks'
import { ExportJobPanel } from './export-job-panel'
import type { ExportRowWork } from './export-row'
import { PluginsToExport, PluginsToPublish } from './local-versions-list'
import { PublishedVersionsBox } from './published-versions-box'
import styles from './ue5-course-page.module.css'
import { useExportJob } from './use-export-job'
import { usePluginWork } from './use-plugin-work'
import { type Publishing, usePublish } from './use-publish'
import { useTestInstalls } from './use-test-installs'

export const ue5PageSteps = { convert: 1, edit: 2, export: 3, publish: 4 } as const

type Ue5CoursePageProps = {
  /** The course's id as a build that its player published. */
  projectId: string
  step: typeof ue5PageSteps.export | typeof ue5PageSteps.publish
  onStep: (step: number) => void
}

/** Takes a course of the editor project out to the players: exported, tried, published. */
export default function Ue5CoursePage(props: Ue5CoursePageProps) {
  const read = useQuery({
    queryKey: ['courses', 'detail', props.projectId],
    queryFn: () => coursesApi.getCourse(props.projectId),
  })
  const failed = 'The requested course could not be loaded.'
  if (!read.data) {
    return (
      <ReadState
        isWhole
        read={read}
        loading="Loading course..."
        failed={failed}
        missing={
          <ErrorState title="Course Not Found">
            <p>{failed}</p>
            <Link to="/app/courses">Back to Course List</Link>
          </ErrorState>
        }
      />
    )
  }
  return <CoursePage {...props} projectId={read.data.course.id} />
}

function CoursePage({ projectId, step, onStep }: Ue5CoursePageProps) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const { confirmLeave } = useUnsavedGuard()
  const { ensureEngine, engineDialog } = useEngineCheck()
  const { ensureLinuxSupport, linuxDialog } = useLinuxSupportCheck()

  const local = useQuery({ ...localVersionsQuery(projectId), staleTime: 0 })
  const { data: versions = [] } = local
  const exportsKey = [...ue5Keys.exports, projectId]
  const cooked = useQuery({
    queryKey: exportsKey,
    queryFn: () => bridge!.listExports(projectId),
    enabled: bridge !== null,
    staleTime: 0,
    refetchOnWindowFocus: false,
  })
  const { data: exports = [] } = cooked
  const published = useQuery({
    queryKey: [...ue5Keys.publishedVersions, projectId],
    queryFn: async () => (await coursesApi.listVersions(projectId)).items,
  })

  const tests = useTestInstalls(projectId)
  const reloadPackages = () => {
    void cache.invalidateQueries({ queryKey: exportsKey })
    void tests.reload()
  }
  const exporting = useExportJob(
    projectId,
    async () => (await ensureEngine()) && (await ensureLinuxSupport()),
  )
  const plugins = usePluginWork(projectId, ensureEngine)
  const publishing = usePublish(projectId)
  const jobs = useHostJobs().filter(({ hasEnded }) => !hasEnded)
  useLeaveGuard({
    isDirty: () => false,
    save: () => {},
    isBusy: () => exporting.isBusy,
    cancelBusy: exporting.cancel,
    busyMessage: 'A UE5 export is still running. Leaving will cancel it.',
  })

  const [zipToDelete, setZipToDelete] = useState<ExportZipEntry | null>(null)
  const [pluginToDelete, setPluginToDelete] = useState<string | null>(null)

  async function deleteZip(zip: ExportZipEntry) {
    try {
      const { ok, error } = await bridge!.deleteExport(zip.path)
      setZipToDelete(null)
      if (!ok) return showToast(error || 'Could not delete package')
      showToast('Deleted package', 'success')
      reloadPackages()
    } catch (error) {
      showFailure(error, 'Could not delete package')
    }
  }

  const isOpen = versions.length + exports.length + (published.data?.length ?? 0) > 0
  async function goTo(next: number) {
    if (exporting.isBusy || publishing.isRunning || !isOpen) return
    if (await confirmLeave()) onStep(next)
  }

  const isBusy =
    exporting.isBusy || jobs.some(job => job.kind !== 'publish' && worksOn(job, projectId))
  const list = {
    versions,
    plugins,
    isBusy,
    isEditorTaken: isBusy || jobs.some(holdsEditor),
    onDelete: setPluginToDelete,
  }
  const work: ExportRowWork = { tests, publishing, onDelete: setZipToDelete }
  const isPublishStep = step === ue5PageSteps.publish
  // Without a bridge there are no packages to wait for.
  const unread = !isOpen && [local, cooked, published].find(read => read.isEnabled && !read.data)
  const hasPlugins = bridge !== null && versions.length > 0
  // Packages outlast the plugin that they were cooked from.
  const hasPackages = hasPlugins || (bridge !== null && exports.length > 0)
  return (
    <div className={styles.page}>
      {!bridge && (
        <Notice tone="info">
          Open this course in the Plotwright desktop app to edit, export and publish it in UE5.
        </Notice>
      )}
      {unread ? (
        <ReadState
          isWhole
          read={unread}
          loading="Loading course..."
          failed="The versions of this course couldn't be loaded"
        />
      ) : !isOpen ? (
        <Notice role="status">
          This course isn't in UE5 on this machine. Convert it to a runtime course on the first
          step.
          <Button title="Go to the Convert step" onClick={() => onStep(ue5PageSteps.convert)}>
            Go to Convert
          </Button>
        </Notice>
      ) : (
        <section className={styles.box}>
          <HostWork
            // Each step shows its own job with its progress.
            jobs={jobs.filter(({ id, kind }) =>
              isPublishStep ? kind !== 'publish' : id !== exporting.id,
            )}
          />
          {isPublishStep ? (
            <>
              <PublishWords
                hasExports={exports.length > 0}
                publishing={publishing}
                canChoose={bridge !== null}
                openExport={() => goTo(ue5PageSteps.export)}
              />
              {hasPackages && <PluginsToPublish {...list} {...{ projectId, exports, work }} />}
            </>
          ) : (
            <>
              {exporting.job && <ExportJobPanel job={exporting.job} onCancel={exporting.cancel} />}
              <ExportWords>
                <Button
                  title="Re-scan the exports folder for newly cooked packages"
                  disabled={!bridge || publishing.isRunning}
                  onClick={reloadPackages}
                >
                  Refresh
                </Button>
                {exports.length > 0 && (
                  <Button
                    variant="primary"
                    title="Continue to the Publish step"
                    disabled={exporting.isBusy || publishing.isRunning}
                    onClick={() => goTo(ue5PageSteps.publish)}
                  >
                    Next: Publish →
                  </Button>
                )}
              </ExportWords>
              {hasPlugins && <PluginsToExport {...list} onExport={exporting.start} />}
            </>
          )}
        </section>
      )}
      {isPublishStep && isOpen && (
        <PublishedVersionsBox projectId={projectId} published={published} isBusy={isBusy} />
      )}
      {zipToDelete && (
        <ConfirmDialog
          open
          title="Delete Package"
          confirmLabel="Delete"
          destructive
          onConfirm={() => deleteZip(zipToDelete)}
          onCancel={() => setZipToDelete(null)}
        >
          <p>
            Delete <b className={styles.file}>{zipToDelete.fileName}</b>? This removes the exported
            package from disk. You can re-export it from UE5 if you need it again.
          </p>
        </ConfirmDialog>
      )}
      {pluginToDelete && (
        <ConfirmDialog
          open
          title="Delete Local Plugin"
          confirmLabel={plugins.removal.isPending ? 'Deleting...' : 'Delete'}
          destructive
          confirmDisabled={plugins.removal.isPending}
          cancelDisabled={plugins.removal.isPending}
          onConfirm={() =>
            plugins.removal.mutate(pluginToDelete, { onSuccess: () => setPluginToDelete(null) })
          }
          onCancel={() => setPluginToDelete(null)}
        >
          <p>
            This will permanently delete the local UE5 plugin folder{' '}
            <b className={styles.file}>{pluginToDelete}</b>, including any edits made in it. This
            cannot be undone.
          </p>
          {exports.some(({ fileName }) => isCookedFrom(fileName, pluginToDelete, projectId)) && (
            <p>
              Its exported packages stay on disk and can still be published — they move down to
              “Other exports”.
            </p>
          )}
        </ConfirmDialog>
      )}
      {engineDialog}
      {linuxDialog}
    </div>
  )
}

const isCookedFrom = (fileName: string, plugin: string, projectId: string) =>
  exportPluginOf(fileName, projectId)?.toLowerCase() === plugin.toLowerCase()

const ExportWords = ({ children }: { children: ReactNode }) => (
  <>
    <h2>Step 3 · Export the package</h2>
    <p>
      Cook a version into a packaged build (Windows + Linux) using its <b>Export</b> button above —
      it cooks in the background and the zip is tagged with that version.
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
    <div className={styles.buttons}>{children}</div>
  </>
)

function PublishWords(props: {
  hasExports: boolean
  publishing: Publishing
  canChoose: boolean
  openExport: () => void
}) {
  const { hasExports, publishing, canChoose, openExport } = props
  const { running, canPublish, chooseZip } = publishing
  return (
    <>
      <h2>Step 4 · Publish</h2>
      <p>
        Publish a cooked export to make it the live, downloadable version for players. Each
        version's exports are listed under it above — or choose any zip from disk below.
      </p>
      {!hasExports && (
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
          disabled={!canChoose || !canPublish}
          onClick={chooseZip}
        >
          Choose zip…
        </Button>
      </div>
    </>
  )
}

function PublishProgressLine({ job }: { job: NonNullable<Publishing['running']> }) {
  const progress = job.news.at(-1)?.word
  if (!progress) return null
  const { phase, message, currentFile, bytesDone, bytesTotal } = progress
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
