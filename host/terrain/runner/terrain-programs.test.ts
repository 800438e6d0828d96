/** The terrain programs that ship with the launcher, run with the system's own GDAL. */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chmod, copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { ElevationSourceItem, TerrainJobPayload } from '../../../bridge/types/terrain'
import { squareAround } from '../../../course/catalogs/canvas-plan'
import type { Point } from '../../../course/geometry/point'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { writeGeoTiff } from '../../../dev/terrain-tools/geotiff'
import { projectionOf } from '../../../dev/terrain-tools/ground'
import { type LasPoint, pointClass, writeLas } from '../../../dev/terrain-tools/las'
import { removeTempDir } from '../temp-dirs'
import { runTerrainRunner } from './run-terrain'
import { runTerrainScan } from './scan-files'

const here = test.skipIf(!existsSync('/usr/bin/gdalwarp'))

const center: Point = [9.05, 49.17]
const utm = projectionOf('+proj=utm +zone=32 +datum=WGS84 +units=m')
const [east, north] = utm.fromDegrees(center).map(Math.round) as Point
/** A slope: every place has a height of its own, and so does every mistake. */
const heightAt = (x: number, y: number) => 200 + (x - east) * 0.1 - (y - north) * 0.05

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'terrain-programs-'))
  const pdal = join(folder, 'pdal')
  await copyFile('dev/terrain-tools/pdal.py', pdal)
  await chmod(pdal, 0o755)
  for (const level of ['log', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})
afterAll(() => rm(folder, { recursive: true, force: true }))

const environment = () => ({
  PDAL_BIN: join(folder, 'pdal'),
  // The system's Python knows its GDAL; another one on the path may not.
  PATH: `/usr/bin:${process.env.PATH}`,
})

async function runTerrain(
  payload: Partial<TerrainJobPayload>,
  options: Partial<Parameters<typeof runTerrainRunner>[0]> = {},
) {
  const result = await runTerrainRunner({
    payload: {
      tasksEnabled: { terrain: true },
      coordinates: {
        inner: squareAround({ lon: center[0], lat: center[1] }, 100),
        outer: [],
        center,
      },
      distance: 0.1,
      ...payload,
    },
    config: {
      runnerScript: resolve('resources/terrain/terrain-local'),
      environment: environment(),
      tileCacheDir: join(folder, 'tiles'),
    },
    signal: new AbortController().signal,
    onProgress() {},
    ...options,
  })
  onTestFinished(() => removeTempDir(result.tmpDir))
  return result
}

const runFiles = (...items: ElevationSourceItem[]) => runTerrain({ dataSource: { items } })

/** The raster's values at places given as metres east and north of the middle. */
function valuesAt(path: string, places: Point[]) {
  const input = places.map(([x, y]) => `${east + x} ${north + y}`).join('\n')
  const printed = execFileSync('gdallocationinfo', ['-valonly', '-geoloc', path], { input })
  return String(printed).trim().split('\n').map(Number)
}

const places: Point[] = [
  [3.25, 0.25],
  [-49.75, 30.25],
  [40.25, -45.25],
  [3.25, 49.75],
]
const expected = places.map(([x, y]) => heightAt(east + x, north + y))

/** Square cells of a metre over the middle, with the heights in another unit. */
async function writeSurvey(name: string, metresPerUnit = 1, from = -200, to = 200) {
  const width = to - from
  const heights = Float32Array.from({ length: width * 400 }, (_, index) => {
    const x = east + from + (index % width) + 0.5
    return heightAt(x, north + 200 - Math.floor(index / width) - 0.5) / metresPerUnit
  })
  const path = join(folder, name)
  const place = { crs: 32632, corner: [east + from, north + 200] as Point, cell: [1, 1] as Point }
  await writeFile(path, writeGeoTiff({ width, height: 400, heights }, place))
  return path
}

here('heights in feet and in metres meet in one raster', async () => {
  const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'foot' }
  const inFeet = { _file: await writeSurvey('feet.tif', 0.3048, -200, 0), crs }
  const alone = await runFiles({ _file: await writeSurvey('all-feet.tif', 0.3048), crs })
  expect(alone.demFiles?.unit).toBe('feet')
  const feet = valuesAt(alone.demFiles!.inner!, places)
  expect(feet.map(height => height * 0.3048)).toEqual(
    expected.map(height => expect.closeTo(height, 2)),
  )

  const both = await runFiles(inFeet, { _file: await writeSurvey('metres.tif', 1, 0, 200) })
  expect(both.demFiles?.unit).toBe('metres')
  const metres = valuesAt(both.demFiles!.inner!, places)
  expect(metres).toEqual(expected.map(height => expect.closeTo(height, 2)))
})

here(
  'a raster that serves the wider tiles too reaches past all that touch its square',
  async () => {
    const { demFiles } = await runFiles({ _file: await writeSurvey('wide.tif') })
    const [height] = valuesAt(demFiles!.inner!, [[190.25, 0.25]])
    expect(height).toBeCloseTo(heightAt(east + 190.25, north + 0.25), 2)
  },
)

here('heights keep the unit that their file states, whatever system is chosen for it', async () => {
  const survey = await writeSurvey('stated.tif', 0.3048)
  const stated = join(folder, 'stated.vrt')
  execFileSync('gdal_translate', ['-q', '-of', 'VRT', survey, stated])
  const text = await readFile(stated, 'utf8')
  await writeFile(stated, text.replace('</VRTRasterBand>', '<UnitType>ft</UnitType>$&'))
  const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' }
  expect((await runFiles({ _file: stated, crs })).demFiles?.unit).toBe('feet')
})

