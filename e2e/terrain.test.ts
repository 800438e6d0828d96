import { mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { inflateSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import type { Bridge } from '../bridge/operations'
import type { TerrainJobPayload, TerrainProgress } from '../bridge/types/terrain'
import { squareAround } from '../course/catalogs/canvas-plan'
import {
  terrainSamples,
  terrainTileBounds,
  terrainTileName,
} from '../course/sources/terrain/terrain-grid'
import { readTerrainTile, type TerrainTile } from '../course/sources/terrain/terrain-tile'
import { startStandIn } from '../dev/stand-in/start'
import { groundHeight } from '../dev/terrain-tools/ground'
import { newHome, startLauncher } from './launcher'

const center = { lat: 49.171, lon: 9.051 }
const plan = { centerLat: center.lat, centerLon: center.lon, innerMeters: 800, outerMeters: 2300 }

/** A launcher with its terrain tools installed, and a course whose terrain nobody has built. */
async function startWithTerrainTools() {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const home = await newHome()
  const scratch = join(home, '.config/tesk-golf-launcher-local/terrain-work')
  // What a killed launcher has left.
  await mkdir(join(scratch, 'qz-terrain-left'), { recursive: true })
  const launcher = await startLauncher({ home, environment: server.environment })
  const login = { email: 'player@tesk.test', password: 'teskgolf' }
  const post = { method: 'POST', body: JSON.stringify(login) }
  const { tokens } = await (await fetch(`${server.address}/api/auth/login`, post)).json()
  const ask = async (path: string) => {
    const headers = { Authorization: `Bearer ${tokens.accessToken}` }
    return (await fetch(`${server.address}${path}`, { headers })).json()
  }
  const auth = { apiBaseUrl: server.address, accessToken: tokens.accessToken }

  const { page } = launcher
  const provisioned = await page.evaluate(async () => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    const before = await qz.getTerrainEnvStatus()
    return [before.provisioned, await qz.provisionTerrainEnv(), await qz.getTerrainEnvStatus()]
  })
  expect(provisioned).toEqual([
    false,
    expect.objectContaining({ ok: true }),
    expect.objectContaining({ provisioned: true }),
  ])

  const found = await ask('/api/directory/search?name=moorland')
  const directoryId: string = found.items[0].id
  const query = new URLSearchParams(Object.entries(plan).map(([name, value]) => [name, `${value}`]))
  const { groups } = await ask(`/api/directory/${directoryId}/elevation?${query}`)

  /** Builds from a survey; `stopAt` names the step at which the job is cancelled. */
  const build = (
    { datasetKey, items }: { datasetKey: string; items: object[] },
    stopAt?: string,
  ) => {
    const payload: TerrainJobPayload = {
      contribute: { directoryId, datasetKey, plan },
      courseTitle: 'Moorland Park',
      outputFolder: directoryId,
      tasksEnabled: { terrain: true },
      coordinates: {
        inner: squareAround(center, plan.innerMeters),
        outer: squareAround(center, plan.outerMeters),
        center: [center.lon, center.lat],
      },
      distance: plan.innerMeters / 1000,
      outerDistance: plan.outerMeters / 1000,
      dataSource: { items: items as [] },
      resolution: { inner: 0.5, outer: 1 },
    }
    return runTerrain(payload, stopAt)
  }
  const runTerrain = (payload: TerrainJobPayload, stopAt?: string) =>
    page.evaluate(
      async ({ auth, payload, stopAt }) => {
        const { qz } = globalThis as unknown as { qz: Bridge }
        const progress: TerrainProgress[] = []
        const stopListening = qz.onTerrainProgress(record => {
          progress.push(record)
          if (stopAt && record.stepId === stopAt) void qz.cancelTerrain()
        })
        const result = await qz.runTerrain(auth, payload)
        stopListening()
        return { result, progress }
      },
      { auth, payload, stopAt },
    )
  return { server, launcher, scratch, ask, directoryId, groups, build, runTerrain }
}

/** The worst error of the stored heights in metres, and how far neighbours disagree. */
function compareWithGround(tiles: TerrainTile[]) {
  const last = terrainSamples - 1
  const byName = new Map(tiles.map(tile => [terrainTileName(tile.key), tile]))
  let worst = 0
  let disagreement = 0
  for (const { key, heights } of tiles) {
    const { minLon, maxLon, minLat, maxLat } = terrainTileBounds(key)
    const east = byName.get(terrainTileName({ ...key, x: key.x + 1 }))
    for (const [index, height] of heights.entries()) {
      const [column, row] = [index % terrainSamples, Math.floor(index / terrainSamples)]
      // A part of the samples finds every mistake; at the edges all of them are compared.
      if (index % 7 > 0 && column < last) continue
      const lon = minLon + (column / last) * (maxLon - minLon)
      const lat = maxLat - (row / last) * (maxLat - minLat)
      const error = Math.abs(height - groundHeight(lon, lat))
      // Written so that a missing height counts as the worst.
      if (!(error <= worst)) worst = error
      if (!east || column < last) continue
      disagreement = Math.max(disagreement, Math.abs(height - east.heights[index - last]!))
    }
  }
  return { worst, disagreement }
}

test('a course gets its terrain from surveys, right to the centimetre', async () => {
  const { server, launcher, scratch, groups, build } = await startWithTerrainTools()
  const [heathland, national] = groups
  for (const survey of [heathland, national]) {
    const { result, progress } = await build(survey)
    expect(result).toMatchObject({ ok: true, cancelled: false })
    const tiles = server
      .terrainTiles(survey.datasetKey)
      .map(bytes => readTerrainTile(bytes, { decompress: zlib => inflateSync(zlib) }))
    expect(tiles.length).toBeGreaterThan(250)
    expect(progress.at(-1)).toEqual({
      phase: 'done',
      message: `Terrain ready: ${tiles.length} tile(s) cut, 0 reused`,
    })
    const overall = progress.flatMap(record => record.overallPercent ?? [])
    expect(overall).toEqual(overall.toSorted((a, b) => a - b))

    const detailed = compareWithGround(tiles.filter(({ key }) => key.level < 2))
    expect(detailed.worst).toBeLessThan(0.01)
    expect(detailed.disagreement).toBe(0)
    // The ground beneath is a whole kilometre to a hundred of its samples.
    expect(compareWithGround(tiles.filter(({ key }) => key.level === 6)).worst).toBeLessThan(2)
  }
  expect(await readdir(scratch)).toEqual([])

  const again = await build(heathland)
  expect(again.progress.at(-1)?.message).toMatch(/^Terrain ready: 0 tile\(s\) cut, 2\d\d reused$/)
  await launcher.close()
})

test('terrain that has no shading yet is shaded, and the picture joins its build', async () => {
  const { server, launcher, ask, runTerrain } = await startWithTerrainTools()
  const { items } = await ask('/api/directory/search?name=great%20heath')
  const { id, lat, lon } = items[0]
  const { plan } = await ask(`/api/directory/${id}/elevation`)
  const square = (side: number) => squareAround(plan.center, side)
  const { build: before } = await ask(`/api/directory/${id}/terrain-build`)
  const { result, progress } = await runTerrain({
    contribute: {
      directoryId: id,
      datasetKey: before.datasetKey,
      plan: { centerLat: lat, centerLon: lon, ...plan },
    },
    tasksEnabled: { terrain: false, overlays: { google: true, hillshade: true } },
    coordinates: { inner: square(plan.innerMeters), outer: [], center: [lon, lat] },
    distance: plan.innerMeters / 1000,
    hillshadeSource: {
      rawHeightmapUrl: `${server.address}/api/files/heightmaps/${id}.raw`,
      ...before.minMax.inner,
    },
    sourceCrsProj4: '+proj=utm +zone=32 +datum=WGS84 +units=m',
  })
  expect(result).toMatchObject({ ok: true, warnings: [expect.stringContaining('Satellite')] })
  expect(progress.at(-2)).toEqual({ phase: 'uploading', filesDone: 1, filesTotal: 1 })
  const { build } = await ask(`/api/directory/${id}/terrain-build`)
  expect(build.files.hillshade).toContain('hillshade.png')
  await launcher.close()
})

test('what surrounds a course is measured with the same tools', async () => {
  const { launcher, ask, directoryId } = await startWithTerrainTools()
  const inputs = {
    view: await ask(`/api/terrain/courses/${directoryId}/view`),
    ground: await ask(`/api/directory/${directoryId}/ground-tiles`),
    water: await ask(`/api/directory/${directoryId}/water-edges`),
    trees: await ask(`/api/map-layers/courses/${directoryId}/trees/store`),
  }
  const found = await launcher.page.evaluate(async ({ view, ground, water, trees }) => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    const heard = new Set<string>()
    qz.onExtractProgress(({ extractor }) => heard.add(extractor))
    const { points: observers, settings } = view
    const seen = await qz.runViewshed({ observers, settings })
    const cover = await qz.runGroundCoverExtract(ground.tiles[0].input)
    const edges = await qz.runWaterEdgesExtract(water.input.course)
    const crowns = await qz.runCrownExtract(trees.extractBox)
    return { seen, cover, edges, crowns, heard: [...heard] }
  }, inputs)
  const { seen, cover, edges, crowns } = found
  expect(seen.observers).toBe(inputs.view.points.length)
  expect(seen.horizon.areaKm2).toBeGreaterThan(seen.detail.areaKm2)
  expect(seen.detail.maxM).toBeGreaterThan(500)
  expect(JSON.parse(cover.classesGeoJson).features).toHaveLength(1)
  expect(JSON.parse(edges.edgesGeoJson).features).toHaveLength(1)
  expect(crowns.covered).toBe(true)
  expect(found.heard).toEqual(['viewshed', 'groundcover', 'wateredges'])
  await launcher.close()
})

