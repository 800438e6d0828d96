import type { Bridge } from '../../bridge/operations'
import { useAuth } from '../frame/auth-provider'
import { getBridge, isWindowsDesktop } from '../frame/bridge'
import { DesktopAppRequired } from '../frame/desktop-app-required'
import { Page } from '../frame/page'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { PageHeader } from '../kit/page-header'
import { EngineCard } from './engine-card'
import { type LauncherSettingsControl, useLauncherSettings } from './launcher-settings'
import { LegacyProjectCard } from './legacy-project-card'
import styles from './settings-page.module.css'

export default function SettingsPage() {
  const bridge = getBridge()
  if (bridge) return <DesktopSettings bridge={bridge} />
  return (
    <DesktopAppRequired>
      Open this in the Tesk Golf desktop app to change settings.
    </DesktopAppRequired>
  )
}

function DesktopSettings({ bridge }: { bridge: Bridge }) {
  const control = useLauncherSettings(bridge)
  const { authState } = useAuth()
  const isWindows = isWindowsDesktop()
  return (
    <Page>
      <PageHeader
        title="Settings"
        description={
          isWindows
            ? 'Configure the Unreal Engine install and the Plotwright project location on this machine.'
            : 'Configure where the launcher installs the game on this machine.'
        }
      />
      {isWindows && <EngineCard control={control} />}
      <InstallCard control={control} />
      {isWindows && authState?.user.role === 'admin' && <LegacyProjectCard control={control} />}
    </Page>
  )
}

function InstallCard({ control }: { control: LauncherSettingsControl }) {
  const { settings, isBusy } = control
  return (
    <Card
      title="Install location"
      description="Where everything the launcher installs lives on this machine. The game and the Plotwright project each install into a subfolder here. Changing this points the app at a new folder — re-run setup and re-download the game to populate it."
    >
      <code className={styles.path}>{settings?.installRoot || settings?.installDir || '…'}</code>
      <div className={styles.actions}>
        <Button
          title="Choose another folder for the game and the Plotwright project"
          disabled={isBusy}
          onClick={control.changeInstallLocation}
        >
          Change…
        </Button>
        {settings?.installDir && (
          <Button
            title="Show this folder in the file manager"
            disabled={isBusy}
            onClick={control.openInstallLocation}
          >
            Open install location
          </Button>
        )}
      </div>
    </Card>
  )
}
