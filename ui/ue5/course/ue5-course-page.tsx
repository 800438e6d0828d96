/*
 * Loads a course and shows its export or publish step, with the dialogs that both steps open. The
 * hooks for plugins, packages, jobs and test installs are called once in CoursePage and handed
 * down as props, so a step, the job list and the dialogs agree on what is running. Deleting takes
 * two moves: a step puts a package or plugin into state, and the dialog that this opens carries on
 * from there. Jobs still running on the host decide what is held back.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import type { ExportZipEntry } from '../../../bridge/types/ue5'
import { coursesApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { useHostJobs } from '../../frame/host-job'
import { ReadState } from '../../frame/read-state'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { Button } from '../../kit/button'
import { ErrorState } from '../../kit/error-state'
import { Notice } from '../../kit/notice'
import { HostWork, holdsEditor, worksOn } from '../host-work'
import { isCookedFrom } from './course-exports'
import { DeletePackageDialog } from './delete-package-dialog'
import { DeletePluginDialog } from './delete-plugin-dialog'
import { useEngineCheck, useLinuxSupportCheck } from './engine-checks'
import { ExportStep } from './export-step'
import type { PluginListProps } from './local-versions-list'
import { PublishStep } from './publish-step'
import { PublishedVersionsBox } from './published-versions-box'
import styles from './ue5-course-page.module.css'
import { useCourseVersions } from './use-course-versions'
import { useExportJob } from './use-export-job'
import { usePluginWork } from './use-plugin-work'
import { usePublish } from './use-publish'
import { useTestInstalls } from './use-test-installs'

/**
 * These numbers are what onStep receives, so they have to match the numbering of whoever renders
 * this page. Only export and publish can be shown here; convert serves as the target of the button
 * for a course that has no versions yet.
 */
export const ue5PageSteps = { convert: 1, edit: 2, export: 3, publish: 4 } as const

type Ue5CoursePageProps = {
  /** The course's id as a build that its player published. */
  projectId: string
  step: typeof ue5PageSteps.export | typeof ue5PageSteps.publish
  onStep: (step: number) => void
}

/** Takes a course of the editor project out to the players: exported, tried, published. */
export default function Ue5CoursePage(props: Ue5CoursePageProps) {
  // The key starts with 'courses', 'detail', the prefix that the end of an export marks stale, so
  // this read is renewed after each export.
  const read = useQuery({
    queryKey: ['courses', 'detail', props.projectId],
    queryFn: () => coursesApi.getCourse(props.projectId),
  })
  const failed = 'The requested course could not be loaded.'
  // Data is tested instead of the read's status: once a course has loaded, a later refetch that
  // fails leaves the page standing, and with it the dialogs and running work below.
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
  // From here on the id is the one in the server's answer, not the one that was asked for, so all
  // host calls and query keys below use the same value.
  return <CoursePage {...props} projectId={read.data.course.id} />
}

/**
 * A component of its own because hooks can't follow the early return above: none of the reads, job
 * listeners and guards here start before the course has loaded.
 */
function CoursePage({ projectId, step, onStep }: Ue5CoursePageProps) {
  const { confirmLeave } = useUnsavedGuard()
  const { ensureEngine, engineDialog } = useEngineCheck()
  const { ensureLinuxSupport, linuxDialog } = useLinuxSupportCheck()
  const { versions, exports, published, hasAny, unread, reloadExports } =
    useCourseVersions(projectId)
  const tests = useTestInstalls(projectId)
  // The two checks run in order, and a refused engine check ends the matter without asking about
  // Linux support. Opening and duplicating a plugin need the engine check alone, which is why
  // usePluginWork gets ensureEngine as it is.
  const exporting = useExportJob(
    projectId,
    async () => (await ensureEngine()) && (await ensureLinuxSupport()),
  )
  const plugins = usePluginWork(projectId, ensureEngine)
  const publishing = usePublish(projectId)
  // Ended jobs can still be in the host's list. Left in, they would keep the page busy and show as
  // running work.
  const jobs = useHostJobs().filter(({ hasEnded }) => !hasEnded)
  // Busy means that this course's plugins or packages are being worked on. A publish doesn't
  // count, as it is tracked by publishing.isRunning. For example, an export of another course
  // leaves isBusy false, but if it holds the editor, isEditorTaken below is true.
  const isBusy =
    exporting.isBusy || jobs.some(job => job.kind !== 'publish' && worksOn(job, projectId))
  // Null means that no dialog is open. The dialogs compare the chosen item with the current lists
  // on each render, so they know whether its counterpart, the plugin or a package cooked from it,
  // still exists.
  const [zipToDelete, setZipToDelete] = useState<ExportZipEntry | null>(null)
  const [pluginToDelete, setPluginToDelete] = useState<string | null>(null)

  // Packages and test installs are separate reads, and both can be outdated once a package has
  // been made or deleted.
  const reloadPackages = () => {
    reloadExports()
    void tests.reload()
  }
  async function goTo(next: number) {
    // Checked before confirmLeave, so nobody is asked about unsaved changes for a move that is
    // refused anyway. The publish of another course counts here too, since isRunning covers every
    // course.
    if (exporting.isBusy || publishing.isRunning) return
    if (await confirmLeave()) onStep(next)
  }

  const isPublishStep = step === ue5PageSteps.publish
  // Both steps get this same list. Its onDelete deletes nothing yet; it only opens the dialog,
  // which is given plugins.removal for the actual work.
  const list: PluginListProps = {
    versions,
    plugins,
    isBusy,
    isEditorTaken: isBusy || jobs.some(holdsEditor),
    onDelete: setPluginToDelete,
  }
  return (
    <div className={styles.page}>
      {!getBridge() && (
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
      ) : !hasAny ? (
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
            <PublishStep
              {...{ projectId, list, exports }}
              work={{ tests, publishing, onDelete: setZipToDelete }}
              openExport={() => goTo(ue5PageSteps.export)}
            />
          ) : (
            <ExportStep
              {...{ list, exporting, reloadPackages }}
              isPublishing={publishing.isRunning}
              hasPackages={exports.length > 0}
              openPublish={() => goTo(ue5PageSteps.publish)}
            />
          )}
        </section>
      )}
      {isPublishStep && hasAny && (
        <PublishedVersionsBox projectId={projectId} published={published} isBusy={isBusy} />
      )}
      {zipToDelete && (
        <DeletePackageDialog
          zip={zipToDelete}
          hasPlugin={versions.some(({ plugin }) => isCookedFrom(zipToDelete, plugin, projectId))}
          onDeleted={reloadPackages}
          onClose={() => setZipToDelete(null)}
        />
      )}
      {pluginToDelete && (
        <DeletePluginDialog
          plugin={pluginToDelete}
          hasPackages={exports.some(zip => isCookedFrom(zip, pluginToDelete, projectId))}
          removal={plugins.removal}
          onClose={() => setPluginToDelete(null)}
        />
      )}
      {engineDialog}
      {linuxDialog}
    </div>
  )
}