test('a build that is cancelled or loses its program leaves nothing behind', async () => {
  const { server, launcher, scratch, groups, build } = await startWithTerrainTools()
  const [survey] = groups
  /** Programs that work in the launcher's folder for them. */
  const running = async () => {
    const programs = await Promise.all(
      (await readdir('/proc'))
        .filter(name => /^\d+$/.test(name))
        .map(async pid => ({
          pid: Number(pid),
          command: await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => ''),
        })),
    )
    return programs.filter(({ command }) => command.includes(`${scratch}/qz-`))
  }
  const expectNothingLeft = async () => {
    expect(await readdir(scratch)).toEqual([])
    expect(await running()).toEqual([])
    expect(server.terrainTiles(survey.datasetKey)).toEqual([])
    const givenUp = server.requests.findLast(({ path }) => path.endsWith('/complete'))
    expect(givenUp?.body).toHaveProperty('error')
  }

  for (const step of ['tile-plan', 'download', 'stream-raster']) {
    const { result, progress } = await build(survey, step)
    expect(result).toEqual({ ok: false, cancelled: true })
    expect(progress.at(-1)).toEqual({ phase: 'cancelled' })
    if (step !== 'tile-plan') await expectNothingLeft()
  }

  const lost = build(survey)
  let runner: number | undefined
  await expect
    .poll(async () => {
      runner = (await running()).find(({ command }) => command.includes('terrain-local'))?.pid
      return runner
    })
    .toBeTypeOf('number')
  process.kill(runner!, 'SIGKILL')
  expect((await lost).result.error).toContain('Terrain runner exited with code SIGKILL')
  await expect.poll(running).toEqual([])
  await expectNothingLeft()
  await launcher.close()
})
