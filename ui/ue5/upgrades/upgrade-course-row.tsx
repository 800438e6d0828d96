/*
 * Draws one course of the upgrade table: its tick, engines, rebuild method, status and menu of
 * actions. The row keeps no state of its own; it reads the scanned item together with the shared
 * upgrades object, and its controls call back into that object. What a run has just reported for
 * the course goes before what the scan said in the status, whereas the menu prefers the rebuild
 * named by the scan. Deleting the published version is handed to the parent, which asks for
 * confirmation first.
 */
import type { ReactNode } from 'react'
import type { RecookCandidate, RecookMethod, RecookOutcome } from '../../../bridge/types/ue5'
import { Badge } from '../../kit/badge'
import checkbox from '../../kit/checkbox.module.css'
import { SelectField } from '../../kit/select-field'
import { type Action, ActionsMenu } from '../actions-menu'
import styles from './course-engine-upgrades.module.css'
import type { Upgrades } from './use-upgrades'

const methodWords: Record<RecookMethod, string> = {
  source: 'source re-cook',
  pak: 'pak rebuild',
}

type UpgradeCourseRowProps = {
  item: RecookCandidate
  targetEngine: string
  upgrades: Upgrades
  onDeletePublished: () => void
}

export function UpgradeCourseRow(props: UpgradeCourseRowProps) {
  const { item, targetEngine, upgrades } = props
  const { courseId, courseTitle, versionNumber, canAutoUpgrade } = item
  // The selection and the method stay as they are during a run, and during a scan, which may
  // replace the items they belong to.
  const isFixed = upgrades.run !== null || upgrades.isScanning
  // A source re-cook needs the archived source, so without it the list offers just "pak rebuild".
  const methods: RecookMethod[] = canAutoUpgrade ? ['source', 'pak'] : ['pak']
  return (
    <tr>
      <td>
        <input
          type="checkbox"
          className={checkbox.box}
          aria-label={`Select ${courseTitle}`}
          checked={upgrades.selected.has(courseId)}
          disabled={isFixed}
          onChange={event => upgrades.select(courseId, event.target.checked)}
        />
      </td>
      <th scope="row">
        {courseTitle}
        <span className={styles.muted}>{` v${versionNumber}`}</span>
      </th>
      <td className={styles.nowrap}>
        {item.upToDate ? (
          <Badge tone="success">{`up to date · ${targetEngine}`}</Badge>
        ) : (
          <>
            <Badge>{item.engineVersion ?? 'unknown'}</Badge>
            {' → '}
            <Badge tone="success">{targetEngine}</Badge>
          </>
        )}
      </td>
      <td>
        <div
          className={styles.method}
          title={
            canAutoUpgrade
              ? 'Re-cook the archived plugin source, or force a rebuild from the published pak'
              : 'No archived plugin source — only the pak rebuild is available'
          }
        >
          <SelectField
            aria-label={`Method for ${courseTitle}`}
            isSearchable={false}
            // The table scrolls sideways, and would cut the list off.
            menuPortalTarget={document.body}
            disabled={isFixed}
            options={methods.map(value => ({ value, label: methodWords[value] }))}
            value={upgrades.methodOf(courseId)}
            onChange={value => upgrades.chooseMethod(courseId, value)}
          />
        </div>
      </td>
      <td className={styles.status}>
        <UpgradeStatus item={item} outcome={upgrades.outcomes[courseId]} />
      </td>
      <td className={styles.actions}>
        <ActionsMenu items={rowActions(props)} />
      </td>
    </tr>
  )
}

/**
 * The first match wins: an outcome of a run, then a rebuild awaiting review, then a local plugin,
 * then "ready". A course with both a waiting rebuild and a local plugin therefore reads "awaiting
 * review".
 */
function UpgradeStatus({ item, outcome }: { item: RecookCandidate; outcome?: RecookOutcome }) {
  if (outcome) return <OutcomeStatus outcome={outcome} />
  const { pendingPlugin, pendingMethod, preparedAt, hasLocalPlugin } = item
  if (pendingPlugin) {
    // Anything but 'pak', a missing method included, is told as a source re-cook.
    const method = methodWords[pendingMethod === 'pak' ? 'pak' : 'source']
    const at = preparedAt ? new Date(preparedAt).toLocaleString() : ''
    return (
      <Pill
        tone="warning"
        title={`Rebuilt ${at} via ${method} — open it in the editor, then select + Publish. Re-running Rebuild replaces it.`}
        below={<code>{pendingPlugin}</code>}
      >
        awaiting review
      </Pill>
    )
  }
  if (hasLocalPlugin) {
    return (
      <Pill
        tone="info"
        title="A local plugin exists — the rebuild lands as a new _v<N> local version, leaving it untouched"
      >
        local → new version
      </Pill>
    )
  }
  return <span className={styles.muted}>ready</span>
}

