/*
 * Shows administrators the published courses with their engines, and lets them rebuild courses as
 * local versions and then publish the reviewed ones. The page first checks for the desktop bridge
 * and the admin role; only then is the list mounted, which calls useUpgrades once and hands the
 * result to the rows, the run controls and the delete dialog. These therefore share one scan, one
 * selection and one run. Ticks in the rows decide what the two stage buttons send to start, and
 * progress comes back through run, log and outcomes. While run is not null, neither a new stage
 * nor a rescan can be started.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { RecookCandidate } from '../../../bridge/types/ue5'
import { useAuth } from '../../frame/auth-provider'
import { getBridge } from '../../frame/bridge'
import { Page } from '../../frame/page'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { EmptyState } from '../../kit/empty-state'
import { Notice } from '../../kit/notice'
import { Table } from '../../kit/table'
import { TextField } from '../../kit/text-field'
import styles from './course-engine-upgrades.module.css'
import { UpgradeCourseRow } from './upgrade-course-row'
import { type UpgradeStage, type Upgrades, useUpgrades } from './use-upgrades'

/** For administrators: moves published courses to the engine of this machine. */
export default function CourseEngineUpgrades() {
  // Null outside the desktop app. That is asked before the role, so in the web app an
  // administrator also gets the desktop notice.
  const bridge = getBridge()
  const { authState } = useAuth()
  return (
    <Page className={styles.page}>
      <header className={styles.intro}>
        <h1>Course Engine Upgrades</h1>
        <p>
          Two-part process: <b>Rebuild</b> re-creates each course on the current engine (from the
          archived plugin source, or reconstructed from the published pak) as a local version to
          review in the editor; <b>Publish</b> then cooks and publishes the reviewed version. Either
          method can be forced against any course, even one already up to date.
        </p>
        <p>
          Each row's <b>Actions</b> menu opens a rebuild awaiting review, and — separately from the
          upgrade flow — downloads a course's archived plugin source and opens it in the engine that
          cooked it, untouched: no rebuild, no publish, nothing registered. Use that to look at the
          original before deciding how to upgrade. Courses on an older engine land in the legacy
          project from Settings.
        </p>
      </header>
      {!bridge ? (
        <Notice>This tool is only available in the desktop app.</Notice>
      ) : authState?.user.role !== 'admin' ? (
        <Notice>Admin access required.</Notice>
      ) : (
        <UpgradeList bridge={bridge} />
      )}
    </Page>
  )
}

/**
 * Mounted only behind both checks of the page, so the hook gets a real bridge and doesn't run for
 * players.
 */
function UpgradeList({ bridge }: { bridge: Bridge }) {
  const upgrades = useUpgrades(bridge)
  // The course whose deletion is being asked about. The dialog exists only while this is set, so
  // its typed confirmation starts empty on each opening.
  const [toDelete, setToDelete] = useState<RecookCandidate | null>(null)
  const { scan, isScanning, scanError, run } = upgrades
  // No scan yet and a scan without courses both give an empty list here; the markup below asks for
  // scan itself, so "No published courses found." waits for a real answer.
  const items = scan?.items ?? []
  const outdated = items.filter(({ upToDate }) => !upToDate).length
  return (
    <>
      <div className={styles.bar}>
        <p>
          Target engine <Badge tone="success">{scan?.targetEngine ?? '?'}</Badge>
          {scan && ` · ${items.length} course(s), ${outdated} need upgrading`}
        </p>
        <Button disabled={isScanning || run !== null} onClick={upgrades.look}>
          {isScanning ? 'Scanning…' : 'Rescan'}
        </Button>
      </div>
      {scanError && <Notice tone="danger">{scanError}</Notice>}
      {scan && items.length === 0 && <EmptyState title="No published courses found." />}
      {scan && items.length > 0 && (
        <>
          <Table className={styles.table}>
            <thead>
              <tr>
                <th aria-label="Selected" />
                <th>Course</th>
                <th>Engine</th>
                <th>Method</th>
                <th>Status</th>
                <th className={styles.actions}>Actions</th>
              </tr>
            </thead>
            <tbody>
              {items.map(item => (
                <UpgradeCourseRow
                  key={item.courseId}
                  item={item}
                  targetEngine={scan.targetEngine}
                  upgrades={upgrades}
                  onDeletePublished={() => setToDelete(item)}
                />
              ))}
            </tbody>
          </Table>
          <RunControls items={items} upgrades={upgrades} />
        </>
      )}
      {toDelete && (
        <DeletePublishedDialog
          item={toDelete}
          upgrades={upgrades}
          onClose={() => setToDelete(null)}
        />
      )}
    </>
  )
}

