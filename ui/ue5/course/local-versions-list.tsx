/*
 * Lists the course's plugins in the editor project, once with buttons to open and export them and
 * once with the packages cooked from each. Both lists are built from the same frame and the same
 * plugin row, which takes its extra buttons as children and its packages through `below`. The
 * props in `PluginListProps` are spread down to each row, whose menu then locks by the same two
 * flags as the buttons beside it. Packages that belong to no listed plugin, and a test build whose
 * zip is gone, get places of their own at the end of the publish list.
 */
import type { ReactNode } from 'react'
import type { CoursePluginVersion, ExportZipEntry } from '../../../bridge/types/ue5'
import { Button } from '../../kit/button'
import { ActionsMenu } from '../actions-menu'
import { groupExports } from './course-exports'
import { ExportRow, type ExportRowWork, UninstallButton } from './export-row'
import styles from './ue5-course-page.module.css'
import type { PluginWork } from './use-plugin-work'

export type PluginListProps = {
  versions: readonly CoursePluginVersion[]
  plugins: PluginWork
  /** Something is at work on this course. */
  isBusy: boolean
  /** The editor is at work, for whichever course. */
  isEditorTaken: boolean
  /**
   * Gets the plugin's name straight from the menu click; the list itself asks for no confirmation.
   */
  onDelete: (plugin: string) => void
}

/** The course's plugins in the editor project, to be opened or exported. */
export const PluginsToExport = ({
  onExport,
  ...list
}: PluginListProps & { onExport: (plugin: string) => void }) => {
  // The two flags lock different things. While the editor works for another course,
  // `isEditorTaken` disables Export here, but `isBusy` is false, so the level can still be opened
  // and the button keeps the label Export instead of Working….
  const { plugins, isBusy, isEditorTaken } = list
  return (
    <ProjectBlock hint="Open or export any of them. Each export is named after the plugin it was cooked from.">
      {list.versions.map(version => (
        <PluginRow key={version.plugin} version={version} {...list}>
          <Button
            size="sm"
            title="Open this plugin's course level in UE5"
            disabled={isBusy}
            onClick={() => plugins.openInEditor(version.plugin)}
          >
            Open in UE5
          </Button>
          <Button
            size="sm"
            variant="primary"
            title="Cook this plugin into a packaged build"
            disabled={isEditorTaken}
            onClick={() => onExport(version.plugin)}
          >
            {isBusy ? 'Working…' : 'Export'}
          </Button>
        </PluginRow>
      ))}
    </ProjectBlock>
  )
}

/** The same plugins with the packages that were cooked from each. */
export function PluginsToPublish({
  projectId,
  exports,
  work,
  ...list
}: PluginListProps & {
  projectId: string
  exports: readonly ExportZipEntry[]
  work: ExportRowWork
}) {
  // The groups are looked up by plugin name. `others` is drawn as a list of its own, so a package
  // stays within reach after its plugin is deleted.
  const { ofPlugin, others } = groupExports(exports, list.versions, projectId)
  const { tests } = work
  const { installed, target } = tests
  // True when a test build is installed but no listed zip has its source's name. With `gone.zip`
  // installed and only `a.zip` in the list, no row would carry the In game badge or the uninstall
  // button, so a separate row offers them the way out.
  const isOrphan =
    installed !== null && !exports.some(({ fileName }) => fileName === installed.sourceZip)
  return (
    <ProjectBlock hint="Publish a cooked export. Each plugin's exports are listed under it.">
      {list.versions.map(version => {
        // A plugin without exports may have no entry in the map; the empty list then leads to the
        // hint to cook it.
        const zips = ofPlugin.get(version.plugin) ?? []
        return (
          <PluginRow
            key={version.plugin}
            version={version}
            {...list}
            below={
              zips.length > 0 ? (
                <ul className={styles.exports}>
                  {zips.map(zip => (
                    <ExportRow key={zip.path} zip={zip} work={work} />
                  ))}
                </ul>
              ) : (
                <p className={styles.none}>No exports yet — cook this one on the Export step.</p>
              )
            }
          />
        )
      })}
      {isOrphan && (
        <li className={styles.row}>
          <p className={styles.what}>
            {`A test build of this course is installed in ${target}${installed.sourceZip && ` from ${installed.sourceZip}`}, which is no longer in this list.`}
          </p>
          <UninstallButton tests={tests} />
        </li>
      )}
      {others.length > 0 && (
        <li>
          <h4 className={styles.others}>Other exports</h4>
          <ul className={styles.exports}>
            {others.map(zip => (
              <ExportRow key={zip.path} zip={zip} work={work} />
            ))}
          </ul>
        </li>
      )}
    </ProjectBlock>
  )
}

/**
 * The children land directly in a `ul`, so each of them has to be an `li`.
 */
const ProjectBlock = ({ hint, children }: { hint: string; children: ReactNode }) => (
  <section className={styles.project}>
    <h3>In your UE5 project</h3>
    <p className={styles.hint}>{hint}</p>
    <ul className={styles.rows}>{children}</ul>
  </section>
)

/**
 * Callers spread their whole list into a row, `versions` included; the row takes the one version
 * it draws from `version` instead.
 */
function PluginRow({
  version: { plugin, versionNumber, createdAt },
  plugins,
  isBusy,
  isEditorTaken,
  onDelete,
  children,
  below,
}: Omit<PluginListProps, 'versions'> & {
  version: CoursePluginVersion
  children?: ReactNode
  /**
   * Drawn inside the same `li` but under the row's line, so packages stay grouped with their
   * plugin.
   */
  below?: ReactNode
}) {
  return (
    <li>
      <div className={styles.row}>
        <span className={styles.number}>{`#${versionNumber}`}</span>
        <div className={styles.what}>
          <span className={styles.name}>{plugin}</span>
          <small>{new Date(createdAt).toLocaleString()}</small>
        </div>
        <div className={styles.buttons}>
          {children}
          <ActionsMenu
            items={[
              {
                label: 'Duplicate',
                title: 'Copy this plugin (with its current edits) into a new one',
                disabled: isEditorTaken,
                // Copying waits for the editor whichever course it works for, while Delete below
                // waits only for work on this course.
                onClick: () => plugins.duplicate(plugin),
              },
              {
                label: 'Open folder',
                title: "Show this plugin's folder in the file explorer",
                // Showing the folder changes nothing, so this entry has no lock.
                onClick: () => plugins.openFolder(plugin),
              },
              {
                label: 'Delete',
                title: "Delete this plugin's files",
                danger: true,
                disabled: isBusy,
                onClick: () => onDelete(plugin),
              },
            ]}
          />
        </div>
      </div>
      {below}
    </li>
  )
}
