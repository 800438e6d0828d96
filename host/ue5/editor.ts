import { join } from 'node:path'
import {
  engineDownloadPage,
  engineVersionText,
  requiredEngineVersion,
} from '../../bridge/required-engine'
import type { EditorLaunchResult, EngineDetection } from '../../bridge/types/ue5'
import { errorMessage } from '../error-message'
import { exists } from '../files/exists'
import { startDetached } from '../shell/system/start-detached'

export const projectFileName = 'Plotwright.uproject'

/** What to tell somebody who has no suitable engine. */
export function engineRequirementMessage({ version, patchVersion }: EngineDetection): string {
  if (version === null) {
    return `Unreal Engine ${requiredEngineVersion} is not installed. Get the Epic Games Launcher at ${engineDownloadPage}, then install Unreal Engine ${requiredEngineVersion} from its Library tab.`
  }
  return `Unreal Engine ${engineVersionText(version, patchVersion)} was found, but Plotwright requires Unreal Engine ${requiredEngineVersion} or newer. Install UE ${requiredEngineVersion} from the Epic Games Launcher (${engineDownloadPage}).`
}

export function editorExecutablePath(engineRoot: string): string {
  const binaries = join(engineRoot, 'Engine', 'Binaries')
  if (process.platform === 'win32') return join(binaries, 'Win64', 'UnrealEditor.exe')
  return join(binaries, process.platform === 'darwin' ? 'Mac' : 'Linux', 'UnrealEditor')
}

/** Opens the editor for the user, on a map when one is given; nobody waits for it. */
export async function openInEditor(
  engineRoot: string,
  projectFile: string,
  mapPath?: string,
): Promise<EditorLaunchResult> {
  const executable = editorExecutablePath(engineRoot)
  const refuse = (error: string) => ({ launched: false, error })
  if (!(await exists(executable))) return refuse(`UnrealEditor not at ${executable}`)
  if (!(await exists(projectFile))) return refuse(`Plotwright project not found: ${projectFile}`)
  try {
    await startDetached(executable, [projectFile, ...(mapPath ? [mapPath] : [])])
    return { launched: true }
  } catch (error) {
    return refuse(`The Unreal editor would not start: ${errorMessage(error)}`)
  }
}
