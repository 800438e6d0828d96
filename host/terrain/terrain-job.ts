/** The terrain job of the launcher, as the page starts, follows and cancels it. */
import { rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import type { ApiAuth } from '../../bridge/types/sync'
import type {
  TerrainJobPayload,
  TerrainJobResult,
  TerrainProgress,
} from '../../bridge/types/terrain'
import { isPlainObject } from '../../course/catalogs/json-value'
import { errorMessage, isLoginRefused } from '../error-message'
import { exists } from '../files/exists'
import { tellsOfFullDisk } from '../files/folder-failure'
import type { TerrainEnvironment } from './environment/terrain-environment'
import { readTerrainJob } from './read-terrain-job'
import {
  type ComputeProgress,
  runTerrainRunner,
  type TerrainRunnerConfig,
  type TerrainRunResult,
} from './runner/run-terrain'
import { removeTempDir } from './temp-dirs'
import { contributeTerrainOverlays } from './tiles/contribute-overlays'
import { runWorldTileBuild, type WorldTileBuild } from './tiles/world-tile-build'

export interface TerrainPrograms {
  environment: TerrainEnvironment
  userDataFolder: string
  resourcesFolder: string
}

type JobOptions = {
  signal: AbortSignal
  send: (progress: TerrainProgress) => void
}

export async function runTerrainJob(
  auth: ApiAuth,
  given: unknown,
  programs: TerrainPrograms,
  { signal, send }: JobOptions,
): Promise<TerrainJobResult> {
  const { contribute }: TerrainJobPayload = isPlainObject(given) ? given : {}
  try {
    if (!contribute) throw new Error('payload.contribute is required')
    const imports = join(programs.userDataFolder, 'terrain-cache', contribute.directoryId)
    const payload = await readTerrainJob(given, imports, auth.apiBaseUrl)
    const job = { auth, payload, contribute, programs, signal, send }
    return payload.tasksEnabled?.terrain === false
      ? await makeOverlays(job)
      : await makeWorldTiles(job)
  } catch (error) {
    if (signal.aborted) {
      send({ phase: 'cancelled' })
      return { ok: false, cancelled: true }
    }
    const reason = errorMessage(error)
    const message = tellsOfFullDisk(reason)
      ? `The disk is full. Terrain is made in ${programs.userDataFolder}: free some space there, then try again.`
      : reason
    const who = contribute ? `directory ${contribute.directoryId}` : 'no course'
    console.error(`[terrain] run failed for ${who}: ${reason}`)
    send({ phase: 'error', error: message })
    const code = isLoginRefused(error) && { code: loginRefusedCode }
    return { ok: false, cancelled: false, error: message, ...code }
  }
}

type Job = JobOptions & {
  auth: ApiAuth
  payload: TerrainJobPayload
  contribute: NonNullable<TerrainJobPayload['contribute']>
  programs: TerrainPrograms
}

async function makeWorldTiles(job: Job): Promise<TerrainJobResult> {
  const { cut, plan } = await buildWorldTiles(job)
  job.send({
    phase: 'done',
    message: `Terrain ready: ${cut} tile(s) cut, ${plan.reused} reused`,
  })
  return { ok: true, minMax: null, cancelled: false, warnings: [] }
}

async function buildWorldTiles(job: Job): Promise<WorldTileBuild> {
  const { auth, payload, contribute, programs, signal, send } = job
  const { python, environment } = await programs.environment.findTools()
  if (!python) throw new Error('The terrain environment has no Python to cut the world tiles with')
  const script = await findTileDemScript([join(programs.resourcesFolder, 'terrain-tiles')])
  if (!script) throw new Error('tile_dem.py is missing from the launcher')
  const { coordinates, distance, dataSource } = payload
  const [lon, lat] = coordinates?.center ?? []
  if (lon === undefined || lat === undefined || !distance) {
    throw new Error('The terrain payload has no canvas')
  }
  return runWorldTileBuild(
    auth,
    { ...contribute, center: { lon, lat }, items: dataSource?.items ?? [] },
    {
      cutter: { python, script, environment },
      runTerrain: (payload, onProgress) => runConfiguredTerrainRunner(payload, job, onProgress),
      onProgress: progress => send({ phase: 'compute', ...progress }),
      signal,
    },
  )
}

export async function findTileDemScript(folders: string[]): Promise<string | undefined> {
  const candidates = [
    ...(process.env.TERRAIN_TILE_SCRIPT ? [process.env.TERRAIN_TILE_SCRIPT] : []),
    ...folders.map(folder => join(folder, 'tile_dem.py')),
    join('resources', 'terrain-tiles', 'tile_dem.py'),
    join('..', 'Tools', 'terrain-tiles', 'tile_dem.py'),
  ]
  for (const path of candidates) if (await exists(path)) return resolve(path)
  return undefined
}

async function makeOverlays(job: Job): Promise<TerrainJobResult> {
  const { auth, payload, contribute, programs, send } = job
  let run: TerrainRunResult | undefined
  let isContributed = false
  try {
    send({ phase: 'compute', message: 'Generating terrain' })
    run = await runConfiguredTerrainRunner(payload, job, progress =>
      send({ phase: 'compute', ...progress }),
    )
    const adding = 'Adding the imagery to the terrain cache'
    send({ phase: 'uploading', message: adding, filesDone: 0, filesTotal: 0 })
    await contributeTerrainOverlays(
      auth,
      contribute,
      run.outputFiles,
      run,
      (filesDone, filesTotal) => send({ phase: 'uploading', filesDone, filesTotal }),
    )
    isContributed = true
    send({ phase: 'done', message: 'Terrain ready' })
    return { ok: true, minMax: run.minMax, cancelled: false, warnings: run.warnings }
  } finally {
    if (run) await removeTempDir(run.tmpDir)
    if (run && isContributed) {
      await deleteCachedTiles(tileCacheFolder(programs), run.cachedTiles)
    }
  }
}

async function runConfiguredTerrainRunner(
  payload: TerrainJobPayload,
  { programs, signal, send }: Job,
  onProgress: (progress: ComputeProgress) => void,
): Promise<TerrainRunResult> {
  return runTerrainRunner({
    payload,
    config: await runnerConfig(programs),
    signal,
    onProgress,
    onWarning: message => send({ phase: 'compute', message }),
    repairTools: programs.environment.repairTerrainTools,
  })
}

const tileCacheFolder = ({ userDataFolder }: TerrainPrograms) =>
  join(userDataFolder, 'terrain-tiles')

async function firstFolderWith(file: string, folders: string[]): Promise<string | undefined> {
  for (const folder of folders) if (await exists(join(folder, file))) return resolve(folder)
  return undefined
}

export async function findRunnerScript(name: string, resourcesFolder: string): Promise<string> {
  const shipped = join(resourcesFolder, 'terrain')
  const folder = await firstFolderWith(name, [shipped, join('resources', 'terrain')])
  return join(folder ?? shipped, name)
}

/** Found anew for every run: a repair may have changed the tools. */
async function runnerConfig(programs: TerrainPrograms): Promise<TerrainRunnerConfig> {
  const { resourcesFolder } = programs
  const { environment } = await programs.environment.findTools()
  const wmsRoot = await firstFolderWith('google.xml.tmpl', [
    join(resourcesFolder, 'wms'),
    join('resources', 'wms'),
    join('..', 'Backend', 'resources', 'wms'),
  ])
  const alignFolder = await firstFolderWith('align_overlay.py', [
    join(resourcesFolder, 'imagery'),
    join('resources', 'imagery'),
    join('..', 'Backend', 'resources', 'imagery'),
  ])
  return {
    runnerScript: await findRunnerScript('terrain-local', resourcesFolder),
    environment,
    tileCacheDir: tileCacheFolder(programs),
    wmsRoot,
    alignScript: alignFolder && join(alignFolder, 'align_overlay.py'),
  }
}

/** Deletes tiles that lie directly in the cache; answers how many. */
export async function deleteCachedTiles(folder: string, paths: string[]): Promise<number> {
  const inside = [...new Set(paths.map(path => resolve(path)))].filter(
    path => dirname(path) === resolve(folder),
  )
  await Promise.all(inside.map(path => rm(path, { force: true }).catch(() => {})))
  return inside.length
}
