import { readdir, readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { requiredEngineGeneration, requiredEnginePatch } from '../../bridge/required-engine'
import type { EngineDetection } from '../../bridge/types/ue5'
import type { HostContext } from '../host-context'
import { engineCandidates } from './engine-candidates'

export interface EngineIdentity {
  version: string
  patch: number | null
}

const noEngine: EngineDetection = {
  found: false,
  enginePath: null,
  version: null,
  patchVersion: null,
  source: 'none',
}

export async function readEngineBuildVersion(root: string): Promise<EngineIdentity | null> {
  try {
    const text = await readFile(join(root, 'Engine', 'Build', 'Build.version'), 'utf8')
    const build = JSON.parse(text) as Record<string, unknown> | null
    const { MajorVersion: major, MinorVersion: minor, PatchVersion: patch } = build ?? {}
    if (major === undefined || major === null || minor === undefined || minor === null) return null
    return { version: `${major}.${minor}`, patch: typeof patch === 'number' ? patch : null }
  } catch {
    return null
  }
}

/** Content of another generation does not load. */
function isSupportedEngineVersion(identity: EngineIdentity | null): boolean {
  return (
    identity?.version === requiredEngineGeneration && (identity.patch ?? 0) >= requiredEnginePatch
  )
}

export async function searchEngineCandidates(override?: string): Promise<EngineDetection> {
  const tried = new Set<string>()
  let fallback: EngineDetection | undefined
  for await (const { folder, source } of engineCandidates(override)) {
    const key = process.platform === 'win32' ? folder.toLowerCase() : folder
    if (tried.has(key)) continue
    tried.add(key)
    const identity = await readEngineBuildVersion(folder)
    if (!identity) continue
    const found = isSupportedEngineVersion(identity)
    const detection = {
      found,
      enginePath: folder,
      version: identity.version,
      patchVersion: identity.patch,
      source,
    }
    if (found) return detection
    fallback ??= detection
  }
  return fallback ?? noEngine
}

/** Never fails; a development run may pretend an engine with `QZ_FAKE_ENGINE`. */
export async function detectUnrealEngine(
  override: string | undefined,
  developmentRun: boolean,
): Promise<EngineDetection> {
  const fake = developmentRun ? process.env.QZ_FAKE_ENGINE : undefined
  const overrideCounts =
    override && isSupportedEngineVersion(await readEngineBuildVersion(override))
  if (!fake || overrideCounts) return searchEngineCandidates(override)
  if (fake === 'none') return noEngine
  const [major, minor, patch] = fake.split('.')
  return {
    found: false,
    enginePath: `C:\\FakeEngines\\UE_${fake}`,
    version: minor === undefined ? fake : `${major}.${minor}`,
    patchVersion: patch === undefined ? null : Number(patch),
    source: 'fake',
  }
}

/** The pages come from a development server. */
export const isDevelopmentRun = ({ packaged }: HostContext['identity']) =>
  !packaged && process.env.TESKGOLF_DEV_SERVER !== undefined

/** The engine that the settings lead to. */
export async function detectConfiguredEngine({
  settings,
  identity,
}: Pick<HostContext, 'settings' | 'identity'>): Promise<EngineDetection> {
  const { enginePathOverride } = await settings.getSettings()
  return detectUnrealEngine(enginePathOverride, isDevelopmentRun(identity))
}

/** The engine root a player meant: the folder, its parent, or a folder in it. */
export async function resolveEngineRoot(folder: string): Promise<string | null> {
  const fits = async (root: string) => isSupportedEngineVersion(await readEngineBuildVersion(root))
  if (await fits(folder)) return folder
  const parent = dirname(folder)
  if (basename(folder).toLowerCase() === 'engine' && (await fits(parent))) return parent
  for (const name of await readdir(folder).catch(() => [])) {
    const child = join(folder, name)
    if (await fits(child)) return child
  }
  return null
}

export async function hasLinuxBinaries(root: string): Promise<boolean> {
  const entries = await readdir(join(root, 'Engine', 'Binaries', 'Linux')).catch(() => [])
  return entries.length > 0
}
