/** Asks for a missing engine, or for its Linux support, before work that needs the editor. */
import { type ReactNode, useRef, useState } from 'react'
import {
  engineDownloadPage,
  engineVersionText,
  requiredEngineFolder,
  requiredEngineVersion,
} from '../../../bridge/required-engine'
import type { EngineDetection } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import styles from './engine-checks.module.css'

/** `ensureEngine` answers whether the work may start; `engineDialog` belongs into the page. */
export function useEngineCheck() {
  const [missing, setMissing] = useState<EngineDetection | null>(null)

  async function ensureEngine(): Promise<boolean> {
    // A check that fails stops nothing: the host looks again before it starts the editor.
    const engine = await getBridge()
      ?.detectEngine()
      .catch(() => null)
    if (!engine || engine.found) return true
    setMissing(engine)
    return false
  }

  return {
    ensureEngine,
    engineDialog: missing && (
      <EngineRequiredDialog engine={missing} onClose={() => setMissing(null)} />
    ),
  }
}

const foundText = ({ version, patchVersion }: EngineDetection) =>
  engineVersionText(version, patchVersion)

export function EngineRequiredDialog({
  engine,
  onClose,
}: {
  engine: EngineDetection
  onClose: () => void
}) {
  const [isLocating, setLocating] = useState(false)
  const [locateError, setLocateError] = useState<string | null>(null)

  async function locate() {
    const bridge = getBridge()
    if (!bridge) return
    setLocating(true)
    setLocateError(null)
    try {
      const { canceled, saved, engine } = await bridge.pickEngineDir()
      if (saved && engine.found) onClose()
      else if (!canceled) {
        setLocateError(
          engine.version === null
            ? `That folder doesn't contain Unreal Engine ${requiredEngineVersion}. Pick the ${requiredEngineFolder} folder that contains the Engine folder.`
            : `That folder is Unreal Engine ${foundText(engine)}, not ${requiredEngineVersion} or newer. Pick your ${requiredEngineFolder} folder.`,
        )
      }
    } catch (error) {
      setLocateError(failureText(error, "Couldn't open that folder. Try again."))
    }
    setLocating(false)
  }

  return (
    <Dialog
      open
      title={`Unreal Engine ${requiredEngineVersion} Required`}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button disabled={isLocating} onClick={locate}>
            {isLocating ? 'Locating…' : 'Locate manually…'}
          </Button>
          <Button asChild variant="primary">
            <a href={engineDownloadPage} target="_blank" rel="noopener noreferrer">
              Get Epic Games Launcher
            </a>
          </Button>
        </>
      }
    >
      <div className={styles.words}>
        <p>
          {engine.version === null
            ? `Unreal Engine ${requiredEngineVersion} wasn't found on this machine. It's required to open, import, or export courses in UE5.`
            : `Unreal Engine ${foundText(engine)} was found on this machine, but Plotwright requires Unreal Engine ${requiredEngineVersion} or newer.`}
        </p>
        <ol className={styles.steps}>
          <li>Install the Epic Games Launcher.</li>
          <li>
            In the launcher, open <b>Unreal Engine → Library</b>, click <b>+</b>, choose version{' '}
            <b>{requiredEngineVersion}</b> (or newer), and install it.
          </li>
          <li>Retry this action — the install is detected automatically.</li>
        </ol>
        <p className={styles.small}>
          {`Already have UE ${requiredEngineVersion} installed somewhere unusual (another drive/folder)? Point Plotwright at it directly:`}
        </p>
        {locateError && (
          <p role="alert" className={styles.warning}>
            {locateError}
          </p>
        )}
      </div>
    </Dialog>
  )
}

/** As `useEngineCheck`, for an engine that cannot build for Linux. */
export function useLinuxSupportCheck() {
  const [isAsking, setAsking] = useState(false)
  const answer = useRef<(mayGoOn: boolean) => void>(undefined)

  async function ensureLinuxSupport(): Promise<boolean> {
    const support = await getBridge()
      ?.checkLinuxSupport()
      .catch(() => null)
    if (!support || support.supported) return true
    setAsking(true)
    return new Promise(resolve => {
      answer.current = resolve
    })
  }

  return {
    ensureLinuxSupport,
    linuxDialog: isAsking && (
      <LinuxSupportDialog
        onAnswer={mayGoOn => {
          setAsking(false)
          answer.current?.(mayGoOn)
        }}
      />
    ),
  }
}

const LinuxSupportDialog = ({ onAnswer }: { onAnswer: (mayGoOn: boolean) => void }): ReactNode => (
  <Dialog
    open
    title="Linux Support Not Installed"
    onClose={() => onAnswer(false)}
    footer={
      <>
        <Button onClick={() => onAnswer(false)}>Cancel</Button>
        <Button variant="primary" onClick={() => onAnswer(true)}>
          Export for Windows only
        </Button>
      </>
    }
  >
    <div className={styles.words}>
      <p>
        This engine doesn't have Linux build support installed, so this course can only be exported
        for <b>Windows</b> players. If you continue, Linux players won't be able to play it.
      </p>
      <p className={styles.small}>To also support Linux players:</p>
      <ol className={styles.steps}>
        <li>
          Open the <b>Epic Games Launcher</b> → <b>Unreal Engine → Library</b>.
        </li>
        <li>
          Click the dropdown arrow next to your <b>{requiredEngineVersion}</b> install →{' '}
          <b>Options</b>.
        </li>
        <li>
          Enable the <b>Linux</b> target platform, then restart the editor.
        </li>
        <li>Re-run the export to include Linux.</li>
      </ol>
    </div>
  </Dialog>
)
