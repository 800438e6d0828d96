/**
 * The tools that every terrain program needs: GDAL, PDAL, PROJ and a Python that speaks to
 * them. The launcher installs its own; a player may name another environment instead.
 */
import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type {
  TerrainEnvProgress,
  TerrainEnvResult,
  TerrainEnvStatus,
} from '../../../bridge/types/terrain'
import { wordList } from '../../../bridge/word-list'
import { errorMessage } from '../../error-message'
import { exists } from '../../files/exists'
import type { HostContext } from '../../host-context'
import { tempVariables } from '../temp-dirs'
import {
  binFolderOf,
  type ChildEnvironment,
  extractorPython,
  findTerrainBinDir,
  missingTerrainTools,
  terrainChildEnv,
  terrainPlatform,
} from './environment-layout'
import { lockMarker, packageLock } from './package-lock'
import { markerFile, provisionEnvironment } from './provision'

/** The tools as they are found right now. */
export interface TerrainTools {
  /**
   * Undefined when no folder with the tools was found; `python` is then undefined too.
   */
  binFolder: string | undefined
  python: string | undefined
  environment: ChildEnvironment
}

/**
 * What the rest of the launcher uses. provision and repairTerrainTools answer a failed setup with
 * `ok: false`, while ensureTools throws, so a caller of the first two has to look at the result.
 */
export interface TerrainEnvironment {
  getStatus(): Promise<TerrainEnvStatus>
  provision(send: (progress: TerrainEnvProgress) => void): Promise<TerrainEnvResult>
  /** Installs them if they aren't there, or fails. */
  ensureTools(report: (line: string) => void): Promise<void>
  /** What a terrain run may ask for when a tool has gone missing. */
  repairTerrainTools(tool: string, report: (line: string) => void): Promise<TerrainEnvResult>
  findTools(): Promise<TerrainTools>
}

/**
 * Keeps the settings, the marker in the environment and one flag in memory in step. Create it once
 * for each user data folder: the flag that holds back a second setup isn't shared between
 * instances.
 */
