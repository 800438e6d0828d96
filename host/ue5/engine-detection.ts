import { readdir, readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { requiredEngineGeneration, requiredEnginePatch } from '../../bridge/required-engine'
import type { EngineDetection } from '../../bridge/types/ue5'
import { exists } from '../files/exists'
import { areOpenToOthers, findOpenFolder } from '../files/open-folder'
import type { HostContext } from '../host-context'
import { editorExecutablePath } from './editor'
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
export function isSupportedEngineVersion(identity: EngineIdentity | null): boolean {
  return (
    identity?.version === requiredEngineGeneration && (identity.patch ?? 0) >= requiredEnginePatch
  )
}

const isOpen = async (root: string) => (await areOpenToOthers([editorExecutablePath(root)]))[0]

/** An engine that the player has chosen may be anybody's, but must stay the one that it was. */
export async function findExchangeable(root: string): Promise<string | undefined> {
  for (const place of [root, editorExecutablePath(root)]) {
    const open = (await exists(place)) && (await findOpenFolder(place, { anyOwner: true }))
    if (open) return open
  }
  return undefined
}

export async function searchEngineCandidates(override?: string): Promise<EngineDetection> {
  const tried = new Set<string>()
  let fallback: EngineDetection | undefined
  for await (const { folder, source, isFound } of engineCandidates(override)) {
    const key = process.platform === 'win32' ? folder.toLowerCase() : folder
    if (tried.has(key)) continue
    const identity = await readEngineBuildVersion(folder)
    if (identity && (await (isFound ? isOpen : findExchangeable)(folder))) {
      console.warn(`[ue5] other users could change ${folder}, which is left out`)
      continue
    }
    tried.add(key)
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
  const fits = async (root: string) =>
    isSupportedEngineVersion(await readEngineBuildVersion(root)) && !(await findExchangeable(root))
  const isInner = basename(folder).toLowerCase() === 'engine'
  const found = (await fits(folder)) ? [folder] : []
  if (isInner && (await fits(dirname(folder)))) found.push(dirname(folder))
  for (const name of await readdir(folder).catch(() => [])) {
    // In a folder such as Downloads, a stranger's archive may have left one that is called anything else.
    if (!/^(linux[ _-])?(ue|unreal[ _-]?engine)[ _-]?[\d.]*([ _-]release)?$/i.test(name)) continue
    const child = join(folder, name)
    // The player has chosen the folder around it, which may be one that everybody shares.
    if ((await fits(child)) && !(await isOpen(child))) found.push(child)
  }
  // Any archive may have brought another: only the player can tell which is meant.
  return found.length === 1 ? found[0]! : null
}

export async function hasLinuxBinaries(root: string): Promise<boolean> {
  const entries = await readdir(join(root, 'Engine', 'Binaries', 'Linux')).catch(() => [])
  return entries.length > 0
}
