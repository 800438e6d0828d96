/**
 * Measures on this machine what the server still lacks of a course's surroundings: its ground
 * cover, the edges of its water and its trees. A course plays without any of it, so failures are
 * only noted.
 */
import type { ExtractProgress } from '../../../bridge/types/terrain'
import { ApiError } from '../../frame/api/request'
import { directoryApi, mapLayersApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { runHostJob } from '../../frame/host-job'
import type { Report } from './terrain-tools'

/** `ground` is a kind such as `desert`; null leaves it to the location. */
export type MeasuredGround = { ground: string | null }

export async function extractGroundWaterAndTrees(
  courseId: string,
  report: Report,
  signal?: AbortSignal,
): Promise<MeasuredGround | null> {
  const reportUnlessAborted: Report = (...line) => {
    if (!signal?.aborted) report(...line)
  }
  const ground = await measureGround(courseId, reportUnlessAborted, signal)
  if (signal?.aborted) return ground
  await readWaterEdges(courseId, reportUnlessAborted).catch(error =>
    console.warn('[water-edges] not read; the banks stay undressed', error),
  )
  await storeTrees(courseId, line => reportUnlessAborted(`Trees: ${line}`)).catch(error =>
    console.warn(
      "[trees] not stored here; the course plants OSM's trees until the tree store reaches it",
      error,
    ),
  )
  return ground
}

/** Hears one extractor while it runs. */
const following = <Result>(
  extractor: ExtractProgress['extractor'],
  report: Report,
  start: () => Promise<Result>,
): Promise<Result> =>
  runHostJob({
    start,
    listen: getBridge()?.onExtractProgress,
    onProgress(event) {
      if (event.extractor === extractor) report(event.message, event.percent)
    },
  })

async function measureGround(
  courseId: string,
  report: Report,
  signal?: AbortSignal,
): Promise<MeasuredGround | null> {
  try {
    const bridge = getBridge()
    const found = await directoryApi.getGroundTiles(courseId)
    const tiles = bridge ? found.tiles.filter(tile => !tile.built && tile.input) : []
    if (tiles.length === 0) return { ground: found.ground ?? null }
    for (const [index, tile] of tiles.entries()) {
      if (signal?.aborted) return null
      const place = `${index + 1} of ${tiles.length}`
      report(
        `Mapping the ground here from Sentinel-2 (${place})`,
        Math.round((index / tiles.length) * 100),
      )
      const { stats, classesGeoJson } = await following(
        'groundcover',
        (message, percent) => report(`Ground ${index + 1}/${tiles.length}: ${message}`, percent),
        () => bridge!.runGroundCoverExtract(tile.input),
      )
      await directoryApi.contributeGroundTile(tile, { stats, classesGeoJson })
    }
  } catch (error) {
    console.warn('[ground-tiles] not measured; the tile run builds them', error)
  }
  try {
    const { ground } = await directoryApi.getGroundTiles(courseId)
    return { ground: ground ?? null }
  } catch (error) {
    console.warn('[ground-tiles] not measured; the location decides', error)
    return null
  }
}

const secondsSince = (startedAt: number) => ((Date.now() - startedAt) / 1000).toFixed(1)

async function readWaterEdges(courseId: string, report: Report): Promise<void> {
  const bridge = getBridge()
  const { synced, input } = await directoryApi.getWaterEdges(courseId)
  if (synced || !input || !bridge) return
  const startedAt = Date.now()
  report("Reading the water's edges (walls, rocks, reeds, fescue)", 0)
  const { stats, edgesGeoJson } = await following(
    'wateredges',
    (message, percent) => report(`Water's edges: ${message}`, percent),
    () => bridge.runWaterEdgesExtract(input.course),
  )
  await directoryApi.contributeWaterEdges(courseId, { boundary: input.ref, stats, edgesGeoJson })
  await directoryApi.getWaterEdges(courseId)
  report(`Water's edges read in ${secondsSince(startedAt)} s`)
}

/** The course may be given another footprint meanwhile; then its trees are read once more. */
const hasMoved = (error: unknown) =>
  error instanceof ApiError && error.status === 409 && error.code === 'trees_footprint_moved'

async function storeTrees(courseId: string, report: (line: string) => void): Promise<void> {
  const bridge = getBridge()
  for (let isRetry = false; ; isRetry = true) {
    const { stored, extractBox, window } = await mapLayersApi.treeStore(courseId)
    if (stored || !extractBox || !bridge) return
    const startedAt = Date.now()
    report('Not stored yet — reading the 1 m canopy map on this machine')
    const crowns = await bridge.runCrownExtract(extractBox)
    report(`Read in ${secondsSince(startedAt)} s — storing the course's trees`)
    const { covered, readMs, ms, crownsBase64 } = crowns
    try {
      await mapLayersApi.contributeCrowns(courseId, { window, covered, readMs, ms, crownsBase64 })
      return
    } catch (error) {
      if (isRetry || !hasMoved(error)) throw error
    }
  }
}
