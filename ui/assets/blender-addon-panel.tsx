/*
 * Shows which Blenders were found and installs the add-on into them at the press of a button. The
 * status query gives the installs and the add-on's version, from which the button's label and the
 * lines below it are worked out. Pressing it runs the install mutation, whose outcomes then take
 * the place of the list. The mutation makes the status stale, so the label follows the new state
 * while the outcomes stay.
 */
import type { BlenderAddonStatus } from '../../bridge/types/assets'
import { failureText } from '../frame/failure-text'
import { Button } from '../kit/button'
import { useBlenderAddonStatus, useInstallBlenderAddon } from './asset-queries'
import { blenderInstallLine, blenderOutcomeLine, joinList } from './asset-words'
import styles from './blender-addon-panel.module.css'

export function BlenderAddonPanel() {
  const { data: status, isPending, error } = useBlenderAddonStatus()
  // Its data, once there, hides the list of Blenders in favour of what the install did in each.
  // The list doesn't come back with the next status.
  const install = useInstallBlenderAddon()
  // Empty until the status arrives, which keeps the button disabled while Blender is still being
  // looked for.
  const supported = status?.installs.filter(one => one.supported) ?? []
  // Names the supported ones only, as the button's title and the progress line are about where the
  // add-on will go.
  const versions = joinList(supported.map(({ version }) => version))
  // Null both before the status is there and when the launcher has no add-on. The message about a
  // missing add-on therefore checks the status as well.
  const addonVersion = status?.addonVersion ?? null

  return (
    <div className={styles.panel}>
      <header className={styles.header}>
        <div>
          <h3>
            The TeskGolf add-on for Blender
            {addonVersion && ` (${addonVersion})`}
          </h3>
          <p className={styles.note}>
            Each material shown as the game will draw it, its ball surface, budget checks, LODs,
            collision and Send to TeskGolf.
          </p>
        </div>
        <Button
          title={
            supported.length > 0
              ? `Copy the TeskGolf add-on into Blender ${versions} and turn it on: its panel is the TeskGolf tab in the 3D view's sidebar`
              : 'Install Blender 4.2 or newer first'
          }
          disabled={supported.length === 0 || addonVersion === null || install.isPending}
          onClick={() => install.mutate()}
        >
          {install.isPending ? 'Installing…' : installLabel(supported, addonVersion)}
        </Button>
      </header>
      <div className={styles.status} aria-live="polite">
        {isPending && <p>Looking for Blender…</p>}
        {error && !status && (
          <p className={styles.failed}>{failureText(error, "Blender couldn't be looked for.")}</p>
        )}
        {status && addonVersion === null && (
          <p>This launcher doesn't have the add-on to install.</p>
        )}
        {status && supported.length === 0 && <NoBlender installs={status.installs} />}
        {status && supported.length > 0 && !install.data && (
          <ul aria-label="Blender versions">
            {status.installs.map(one => (
              <li key={one.exe} data-supported={one.supported}>
                {blenderInstallLine(one, addonVersion)}
              </li>
            ))}
          </ul>
        )}
        {install.isPending && <p>{`Installing into Blender ${versions}…`}</p>}
        {install.data && (
          <>
            <ul aria-label="What the install did">
              {install.data.map(done => (
                <li
                  key={done.version}
                  className={done.outcome === 'failed' ? styles.failed : styles.installed}
                >
                  {blenderOutcomeLine(done)}
                </li>
              ))}
            </ul>
            {install.data.some(({ outcome }) => outcome !== 'failed') && (
              <p>
                If Blender is open, close and reopen it. The add-on is the TeskGolf tab in the 3D
                view's sidebar.
              </p>
            )}
          </>
        )}
        {install.error && (
          <p className={styles.failed}>
            {failureText(install.error, "The add-on couldn't be installed.")}
          </p>
        )}
      </div>
    </div>
  )
}

type Installs = BlenderAddonStatus['installs']

/**
 * With the add-on at 1.1.0, Blenders at 1.1.0 and 1.1.0 give 'Reinstall', 1.0.0 and none give
 * 'Update', and none at all gives 'Install'.
 */
function installLabel(supported: Installs, addonVersion: string | null): string {
  const isCurrent = (one: Installs[number]) => one.installedVersion === addonVersion
  // Both checks before every() matter. Without a known add-on version, a Blender that has none
  // would match as null equals null, and every() is true for an empty list.
  if (addonVersion && supported.length > 0 && supported.every(isCurrent))
    return 'Reinstall Blender add-on'
  // One Blender with the add-on is enough, even if the others would get it for the first time.
  if (supported.some(one => one.installedVersion)) return 'Update Blender add-on'
  return 'Install Blender add-on'
}

/**
 * Drawn only when no supported Blender was found, so whatever is in installs is too old.
 */
function NoBlender({ installs }: { installs: Installs }) {
  // An empty string when nothing was found, which picks the other sentence below.
  const found = joinList(installs.map(({ version }) => version))
  // Agrees with the number found: '3.6 is too old', but '3.3 and 3.6 are too old'.
  const verb = installs.length === 1 ? 'is' : 'are'
  return (
    <p>
      {found
        ? `Blender ${found} ${verb} too old for the add-on: it needs Blender 4.2 or newer.`
        : "Blender 4.2 or newer wasn't found."}{' '}
      <a
        href="https://www.blender.org/download/"
        target="_blank"
        rel="noreferrer"
        title="Download Blender, free, from Blender's own site, then come back here"
      >
        Get Blender
      </a>
    </p>
  )
}