function RunControls({ items, upgrades }: { items: RecookCandidate[]; upgrades: Upgrades }) {
  const { selected, run, log, start, cancel, methodOf } = upgrades
  // Filtered from the scanned items, so an id that is still selected but no longer listed is
  // neither counted nor sent.
  const chosen = items.filter(({ courseId }) => selected.has(courseId))
  // A subset of the ticked courses: with two ticked and one of them holding a rebuild, the buttons
  // read "Rebuild 2 selected" and "Publish 1 reviewed". A course without a rebuild is thus left
  // out of publishing, even when ticked.
  const reviewed = chosen.filter(({ pendingPlugin }) => pendingPlugin)
  // Counts over the whole list, ticked or not, unlike the two above.
  const waiting = items.filter(({ pendingPlugin }) => pendingPlugin).length
  // Returns the click handler rather than starting anything, since it is called while rendering.
  const begin = (stage: UpgradeStage, courses: RecookCandidate[]) => () =>
    start(
      stage,
      courses.map(({ courseId }) => courseId),
    )
  /** A running stage tells its progress on its own button. */
  const label = (stage: UpgradeStage, working: string, idle: string) => {
    // The other stage's button keeps its idle words during a run; it is merely disabled.
    if (run?.stage !== stage) return idle
    // The position is missing until the first progress arrives, so the label goes from
    // "Rebuilding…" to "Rebuilding 1/2".
    return run.at ? `${working} ${run.at.index}/${run.at.total}` : `${working}…`
  }
  return (
    <>
      <div className={styles.bar}>
        <p className={styles.muted}>
          Rebuild creates a local <code>_v&lt;N&gt;</code> version to review in the editor — nothing
          is published until you publish it here.{waiting > 0 && ` ${waiting} awaiting review.`}
        </p>
        <div className={styles.buttons}>
          {run && (
            <Button disabled={run.isCancelling} onClick={cancel}>
              {run.isCancelling ? 'Cancelling…' : 'Cancel'}
            </Button>
          )}
          <Button
            title="Stage 1: rebuild the selected courses as local versions for review (re-running replaces an unpublished rebuild)"
            disabled={run !== null || chosen.length === 0}
            onClick={begin('prepare', chosen)}
          >
            {label('prepare', 'Rebuilding', `Rebuild ${chosen.length} selected`)}
          </Button>
          <Button
            variant="primary"
            title="Stage 2: cook + publish the selected courses' reviewed rebuilds"
            disabled={run !== null || reviewed.length === 0}
            onClick={begin('publish', reviewed)}
          >
            {label('publish', 'Publishing', `Publish ${reviewed.length} reviewed`)}
          </Button>
        </div>
      </div>
      {chosen.some(({ courseId }) => methodOf(courseId) === 'pak') && (
        <Notice>
          Pak-rebuild selections reconstruct the plugin from the published pak: surfaces (with every
          sculpt), custom meshes, placed actors, trees, and grass come back editable. Paks cooked by
          an older engine need the legacy project configured in Settings; custom materials/textures
          and Blueprint actors can't be recovered.
        </Notice>
      )}
      {(run || log.length > 0) && <UpgradeLog>{log.join('\n')}</UpgradeLog>}
    </>
  )
}

/**
 * Gets the log as one joined string. Strings compare by value, so the effect runs when the text
 * changes and not on other renders.
 */
function UpgradeLog({ children }: { children: ReactNode }) {
  const box = useRef<HTMLPreElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line is scrolled to
  useLayoutEffect(() => {
    // Runs after the new text is in the page but before it is painted, so the box doesn't flash at
    // its old position.
    box.current?.scrollTo(0, box.current.scrollHeight)
  }, [children])
  return (
    <pre ref={box} role="log" aria-label="Log of the run" className={styles.log}>
      {children}
    </pre>
  )
}

/**
 * Compared exactly: "delete" or a trailing space keeps the button disabled.
 */
const confirmation = 'DELETE'

function DeletePublishedDialog(props: {
  item: RecookCandidate
  upgrades: Upgrades
  onClose: () => void
}) {
  const { item, upgrades, onClose } = props
  const [typed, setTyped] = useState('')
  const [isDeleting, setDeleting] = useState(false)
  return (
    <ConfirmDialog
      open
      title={`Delete published v${item.versionNumber}?`}
      confirmLabel="Delete"
      destructive
      busy={isDeleting}
      confirmDisabled={typed !== confirmation}
      onCancel={onClose}
      onConfirm={async () => {
        // Marks the dialog busy for as long as the deletion takes.
        setDeleting(true)
        // Closes only when the deletion reports success. Otherwise the dialog stays open with the
        // typed word in place, ready for another try.
        if (await upgrades.deletePublished(item)) onClose()
        setDeleting(false)
      }}
    >
      <p>
        {`Players will no longer be able to download v${item.versionNumber} of “${item.courseTitle}”. As an admin this works on courses you do not own: check the course name.`}
      </p>
      <TextField
        label="Type DELETE to confirm"
        value={typed}
        autoComplete="off"
        onChange={setTyped}
      />
    </ConfirmDialog>
  )
}