here.each([
  { what: 'marked in the survey', ground: pointClass.ground, trees: pointClass.vegetation },
  { what: 'found among unmarked points', ground: pointClass.unknown, trees: pointClass.unknown },
])('the ground of a point cloud is $what', async ({ ground, trees }) => {
  const points: LasPoint[] = []
  for (let x = -190; x < 190; x++) {
    for (let y = -190; y < 190; y++) {
      // A building without ground beneath, and trees above the ground elsewhere.
      if (Math.abs(x + 20) < 6 && Math.abs(y) < 6) continue
      const place = [east + x + 0.25, north + y + 0.25] as const
      points.push([...place, heightAt(...place), ground])
      if (x % 9 === 0) points.push([place[0] + 0.5, place[1], heightAt(...place) + 12, trees])
    }
  }
  const wkt = String(
    execFileSync('gdalsrsinfo', ['-o', 'wkt1', '--single-line', 'EPSG:32632']),
  ).trim()
  const path = join(folder, 'cloud.las')
  await writeFile(path, writeLas(points, wkt))

  const { demFiles, minMax } = await runFiles({ _file: path })
  // Points half a metre beside a cell lie 5 cm higher or lower on this slope.
  const heights = valuesAt(demFiles!.inner!, places)
  expect(heights).toEqual(expected.map(height => expect.closeTo(height, 1)))
  const [inBuilding] = valuesAt(demFiles!.inner!, [[-19.75, 0.25]])
  expect(inBuilding).toBeCloseTo(198, 0)
  expect(minMax).toEqual({
    inner: { minMeters: expect.any(Number), maxMeters: expect.any(Number) },
  })
})

here('a tool that has gone missing is installed again, and the build goes on', async () => {
  const points = [0, 1, 2].map((step): LasPoint => [east + step, north, 200, pointClass.ground])
  const path = join(folder, 'three-points.las')
  await writeFile(path, writeLas(points, 'EPSG:32632'))
  const missing = { ...environment(), PDAL_BIN: join(folder, 'nowhere', 'pdal') }
  const asked: string[] = []
  const { demFiles } = await runTerrain(
    { dataSource: { items: [{ _file: path }] } },
    {
      config: {
        runnerScript: resolve('resources/terrain/terrain-local'),
        environment: missing,
        tileCacheDir: folder,
      },
      async repairTools(tool) {
        asked.push(tool)
        return { ok: true, condaBin: folder }
      },
    },
  )
  expect(asked).toEqual(['pdal'])
  expect(valuesAt(demFiles!.inner!, [[1.25, 0.25]])).toEqual([200])
})

here('a failed build says which file is wrong, and how to help it', async () => {
  const unknown = join(folder, 'unknown.tif')
  const heights = new Float32Array(100).fill(1)
  const place = { corner: [0, 0] as Point, cell: [1, 1] as Point }
  await writeFile(unknown, writeGeoTiff({ width: 10, height: 10, heights }, place))
  await expect(runFiles({ _file: unknown, title: 'My survey' })).rejects.toThrow(
    "My survey doesn't say which coordinate reference system it is in: choose it with Set CRS",
  )
  await expect(runFiles()).rejects.toThrow('names no elevation files')
  const elsewhere = { minX: 1, maxX: 2, minY: 1, maxY: 2 }
  await expect(runFiles({ _file: unknown, boundingBox: elsewhere })).rejects.toThrow(
    'None of the elevation files covers this canvas',
  )
})

here('a scan tells where files lie and what is wrong with the others', async () => {
  const text = join(folder, 'text.tif')
  await writeFile(text, 'no picture')
  const files = [await writeSurvey('scanned.tif'), text].map(filePath => ({
    fileId: filePath,
    fileName: 'x',
    filePath,
  }))
  const [good, bad] = await runTerrainScan(files, {
    scanRunnerScript: resolve('resources/terrain/terrain-scan-local'),
    environment: environment(),
  })
  expect(good).toMatchObject({ ...files[0], crs: { id: { authority: 'EPSG', code: 32632 } } })
  expect(good).not.toHaveProperty('error')
  expect(good?.wgs84Bounds?.minX).toBeCloseTo(center[0] - 200 / 73_000, 3)
  expect(bad?.error).toContain('gdalinfo failed')
})

here('a stored heightmap is shaded', async () => {
  const side = 101
  const raw = new Uint16Array(side * side).map((_, index) => (index % side) * 600)
  const server = createServer((_request, response) => response.end(Buffer.from(raw.buffer)))
  onTestFinished(() => void server.close())
  const { outputFiles, cachedTiles } = await runTerrain({
    tasksEnabled: { terrain: false, overlays: { hillshade: true } },
    hillshadeSource: {
      rawHeightmapUrl: `${await listenOnLoopback(server)}/heights.raw`,
      minMeters: 10,
      maxMeters: 90,
    },
    sourceCrsProj4: '+proj=utm +zone=32 +datum=WGS84 +units=m',
  })
  expect((await readFile(outputFiles.hillshade!)).subarray(1, 4).toString()).toBe('PNG')
  expect(cachedTiles).toHaveLength(1)
})