export function createTerrainEnvironment({
  userDataFolder,
  resourcesFolder,
  settings,
  buildConfig,
}: Pick<
  HostContext,
  'userDataFolder' | 'resourcesFolder' | 'settings' | 'buildConfig'
>): TerrainEnvironment {
  // provisionEnvironment builds the same path from `userDataFolder`; the two have to change
  // together, or a finished setup would never be found.
  const ownRoot = join(userDataFolder, 'terrain-env')
  const ownBin = binFolderOf(ownRoot)
  let isProvisioning = false

  /** The folder a player chose, unless it is the launcher's own. */
  const findOverride = async () => {
    // provision saves the launcher's own folder under this same setting, so a value alone doesn't
    // mean that the player chose it.
    const { terrainCondaBin: chosen } = await settings.getSettings()
    // `relative` knows how the system compares paths.
    if (!chosen || relative(chosen, ownBin) === '') return undefined
    // A chosen folder that no longer exists counts as no choice, so the launcher's own environment
    // is used and can be installed.
    return (await exists(chosen)) ? chosen : undefined
  }

  const problemOf = (folder: string, missing: string[]) =>
    `The terrain tools folder this launcher is set to use (${folder}) has no ${wordList(missing)}. ` +
    `Install ${missing.length === 1 ? 'it' : 'them'} into that conda environment, or remove ` +
    `"terrainCondaBin" from the launcher's settings.json (${join(userDataFolder, 'settings.json')}) ` +
    'so the launcher downloads its own.'

  // Turns every failure of the setup into a result. The error is also sent as a last progress
  // record, for whoever watches just those.
  const provision: TerrainEnvironment['provision'] = async send => {
    const platform = terrainPlatform()
    if (!platform) {
      return {
        ok: false,
        error: `The terrain tools aren't available for ${process.platform} on ${process.arch}: they install on Windows (x64), macOS (Apple Silicon) and Linux (x64).`,
      }
    }
    // Nothing is awaited between this check and the next line, so two calls can't both get past
    // it.
    if (isProvisioning) return { ok: false, error: 'Setup already in progress' }
    isProvisioning = true
    try {
      const condaBin = await provisionEnvironment({
        userDataFolder,
        platform,
        lock: await packageLock(platform, resourcesFolder),
        packageManagerUrl: buildConfig.packageManagerUrl,
        send,
      })
      // Saved after everything else has succeeded, so a failed setup leaves the setting as it was.
      await settings.saveSettings({ terrainCondaBin: condaBin })
      send({ phase: 'done', message: 'Terrain tools ready' })
      return { ok: true, condaBin }
    } catch (error) {
      const message = errorMessage(error)
      send({ phase: 'error', error: message })
      return { ok: false, error: message }
    } finally {
      // Also runs after a failure; without it one failed setup would refuse every later one until
      // a restart.
      isProvisioning = false
    }
  }

  // A player's folder is judged by its tools alone, as it has no marker. The launcher's own must
  // first match the current list and then have its tools. `problem` is set just for a player's
  // folder, and ensureTools relies on that.
  const getStatus: TerrainEnvironment['getStatus'] = async () => {
    const override = await findOverride()
    if (override) {
      const missing = await missingTerrainTools(override)
      const status = { envDir: override, condaBin: override, override: true }
      if (missing.length === 0) return { provisioned: true, ...status }
      return { provisioned: false, ...status, missing, problem: problemOf(override, missing) }
    }
    const envDir = ownRoot
    const platform = terrainPlatform()
    // No marker reads as an empty text, which equals no lockMarker, so the environment counts as
    // not provisioned.
    const marker = await readFile(join(ownRoot, markerFile), 'utf8').catch(() => '')
    // The list is read anew each time, so a release with another list makes an installed
    // environment outdated. On an unsupported platform this is undefined.
    const isCurrent =
      platform && marker.trim() === lockMarker(await packageLock(platform, resourcesFolder))
    if (!isCurrent) return { provisioned: false, envDir }
    const missing = await missingTerrainTools(ownBin)
    if (missing.length > 0) return { provisioned: false, envDir, missing }
    return { provisioned: true, envDir, condaBin: ownBin }
  }

  // Passes on the progress messages as plain lines. The error record has no message and is
  // skipped; its text comes back in the result.
  const install = (report: (line: string) => void) =>
    provision(({ message }) => {
      if (message) report(message)
    })

  return {
    getStatus,

    provision,

    async ensureTools(report) {
      const { provisioned, problem } = await getStatus()
      if (provisioned) return
      // A player's incomplete folder is reported and never installed into. Just the launcher's own
      // environment is set up here.
      const { ok, error } = problem ? { ok: false, error: problem } : await install(report)
      if (!ok) throw new Error(error)
    },

    async repairTerrainTools(tool, report) {
      const override = await findOverride()
      if (override) {
        const missing = await missingTerrainTools(override)
        // If the check finds nothing missing, the tool that the run failed on is named, so the
        // message is never without one.
        return { ok: false, error: problemOf(override, missing.length > 0 ? missing : [tool]) }
      }
      // The status isn't asked for: a run has already found a tool missing, so the whole
      // environment is made again.
      return install(report)
    },

    // Looks the folder up on each call, so tools installed or settings changed since the last one
    // are seen without a restart.
    async findTools() {
      const { terrainCondaBin } = await settings.getSettings()
      // Besides the saved setting, the launcher's own environment is offered first, then one
      // shipped with the resources, then one relative to the working folder.
      const binFolder = await findTerrainBinDir(terrainCondaBin, [
        ownRoot,
        join(resourcesFolder, 'terrain-env'),
        join('resources', 'terrain-env'),
      ])
      // The temporary folder's variables are spread last and so win over those of the child
      // environment. The extractors make their working folders in this TMPDIR.
      return {
        binFolder,
        python: binFolder && (await extractorPython(binFolder)),
        environment: { ...terrainChildEnv(binFolder), ...(await tempVariables(userDataFolder)) },
      }
    },
  }
}
