import {
  engineVersionText,
  requiredEngineFolder,
  requiredEngineGeneration,
  requiredEngineVersion,
} from '../../bridge/required-engine'
import type { EngineDetection } from '../../bridge/types/ue5'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { HostWork } from '../ue5/host-work'
import type { LauncherSettingsControl } from './launcher-settings'
import styles from './settings-page.module.css'

export function EngineCard({ control }: { control: LauncherSettingsControl }) {
  const { settings, engine, isBusy, projectStatus, projectSyncs } = control
  const isManual = Boolean(settings?.enginePathOverride)
  return (
    <Card
      title={`Unreal Engine ${requiredEngineGeneration}`}
      description={`Plotwright opens, imports, and exports courses with Unreal Engine ${requiredEngineVersion} or newer. It's detected automatically, but you can point at it directly if it's installed somewhere unusual.`}
    >
      {engine ? <DetectedEngine engine={engine} isManual={isManual} /> : <p>Checking…</p>}
      <div className={styles.actions}>
        <Button
          variant="primary"
          title="Choose the folder that holds Unreal Engine"
          disabled={isBusy}
          onClick={control.locateEngine}
        >
          {isBusy ? 'Working…' : 'Locate engine folder…'}
        </Button>
        {engine?.found && (
          <>
            <Button
              title="Open the Plotwright project in the Unreal editor"
              disabled={isBusy}
              onClick={control.openEditor}
            >
              Open UE5
            </Button>
            <Button
              title="Show the engine's folder in the file manager"
              disabled={isBusy}
              onClick={control.openEngineFolder}
            >
              Open UE5 folder
            </Button>
          </>
        )}
        {isManual && (
          <Button
            variant="quiet"
            title="Forget the chosen folder and look for the engine again"
            disabled={isBusy}
            onClick={control.useAutoDetection}
          >
            Use auto-detection
          </Button>
        )}
      </div>
      <HostWork jobs={projectSyncs} />
      {projectStatus && (
        <p role="status" className={styles.note}>
          {projectStatus}
        </p>
      )}
    </Card>
  )
}

function DetectedEngine({ engine, isManual }: { engine: EngineDetection; isManual: boolean }) {
  const version = engineVersionText(engine.version, engine.patchVersion)
  if (!engine.found) {
    const finding =
      engine.version === null
        ? `Unreal Engine ${requiredEngineVersion} wasn't found automatically.`
        : `Unreal Engine ${version} was found, but Plotwright needs ${requiredEngineVersion} or newer.`
    return (
      <p className={styles.missing}>
        {finding} Use “Locate engine folder” to point at your {requiredEngineFolder} install.
      </p>
    )
  }
  return (
    <div className={styles.engine}>
      <p className={styles.found}>Unreal Engine {version} detected</p>
      <code className={styles.path}>{engine.enginePath}</code>
      <p className={styles.note}>{isManual ? 'Set manually' : `Found via ${engine.source}`}</p>
    </div>
  )
}
