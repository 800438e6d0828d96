/** Gets a course its terrain: from the shared cache, or built on this machine and shared. */
import type { HostJob } from '../../../bridge/types/host-job'
import type { ApiAuth } from '../../../bridge/types/sync'
import type {
  CrsRecord,
  ElevationSourceItem,
  TerrainJobPayload,
  TerrainJobResult,
  TerrainProgress,
} from '../../../bridge/types/terrain'
import { isSame } from '../../../course/basics/is-same'
import { squareAround, terrainResolution } from '../../../course/catalogs/canvas-plan'
import type { TerrainBuildRecord } from '../../../server/types/directory'
import type { CanvasPlan } from '../../../server/types/place'
import { directoryApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { joinHostJob, runHostJob } from '../../frame/host-job'
import type { JobProgress } from '../../kit/job-progress'
import { terrainStepPlan } from './terrain-step-plan'
import { TerrainStepTracker } from './terrain-step-tracker'
import { ensureTerrainToolsStep, type Report } from './terrain-tools'
import { untilAborted } from './until-aborted'

type Job = { directoryId: string; title: string; datasetKey: string; plan: CanvasPlan }

export type TerrainJob = Job & {
  items: ElevationSourceItem[]
  /** Chosen by the player for imported files. */
  crs?: CrsRecord | null
  /** Builds again what the cache has already. */
  force?: boolean
}

export type ImageryJob = Job & {
  rawHeightmapUrl: string
  minMeters: number
  maxMeters: number
  sourceCrsProj4: string
  sourceDatumOperation?: string | null
}

export type TerrainJobWatcher = {
  report: Report
  /** For the job progress dialog. */
  onJob?: (job: JobProgress) => void
  /** Cancels the host's work too. */
  signal?: AbortSignal
}

export async function buildTerrainOrUseCache(
  job: TerrainJob,
  auth: ApiAuth,
  watcher: TerrainJobWatcher,
): Promise<{ build: TerrainBuildRecord | null; fromCache: boolean }> {
  const bridge = getBridge()
  if (!bridge) throw new Error('Terrain builds run in the desktop app only')
  const { directoryId, datasetKey, plan, items, crs: chosenCrs, force } = job
  const { signal } = watcher
  const lookUp = async () =>
    (await directoryApi.getTerrainBuild(directoryId, datasetKey, plan, signal)).build
  if (!force) {
    const cached = lookUp().catch(error => {
      const message = failureText(error, String(error))
      console.warn(`[terrain] cache lookup failed, building locally: ${message}`)
      return null
    })
    const build = await untilAborted(cached, signal)
    if (build) return { build, fromCache: true }
  }
  await ensureTools(watcher)
  watcher.report('Downloading and processing elevation data')
  const payload = { ...payloadOf(job, true), dataSource: { items }, chosenCrs }
  await runJob(payload, () => bridge.runTerrain(auth, payload), watcher)
  // Once its tiles are on the server, a build goes on to its end: the cancel has stopped nothing.
  if (signal?.aborted) return { build: null, fromCache: false }
  const build = await untilAborted(lookUp(), signal)
  if (!build) throw new Error('The terrain build was not recorded in the cache')
  return { build, fromCache: false }
}

/** Aerial pictures and shading for terrain that was built without them. */
export async function fetchTerrainImagery(
  job: ImageryJob,
  auth: ApiAuth,
  watcher: TerrainJobWatcher,
): Promise<void> {
  const bridge = getBridge()
  if (!bridge) throw new Error('Imagery is fetched by the desktop app only')
  await ensureTools(watcher)
  watcher.report('Fetching the satellite imagery and shading the terrain')
  const { rawHeightmapUrl, minMeters, maxMeters, sourceCrsProj4, sourceDatumOperation } = job
  const payload: TerrainJobPayload = {
    ...payloadOf(job, false),
    hillshadeSource: { rawHeightmapUrl, minMeters, maxMeters },
    dataSource: { items: [] },
    sourceCrsProj4,
    ...(sourceDatumOperation && { sourceDatumOperation }),
  }
  await runJob(payload, () => bridge.runTerrain(auth, payload), watcher)
}

/** Goes on with a job whose page was closed or loaded anew. */
export const resumeTerrainJob = (
  job: HostJob,
  watcher: TerrainJobWatcher,
  answer?: Promise<TerrainJobResult>,
) => runJob(job.payload ?? {}, () => answer ?? joinHostJob('terrain', job), watcher)

export async function cancelTerrainJob(): Promise<void> {
  await getBridge()?.cancelTerrain()
}

function payloadOf(job: Job, terrain: boolean): TerrainJobPayload {
  const { directoryId, title, datasetKey, plan } = job
  const { center, innerMeters, outerMeters } = plan
  return {
    contribute: {
      directoryId,
      datasetKey,
      plan: { centerLat: center.lat, centerLon: center.lon, innerMeters, outerMeters },
    },
    courseTitle: title,
    outputFolder: directoryId,
    tasksEnabled: {
      terrain,
      overlays: { google: true, bing: true, hillshade: true, outer: true },
    },
    coordinates: {
      inner: squareAround(center, innerMeters),
      outer: squareAround(center, outerMeters),
      center: [center.lon, center.lat],
    },
    distance: innerMeters / 1000,
    outerDistance: outerMeters / 1000,
    resolution: { ...terrainResolution },
  }
}

async function runJob(
  payload: TerrainJobPayload,
  start: () => Promise<TerrainJobResult>,
  { report, onJob, signal }: TerrainJobWatcher,
): Promise<void> {
  const { contribute, tasksEnabled } = payload
  const [stopped, failed] = tasksEnabled?.terrain
    ? ['Terrain cancelled', 'Terrain failed']
    : ['Cancelled', 'Fetching the imagery failed']
  if (signal?.aborted) throw new Error(stopped)
  const tracker = new TerrainStepTracker(terrainStepPlan(payload), {}, onJob)
  tracker.emitSteps()
  const { cancelled, ok, error, code } = await runHostJob({
    start,
    // Another survey's build, or one of pictures, ends without what is looked up afterwards.
    isSame: ({ kind, payload: running }) =>
      kind === 'terrain' &&
      isSame(running?.contribute, contribute) &&
      running?.tasksEnabled?.terrain === tasksEnabled?.terrain,
    cancel: cancelTerrainJob,
    listen: getBridge()!.onTerrainProgress,
    onProgress(event: TerrainProgress, at) {
      tracker.handleEvent(event, at)
      report(event.stepLabel || event.message || 'Working', event.stepPercent)
    },
    signal,
  })
  if (cancelled) throw new Error(stopped)
  if (!ok) throw Object.assign(new Error(error || failed), code && { code })
  tracker.finishAll()
}

function ensureTools({ report, onJob, signal }: TerrainJobWatcher) {
  // An installation goes on when its job is cancelled, but nobody listens any more.
  const unlessAborted = <Args extends unknown[]>(listener?: (...args: Args) => void) =>
    listener && ((...args: Args) => signal?.aborted || listener(...args))
  return untilAborted(ensureTerrainToolsStep(unlessAborted(report)!, unlessAborted(onJob)), signal)
}
