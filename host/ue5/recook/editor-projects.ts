/**
 * Cooked content opens only in the engine generation that cooked it. So there may be two editor
 * projects: the current one, and an older one kept for the courses of its generation.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherSettings } from '../../../bridge/types/settings'
import type { HostContext } from '../../host-context'
import { projectFileName } from '../editor'
import { detectConfiguredEngine, readEngineBuildVersion } from '../engine-detection'
import type { EditorContext } from '../headless-editor'

export interface EditorProject {
  installDir: string
  enginePath: string
  /** Such as "5.8"; null when the engine doesn't tell. */
  engineVersion: string | null
  legacy: boolean
}

export interface TargetEngine {
  version: string
  path: string
}

/** The engine that courses are moved to. */
export async function findTargetEngine(host: HostContext): Promise<TargetEngine> {
  const { found, enginePath, version } = await detectConfiguredEngine(host)
  if (found && enginePath && version) return { version, path: enginePath }
  throw new Error('No engine detected — set the engine path in Settings first.')
}

export async function targetProject(host: HostContext): Promise<EditorProject> {
  const { found, enginePath, version } = await detectConfiguredEngine(host)
  if (!found || !enginePath) {
    throw new Error('target engine not found — set the engine path in Settings')
  }
  const { installDir } = await host.settings.getSettings()
  return { installDir, enginePath, engineVersion: version, legacy: false }
}

export async function legacyProject(
  { legacyInstallDir: installDir, legacyEnginePathOverride: enginePath }: LauncherSettings,
  target: string,
): Promise<EditorProject> {
  if (!installDir || !enginePath) {
    throw new Error(
      'this needs the legacy Plotwright project + engine configured in Settings (the engine generation that cooked the old paks)',
    )
  }
  const folder = await stat(installDir).catch(() => undefined)
  if (!folder?.isDirectory()) throw new Error(`legacy project not found: ${installDir}`)
  const engineVersion = (await readEngineBuildVersion(enginePath))?.version
  if (!engineVersion) {
    throw new Error(`legacy engine root has no Engine/Build/Build.version: ${enginePath}`)
  }
  if (engineVersion === target) {
    throw new Error(
      `legacy engine (${engineVersion}) must be the OLD generation, not the target ${target}`,
    )
  }
  return { installDir, enginePath, engineVersion, legacy: true }
}

/** Patches of an engine load each other's content. */
export const isSameGeneration = (a: string | null, b: string | null) =>
  a !== null && b !== null && generationOf(a) === generationOf(b)

const generationOf = (version: string) => version.split('.', 2).join('.')

/** Where content of a cooked engine version is opened; none is known of old versions. */
export async function projectForEngine(
  host: HostContext,
  target: string,
  cooked: string | null,
): Promise<EditorProject> {
  if (isSameGeneration(cooked, target)) return targetProject(host)
  const project = await legacyProject(await host.settings.getSettings(), target)
  const { engineVersion } = project
  if (!cooked || isSameGeneration(cooked, engineVersion)) return project
  throw new Error(
    `this version was cooked on UE ${cooked}, but the configured legacy project is UE ${engineVersion} — cooked content does not load across generations. Point the legacy project + engine in Settings at a Plotwright built for UE ${cooked}, or re-publish this course from source.`,
  )
}

export const editorOf = (project: EditorProject, logPath: string): EditorContext => ({
  engineRoot: project.enginePath,
  projectFile: join(project.installDir, projectFileName),
  logPath,
})
