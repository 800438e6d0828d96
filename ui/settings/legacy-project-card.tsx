import { type FormEvent, useState } from 'react'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { TextField } from '../kit/text-field'
import type { LauncherSettingsControl } from './launcher-settings'
import styles from './settings-page.module.css'

export function LegacyProjectCard({ control }: { control: LauncherSettingsControl }) {
  const { settings, isBusy } = control
  // Null shows what is stored, so another action's reload never drops what was typed.
  const [typedFolder, setTypedFolder] = useState<string | null>(null)
  const [typedEngine, setTypedEngine] = useState<string | null>(null)
  const folder = typedFolder ?? settings?.legacyInstallDir ?? ''
  const engineRoot = typedEngine ?? settings?.legacyEnginePathOverride ?? ''

  async function save(event: FormEvent) {
    event.preventDefault()
    if (!(await control.saveLegacyProject(folder, engineRoot))) return
    // More may have been typed since.
    setTypedFolder(now => (now === folder ? null : now))
    setTypedEngine(now => (now === engineRoot ? null : now))
  }

  return (
    <Card
      title="Legacy project (pak rescue)"
      description="Used by Course Engine Upgrades for courses with no archived plugin source: the old cooked pak is mounted in a Plotwright project built for the PREVIOUS engine generation to extract the author's custom content. Point these at that project and its matching engine root."
    >
      <form className={styles.form} onSubmit={save}>
        <TextField
          label="Legacy Plotwright project folder"
          placeholder="C:\path\to\legacy\Plotwright"
          value={folder}
          onChange={setTypedFolder}
        />
        <TextField
          label="Legacy engine root"
          placeholder="C:\Program Files\Epic Games\UE_5.7"
          value={engineRoot}
          onChange={setTypedEngine}
        />
        <div className={styles.actions}>
          <Button
            type="submit"
            title="Store both folders on this machine"
            // Until the stored folders are here, an untouched field would remove its own.
            disabled={isBusy || !settings}
          >
            Save legacy settings
          </Button>
        </div>
      </form>
    </Card>
  )
}