/**
 * Tells failure, a rebuild to be reviewed and a published course apart. A prepared outcome is a
 * success that still needs somebody, hence the warning tone.
 */
function OutcomeStatus({ outcome }: { outcome: RecookOutcome }) {
  const { ok, prepared, asNewVersion, plugin, rescued, rescuedMeshes, rescuedActors } = outcome
  if (!ok) {
    // Shown below the badge and again as its tooltip, with fixed words where the outcome brings no
    // text.
    const error = outcome.error || 'unknown error'
    return (
      <Pill tone="danger" title={error} below={<span className={styles.failure}>{error}</span>}>
        ✗ failed
      </Pill>
    )
  }
  // Used only when rescued is set. Missing counts read as 0: three meshes and no actor count give
  // "3 custom mesh(es), 0 actor(s) recovered".
  const recovered = `Rebuilt from pak: ${rescuedMeshes ?? 0} custom mesh(es), ${rescuedActors ?? 0} actor(s) recovered`
  return (
    <Pill
      tone={prepared ? 'warning' : 'success'}
      title={rescued ? recovered : undefined}
      below={plugin && <code>{plugin}</code>}
    >
      {prepared
        ? '✓ rebuilt — review in editor'
        : `✓ published${asNewVersion ? ' (new local version)' : ''}`}
    </Pill>
  )
}

/**
 * A badge with an optional second line. A missing or empty below leaves out the line and its
 * spacing.
 */
const Pill = ({
  tone,
  title,
  below,
  children,
}: {
  tone: 'success' | 'warning' | 'info' | 'danger'
  title?: string
  below?: ReactNode
  children: ReactNode
}) => (
  <>
    <Badge tone={tone} title={title}>
      {children}
    </Badge>
    {below && <div className={styles.below}>{below}</div>}
  </>
)

/**
 * Builds the menu anew on each render, so its entries follow the run, the outcomes and the
 * downloads.
 */
function rowActions(props: UpgradeCourseRowProps): Action[] {
  const { item, targetEngine, upgrades, onDeletePublished } = props
  const { courseId, engineVersion, canAutoUpgrade, versionNumber } = item
  const outcome = upgrades.outcomes[courseId]
  // The name of the local rebuild, if there is one. The scan's word comes first; an outcome fills
  // in when the scan names none, but only a good one from the rebuild stage. With ok, prepared and
  // plugin 'A_v2' the menu opens 'A_v2'; after a failed or published outcome it gets undefined,
  // and both rebuild entries drop out.
  const rebuild =
    item.pendingPlugin ?? (outcome?.ok && outcome.prepared ? outcome.plugin : undefined)
  // Once the source is on this machine, the same place in the menu opens it instead of offering
  // the download.
  const source = upgrades.sources[courseId]
  const isDownloading = upgrades.downloading.has(courseId)
  // Covers opening and deleting a rebuild and deleting the published version. Downloading or
  // opening the archived source stays possible during a run.
  const disabled = upgrades.run !== null
  // Entries whose condition fails leave false in the list, which keeps the order of the menu
  // readable in one place.
  const actions: (Action | undefined | false)[] = [
    rebuild !== undefined && {
      label: 'Open rebuild in UE5',
      title: "Open the rebuilt course's map in the target-engine editor",
      disabled,
      onClick: () => upgrades.openRebuild(rebuild),
    },
    canAutoUpgrade &&
      (source
        ? {
            label: `Open source in UE ${source.engineVersion ?? '?'}`,
            title: `Open the untouched archived source in the editor it was authored in (${source.installDir})`,
            onClick: () => upgrades.openSource(source),
          }
        : {
            label: isDownloading ? 'Downloading source…' : 'Download source',
            title: `Download the archived plugin source into the ${engineVersion && engineVersion !== targetEngine ? `LEGACY project (UE ${engineVersion})` : 'Plotwright project'} — nothing is rebuilt or published`,
            disabled: isDownloading,
            onClick: () => upgrades.downloadSource(item),
          }),
    rebuild !== undefined && {
      label: 'Delete local rebuild',
      title:
        'Delete the rebuilt plugin folder and clear its awaiting-review state. Nothing published is touched.',
      danger: true,
      disabled,
      // Takes the name along with the item, because the name may come from an outcome that the
      // item knows nothing of.
      onClick: () => upgrades.deleteRebuild(item, rebuild),
    },
    {
      label: `Delete published v${versionNumber}…`,
      title: 'Delete this published version. Works across owners.',
      danger: true,
      disabled,
      onClick: onDeletePublished,
    },
  ]
  // Removes the placeholders; TypeScript narrows the type by this test, so no cast is needed.
  return actions.filter(action => !!action)
}
