/*
 * Shows the published versions of a course in a table and lets the player download, activate,
 * deactivate or delete them. A menu entry that changes a version does not write at once: it stores
 * the change and the version in `asked`, which opens a dialog, and only the dialog's confirm
 * button runs the matching write. A write that succeeds closes the dialog through `onSaved`, while
 * one that fails leaves it open with the reason. Downloads and the restoring of plugin source skip
 * the dialog and tell their end by toasts.
 */
import { type UseQueryResult, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { PublishedVersion } from '../../../server/types/courses'
import { coursesApi } from '../../frame/api/server'
import { withLogin } from '../../frame/api-auth'
import { getBridge } from '../../frame/bridge'
import { failureText, showFailure } from '../../frame/failure-text'
import { showEndToSamePlayer } from '../../frame/host-job'
import { retryAfterSignIn } from '../../frame/password-needed'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { Table } from '../../kit/table'
import { showToast } from '../../kit/toast'
import { type Action, ActionsMenu } from '../actions-menu'
import { showRestoreEnd } from '../editor-job-ends'
import { HoverTip } from '../hover-tip'
import styles from './published-versions-box.module.css'
import { staleAfterPublishing } from './stale-after-publishing'
import { type VersionChange, versionChanges } from './version-changes'

type PublishedVersionsBoxProps = {
  /**
   * The query is owned by the caller; this box reads its data and, as long as there is none, its
   * loading or failed state.
   */
  projectId: string
  published: UseQueryResult<PublishedVersion[]>
  /** Something is at work on the course's files. */
  isBusy: boolean
}

/** Every version of the course that the server holds; players download the active one. */
export function PublishedVersionsBox(props: PublishedVersionsBoxProps) {
  const { projectId, published, isBusy } = props
  const cache = useQueryClient()
  const { data: versions } = published
  // The change and its version are kept as one value, so the dialog cannot pair a change with the
  // wrong version. Null means that no dialog is open.
  const [asked, ask] = useState<{ change: VersionChange; version: PublishedVersion } | null>(null)

  // All three writes outdate the same queries, since each can alter which build is playable.
  const stale = staleAfterPublishing
  const onSaved = () => ask(null)
  // One write for each kind of change, under the same keys as `versionChanges`. That lets
  // `writes[change]` and `versionChanges[change]` be looked up together, so a new kind of change
  // needs an entry in both.
  const writes = {
    activate: useWrite({
      write: (id: string) => coursesApi.setActiveVersion(projectId, id),
      stale,
      onSaved,
    }),
    deactivate: useWrite({
      write: (id: string) => coursesApi.deactivateVersion(projectId, id),
      stale,
      onSaved,
    }),
    delete: useWrite({
      write: (id: string) => coursesApi.deleteVersion(projectId, id),
      stale,
      onSaved,
    }),
  }
  // `Object.keys` is typed as plain strings, hence the cast. The order of these keys is also the
  // order in which failures are listed.
  const changes = Object.keys(versionChanges) as VersionChange[]
  // One pending write disables the changing entries in the menus of all versions, so a second
  // change cannot be started from a menu before the first has ended.
  const isChanging = changes.some(change => writes[change].isPending)

  async function restoreSource(version: PublishedVersion) {
    // Restoring source is work for the desktop app; without a bridge this returns before any
    // toast.
    const bridge = getBridge()
    if (!bridge) return
    showToast('Downloading plugin source…', 'info')
    const restoring = withLogin(auth => bridge.restoreCourseSource(auth, projectId, version.id))
    // The job is passed on as a promise that is still running, and `showRestoreEnd` gets the query
    // cache along with its answer.
    await showEndToSamePlayer(restoring, answer => showRestoreEnd(answer, cache))
  }

  // Builds the menu of one version. An active version with two platforms and a source archive gets
  // five entries: two downloads, the source, Deactivate and Delete. One without platforms or
  // source gets three.
  const actionsOf = (version: PublishedVersion): Action[] => {
    const { platforms, hasSourceArchive, isActive } = version
    const askFor = (change: VersionChange) => () => {
      // Clears the error of an earlier try before the dialog opens; otherwise it would open with a
      // failure that may concern another version.
      writes[change].reset()
      ask({ change, version })
    }
    return [
      ...(platforms.length > 0
        ? platforms.map(({ platform }) => ({
            label: `Download ${platform}`,
            onClick: () => download(projectId, version, platform),
          }))
        : [{ label: 'Download', onClick: () => download(projectId, version) }]),
      ...(hasSourceArchive
        ? [
            {
              label: 'Download source',
              disabled: isChanging || isBusy,
              onClick: () => restoreSource(version),
            },
          ]
        : []),
      isActive
        ? { label: 'Deactivate', disabled: isChanging, onClick: askFor('deactivate') }
        : { label: 'Activate', disabled: isChanging, onClick: askFor('activate') },
      { label: 'Delete', danger: true, disabled: isChanging, onClick: askFor('delete') },
    ]
  }

  // An error that is null passes through `&&` as null and is filtered out, so only failed writes
  // leave a text. These stay on the page after the dialog is cancelled, until the same kind of
  // change is asked for again.
  const failures = changes
    .map(
      change =>
        writes[change].error && failureText(writes[change].error, versionChanges[change].failed),
    )
    .filter(text => text !== null)

  return (
    <section className={styles.box} aria-labelledby="published-versions">
      <h2 id="published-versions" className={styles.heading}>
        Published versions {versions && <Badge>{versions.length}</Badge>}
      </h2>
      <p className={styles.hint}>
        Choose the active build, download, or remove past versions. New versions are created from
        the Publish step above.
      </p>
      {!versions && (
        <ReadState
          read={published}
          loading="Loading versions..."
          failed="Failed to load versions."
        />
      )}
      {failures.map(text => (
        <p key={text} role="alert" className={styles.failure}>
          {text}
        </p>
      ))}
      {versions && (
        <Table>
          <thead>
            <tr>
              <th>Version</th>
              <th>Engine</th>
              <th>Files</th>
              <th>Uploaded</th>
              <th>Actions</th>
            </tr>
          </thead>
          <tbody>
            {versions.length === 0 && (
              <tr>
                <td colSpan={5}>No versions found for this course.</td>
              </tr>
            )}
            {versions.map(version => (
              <VersionRow key={version.id} version={version} actions={actionsOf(version)} />
            ))}
          </tbody>
        </Table>
      )}
      {asked && <ChangeDialog {...asked} write={writes[asked.change]} onCancel={() => ask(null)} />}
    </section>
  )
}

/**
 * Fetches a fresh download address, then leaves the download to the desktop app or, without one,
 * to a browser tab.
 */
async function download(projectId: string, version: PublishedVersion, platform?: string) {
  // Without a platform, or with one that is not listed, the search finds nothing and the version's
  // own file name is used.
  const { fileName } = version.platforms.find(one => one.platform === platform) ?? version
  try {
    // The request is wrapped in a function so that it can be sent once more after a sign-in.
    const { downloadUrl } = await retryAfterSignIn(() =>
      coursesApi.getVersionDownloadUrl(projectId, version.id, platform),
    )
    const bridge = getBridge()
    // In a browser the tab takes over the download, so its end is not known here and no toast
    // follows.
    if (!bridge) {
      open(downloadUrl, '_blank', 'noopener,noreferrer')
      return
    }
    const { ok, canceled, error } = await bridge.downloadFileToDisk(downloadUrl, fileName)
    // A player who cancels the save dialog gets no message; any other end is told.
    if (ok) showToast(`Downloaded ${fileName}`, 'success')
    else if (!canceled) showToast(error || 'Download failed')
  } catch (error) {
    showFailure(error, 'Download failed')
  }
}

/**
 * Steps are by 1024: 1023 gives "1023 B", 1536 gives "1.5 KB" and 5242880 gives "5.0 MB".
 * Megabytes are the largest unit, so 2 GiB reads "2048.0 MB".
 */
export function formatExportSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`
}

/**
 * Only a missing size becomes a dash; a size of 0 reads "0 B".
 */
const sizeText = (bytes: number | null | undefined) =>
  bytes === null || bytes === undefined ? '—' : formatExportSize(bytes)

/** Of builds from before versions noted their engine. */
const earlierEngine = '5.7'

/**
 * The earlier engine is named only for a migrated version, and left out if it is not known. From
 * 5.7 to 5.8 the tip ends in "from 5.7 to 5.8."; without the first number it ends in "to 5.8."
 */
function engineTip({ engineVersion, autoMigrated, migratedFromEngineVersion }: PublishedVersion) {
  const engine = engineVersion || earlierEngine
  if (!autoMigrated) return `Cooked with Unreal Engine ${engine}.`
  const from = migratedFromEngineVersion ? ` from ${migratedFromEngineVersion}` : ''
  return `Auto-migrated by an engine upgrade${from} to ${engine}.`
}

function VersionRow({ version, actions }: { version: PublishedVersion; actions: Action[] }) {
  // The file name and size taken here serve versions without a platform list. Inside the platform
  // loop the same names stand for each platform's own file.
  const { versionLabel, isActive, engineVersion, platforms, fileName, fileSizeBytes } = version
  return (
    <tr className={isActive ? styles.active : undefined}>
      <th scope="row">
        <HoverTip
          tip={
            isActive
              ? 'Active version — the one players download.'
              : 'Inactive version — activate it to make it the live download.'
          }
        >
          {isActive && <span className={styles.dot}>● </span>}
          {versionLabel}
        </HoverTip>
      </th>
      <td>
        <HoverTip tip={engineTip(version)}>
          <Badge tone="info">{`UE ${engineVersion || earlierEngine}`}</Badge>
        </HoverTip>
      </td>
      <td className={styles.files}>
        {platforms.length > 0 ? (
          platforms.map(({ platform, fileName, fileSizeBytes }) => (
            <div key={platform} className={styles.file}>
              <Badge>{platform}</Badge>
              <span title={fileName}>{fileName}</span>
              <small>{sizeText(fileSizeBytes)}</small>
            </div>
          ))
        ) : (
          <div className={styles.file}>
            <span title={fileName}>{fileName}</span>
            <small>{sizeText(fileSizeBytes)}</small>
          </div>
        )}
      </td>
      <td>{new Date(version.createdAt).toLocaleString()}</td>
      <td>
        <ActionsMenu items={actions} />
      </td>
    </tr>
  )
}

type ChangeDialogProps = {
  change: VersionChange
  version: PublishedVersion
  /**
   * Just the part of a write that the dialog uses, so any of the three fits.
   */
  write: { mutate(id: string): void; isPending: boolean; error: Error | null }
  onCancel: () => void
}

/**
 * Confirming does not close the dialog: both buttons lock while the write runs, and the parent
 * removes the dialog once it has succeeded. After a failure they unlock, so the player can try
 * again or cancel. The warning shows only for the active version, and only if this kind of change
 * has one.
 */
function ChangeDialog({ change, version, write, onCancel }: ChangeDialogProps) {
  const { title, words, warning, confirm, working, failedHere } = versionChanges[change]
  const { versionLabel, isActive, id } = version
  return (
    <ConfirmDialog
      open
      title={title(versionLabel)}
      confirmLabel={write.isPending ? working : confirm}
      destructive={change === 'delete'}
      confirmDisabled={write.isPending}
      cancelDisabled={write.isPending}
      onConfirm={() => write.mutate(id)}
      onCancel={onCancel}
    >
      <p>{words(versionLabel)}</p>
      {isActive && warning && <p>{warning}</p>}
      {write.error && (
        <p role="alert" className={styles.failure}>
          {failureText(write.error, failedHere)}
        </p>
      )}
    </ConfirmDialog>
  )
}
