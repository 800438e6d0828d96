/** The terrain programs that ship with the launcher, run with the system's own GDAL. */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync, statSync, utimesSync, watch } from 'node:fs'
import { chmod, copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type {
  CrsRecord,
  ElevationSourceItem,
  TerrainJobPayload,
} from '../../../bridge/types/terrain'
import { squareAround } from '../../../course/catalogs/canvas-plan'
import type { Point } from '../../../course/geometry/point'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { writeGeoTiff } from '../../../dev/terrain-tools/geotiff'
import { projectionOf } from '../../../dev/terrain-tools/ground'
import { type LasPoint, pointClass, writeLas } from '../../../dev/terrain-tools/las'
import { readTerrainJob } from '../read-terrain-job'
import { removeTempDir } from '../temp-dirs'
import { runTerrainRunner } from './run-terrain'
import { runTerrainScan } from './scan-files'

/**
 * For tests that need the system's GDAL, which are skipped where it isn't installed. Those
 * declared with plain `test` run everywhere.
 */
const here = test.skipIf(!existsSync('/usr/bin/gdalwarp'))

const center: Point = [9.05, 49.17]
const utm = projectionOf('+proj=utm +zone=32 +datum=WGS84 +units=m')
/**
 * Whole metres put the edges of the surveys' cells on whole coordinates, so an offset such as 0.25
 * falls inside a cell and not on its border.
 */
const [east, north] = utm.fromDegrees(center).map(Math.round) as Point
/** A slope: every place has a height of its own, and so does every mistake. */
const heightAt = (x: number, y: number) => 200 + (x - east) * 0.1 - (y - north) * 0.05

let folder: string
// Puts a script named `pdal` in the folder that hands its input to a Python program. On the way
// `tee` appends that input to `pdal.log` beside the script, which lets a test count which steps
// were asked for.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'terrain-programs-'))
  const pdal = join(folder, 'pdal')
  await copyFile('dev/terrain-tools/pdal.py', `${pdal}.py`)
  await writeFile(pdal, '#!/bin/sh\ntee -a "$0.log" | /usr/bin/python3 "$0.py" "$@"\n')
  // Without the executable bit the runner couldn't start the script as a program.
  await chmod(pdal, 0o755)
  for (const level of ['log', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * A function and not a constant, because `folder` has no value until `beforeAll` has run.
 */
const environment = () => ({
  PDAL_BIN: join(folder, 'pdal'),
  // The system's Python knows its GDAL; another one on the path may not.
  PATH: `/usr/bin:${process.env.PATH}`,
  TMPDIR: folder,
})

/**
 * Runs a build around the middle with defaults that a test can override. The overrides are
 * shallow: a test that passes `coordinates` or `config` replaces the whole object and must give
 * each field it needs.
 */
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
  // Reached only after a successful run, the one case in which the folder is left to the caller.
  onTestFinished(() => removeTempDir(result.tmpDir))
  return result
}

const runFiles = (...items: ElevationSourceItem[]) => runTerrain({ dataSource: { items } })

/**
 * Each path serves as its file's id too, so findings can be traced back to the files that were
 * asked about.
 */
const scanFiles = (paths: string[]) =>
  runTerrainScan(
    paths.map(filePath => ({ fileId: filePath, fileName: 'x', filePath, edition: '' })),
    {
      scanRunnerScript: resolve('resources/terrain/terrain-scan-local'),
      environment: environment(),
    },
  )

/** The raster's values at places given as metres east and north of the middle. */
function valuesAt(path: string, places: Point[]) {
  // With `-geoloc` the tool takes coordinates in the raster's own reference system, one place a
  // line, so these readings also show that the output is in UTM zone 32.
  const input = places.map(([x, y]) => `${east + x} ${north + y}`).join('\n')
  const printed = execFileSync('gdallocationinfo', ['-valonly', '-geoloc', path], { input })
  // `trimEnd` takes empty lines at the end as well, so a place expected to have no height is asked
  // for on its own: the empty text splits into one empty line, which becomes -9999.
  const lines = String(printed).trimEnd().split('\n')
  // Newer versions of GDAL print nothing for a cell without a height.
  return lines.map(line => Number(line || -9999))
}

/**
 * Quarter metres keep each place clear of the edges of the one-metre cells, and the four differ in
 * both directions, so a swapped or mirrored axis shows up as wrong heights.
 */
const places: Point[] = [
  [3.25, 0.25],
  [-49.75, 30.25],
  [40.25, -45.25],
  [3.25, 49.75],
]
/**
 * The first place, 3.25 m east and 0.25 m north, gives 200 + 0.325 - 0.0125 = 200.3125 m.
 */
const expected = places.map(([x, y]) => heightAt(east + x, north + y))

/** A survey of some ground around the middle, in metres east and north of it. */
async function writeSurvey(
  name: string,
  {
    metresPerUnit = 1,
    from = [-200, -200] as Point,
    to = [200, 200] as Point,
    cell = 1,
    ground = heightAt,
  } = {},
) {
  // The defaults give 400 cells a side. The extent has to be a multiple of `cell`, or the counts
  // would not be whole numbers.
  const width = (to[0] - from[0]) / cell
  const height = (to[1] - from[1]) / cell
  // Rows are written from the north down, so the raster hangs from its north-western corner.
  const corner: Point = [east + from[0], north + to[1]]
  // Each cell gets the height at its middle. With 400 columns, index 401 is the second cell of the
  // second row, 1.5 m east and 1.5 m south of the corner.
  const heights = Float32Array.from({ length: width * height }, (_, index) => {
    const x = corner[0] + ((index % width) + 0.5) * cell
    const y = corner[1] - (Math.floor(index / width) + 0.5) * cell
    // Heights are stored in the file's unit: 200 m become about 656.17 when a unit is 0.3048 m.
    return ground(x, y) / metresPerUnit
  })
  const path = join(folder, name)
  const place = { crs: 32632, corner, cell: [cell, cell] as Point }
  await writeFile(path, writeGeoTiff({ width, height, heights }, place))
  return path
}

/** The survey as others would have stored it. `edit` changes GDAL's description of the file. */
async function stored(source: string, args: string[], edit = (description: string) => description) {
  // The first translation writes a description that only points at the cells, so the arguments and
  // `edit` can alter what is said about them. The second one writes a real file from it.
  const described = `${source}.vrt`
  execFileSync('gdal_translate', ['-q', '-of', 'VRT', ...args, source, described])
  await writeFile(described, edit(await readFile(described, 'utf8')))
  // Makes `plain-stored.tif` of `plain.tif`. A source without `.tif` in its path would get its own
  // path back and be written over.
  const path = source.replace('.tif', '-stored.tif')
  execFileSync('gdal_translate', ['-q', described, path])
  return path
}

const usFoot = 1200 / 3937
/**
 * In the order west, north, east, south that `-a_ullr` expects. Dividing by the foot makes the
 * numbers larger: the 400 m of a side become about 1312.33 feet.
 */
const inUsFeet = [east - 200, north + 200, east + 200, north - 200].map(side => side / usFoot)
/**
 * Names a unit for the coordinates alone. Nothing in it speaks of heights, so these have to follow
 * the coordinates' unit.
 */
const utmInUsFeet = '+proj=utm +zone=32 +datum=WGS84 +units=us-ft +type=crs'

// `unit` is how many metres one stored number stands for. In whole centimetres the slope runs from
// about 17,000 to 23,000, which fits the 16 bits of `UInt16`.
here.each<{ what: string; unit?: number; args?: string[]; crs?: CrsRecord }>([
  {
    what: 'in feet, as the player says',
    unit: 0.3048,
    crs: { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'foot' },
  },
  {
    what: 'in the US feet that its reference system names',
    unit: usFoot,
    args: ['-a_srs', 'EPSG:32632+6360'],
  },
  {
    what: 'in US feet, as its coordinates are',
    unit: usFoot,
    args: ['-a_srs', utmInUsFeet, '-a_ullr', ...inUsFeet.map(String)],
  },
  {
    what: 'in whole centimetres',
    unit: 0.01,
    args: ['-ot', 'UInt16', '-a_scale', '0.01'],
  },
  {
    what: 'that lies nowhere until the player says where',
    args: ['-a_srs', 'LOCAL_CS["Unnamed",UNIT["metre",1]]'],
    crs: { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' },
  },
])('heights are read from a survey $what', async ({ unit = 1, args = [], crs }) => {
  const _file = await stored(await writeSurvey('plain.tif', { metresPerUnit: unit }), args)
  // `crs` is left out altogether unless the case has one, so in the other cases everything has to
  // come from the file itself.
  const { demFiles, minMax } = await runFiles({ _file, ...(crs && { crs }) })
  expect(demFiles?.unit).toBe('metres')
  expect(valuesAt(demFiles!.inner!, places)).toEqual(
    expected.map(height => expect.closeTo(height, 1)),
  )
  // The slope runs from 170 m in the north-western corner of the survey to 230 m in the
  // south-eastern one. A precision of -1 allows 5 m either way, and heights from the places near
  // the middle alone would miss both ends.
  const { minMeters, maxMeters } = (minMax as { inner: Record<string, number> }).inner
  expect([minMeters, maxMeters]).toEqual([expect.closeTo(170, -1), expect.closeTo(230, -1)])
})

here(
  'a raster that serves the wider tiles too reaches past all that touch its square',
  async () => {
    const { demFiles } = await runFiles({ _file: await writeSurvey('wide.tif') })
    // This far east the slope has risen to 200 + 19.025 - 0.0125 = 219.0125 m, and the survey
    // itself ends only 10 m further on.
    const [height] = valuesAt(demFiles!.inner!, [[190.25, 0.25]])
    expect(height).toBeCloseTo(heightAt(east + 190.25, north + 0.25), 2)
  },
)

here.each([
  ['ft', 0.3048],
  ['mm', 0.001],
])('heights keep the unit %s that their file states, whatever is chosen', async (name, unit) => {
  const survey = await writeSurvey('stated.tif', { metresPerUnit: unit })
  // The unit is slipped in just before the band's closing tag, which `$&` puts back.
  const _file = await stored(survey, [], text =>
    text.replace('</VRTRasterBand>', `<UnitType>${name}</UnitType>$&`),
  )
  // Deliberately at odds with the file. Were the chosen metre to win, a height of 200 m stored in
  // feet would come out as about 656.
  const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' }
  const { demFiles } = await runFiles({ _file, crs })
  expect(valuesAt(demFiles!.inner!, places)).toEqual(
    expected.map(height => expect.closeTo(height, 2)),
  )
})

here.each([
  ['HFA', 'img'],
  ['AAIGrid', 'asc'],
])('a survey of a catalogue may be stored as %s', async (driver, ending) => {
  const _file = join(folder, `listed.${ending}`)
  const survey = await writeSurvey('listed.tif')
  execFileSync('gdal_translate', ['-q', '-of', driver, survey, _file])
  // `outerDistance` asks for a second, wider raster, so the one file has to serve both squares
  // with the same heights.
  const { demFiles } = await runTerrain({ dataSource: { items: [{ _file }] }, outerDistance: 0.2 })
  for (const path of [demFiles!.inner!, demFiles!.outer!]) {
    expect(valuesAt(path, places)).toEqual(expected.map(height => expect.closeTo(height, 1)))
  }
})

here('a survey whose cells lie in another file is not read', async () => {
  const _file = join(folder, 'elsewhere.img')
  // `USE_SPILL` makes GDAL put the cells in a second file beside the `.img`, which then holds
  // little more than the description.
  const stored = ['-of', 'HFA', '-co', 'USE_SPILL=YES']
  execFileSync('gdal_translate', ['-q', ...stored, await writeSurvey('elsewhere.tif'), _file])
  await expect(runFiles({ _file })).rejects.toThrow("It can't be read as elevation data")
})

here(
  'a small file that unpacks to more than the disk holds is told so, and not unpacked',
  async () => {
    const _file = join(folder, 'endless.asc')
    // The header promises about 10^14 cells but only one value follows. At four bytes a cell that
    // makes 4 × 10^14 bytes, or 400,000 GB, so the refusal has to come from the header alone.
    await writeFile(_file, 'ncols 9999999\nnrows 9999999\nxllcorner 0\nyllcorner 0\ncellsize 1\n1')
    await expect(runFiles({ _file, title: 'Hills' })).rejects.toThrow(
      /^Hills: Unpacked it takes 4\d{5} GB, and the disk has only \d+ GB left$/,
    )
  },
)

here('files on both sides of the date line make one ground', async () => {
  // Each file is 400 cells of 0.00001° wide, or 0.004°. One ends at 180° and the other begins at
  // -180°, so they touch on the ground though their longitudes lie 360° apart.
  const side = async (name: string, west: number, height: number) => {
    const heights = new Float32Array(400 * 400).fill(height)
    const place = { crs: 4326, corner: [west, -16.798] as Point, cell: [1e-5, 1e-5] as Point }
    await writeFile(join(folder, name), writeGeoTiff({ width: 400, height: 400, heights }, place))
    return { _file: join(folder, name) }
  }
  // The middle lies 0.0001° short of the date line, which is about 11 m at this latitude, so the
  // square needs ground from both files.
  const { minMax } = await runTerrain({
    coordinates: { inner: [], outer: [], center: [179.9999, -16.8] },
    dataSource: {
      items: [await side('before.tif', 179.996, 10), await side('beyond.tif', -180, 20)],
    },
  })
  // Each file holds a single height, so finding both 10 and 20 proves that both were read, and
  // that no gap between them pulled the minimum down.
  expect(minMax).toEqual({ inner: { minMeters: 10, maxMeters: 20 } })
})

//  ┌────────┬────────┐
//  │ ripples│ a hole │  The file in the south-west has cells of 5 m, the others of 1 m.
//  ├────────┼────────┘
//  │ coarse │
//  └────────┘
here('files of several kinds make one ground, and none where no file lies', async () => {
  // Waves 1 m high and about 19 m long. If the coarse neighbour's cells of 5 m set the resolution
  // for the whole ground, they would be flattened by more than the 5 cm allowed below.
  const rippled = (x: number, y: number) => heightAt(x, y) + Math.sin(x / 3)
  // A round hole with a radius of 10 m, its middle 100 m east and 100 m north, filled with the
  // value that stands for no height.
  const holed = (x: number, y: number) =>
    Math.hypot(x - east - 100, y - north - 100) < 10 ? -9999 : heightAt(x, y)
  const files = [
    await writeSurvey('fine.tif', { from: [-200, 0], to: [0, 200], ground: rippled }),
    await writeSurvey('coarse.tif', { from: [-200, -200], to: [0, 0], cell: 5 }),
    await writeSurvey('holed.tif', { from: [0, 0], ground: holed }),
  ]
  const { demFiles, minMax } = await runFiles(...files.map(_file => ({ _file })))
  // Compares the raster with a given ground to within 5 cm, at places counted from the middle.
  const heightsOver = (ground: typeof heightAt, spots: Point[]) => {
    const wanted = spots.map(([x, y]) => expect.closeTo(ground(east + x, north + y), 1))
    expect(valuesAt(demFiles!.inner!, spots)).toEqual(wanted)
  }
  heightsOver(rippled, [
    [-20.25, 30.25],
    [-25.25, 30.25],
    [-30.25, 150.25],
  ])
  // One place in the coarse file, and one about 12 m from the middle of the hole and so just
  // outside it, where the measured height has to survive the filling.
  heightsOver(heightAt, [
    [-20.25, -30.25],
    [112.25, 100.25],
  ])
  // Inside the hole the height is made up from its rim, so half a metre of error is allowed around
  // the 205 m of the slope.
  const [inHole] = valuesAt(demFiles!.inner!, [[100.25, 100.25]])
  expect(inHole).toBeCloseTo(heightAt(east + 100, north + 100), 0)
  // Filling closes holes but must not spread over the quarter that no file covers.
  expect(valuesAt(demFiles!.inner!, [[150.25, -150.25]])).toEqual([-9999])
  // A single -9999 counted as a height would drag the minimum far below 170.
  expect(minMax).toMatchObject({ inner: { minMeters: expect.closeTo(170, -1) } })
})

here('a survey may have any name, and count its degrees on beyond the date line', async () => {
  // Brackets, quotes, an ampersand and a percent sign each mean something to a shell, to XML or to
  // a pattern, so the name has to pass through each step as plain text.
  const named = await writeSurvey(`Plan [1] & "Grün" <Ost> 100%'.tif`)
  const inDegrees = join(folder, 'degrees.tif')
  execFileSync('gdalwarp', ['-q', '-t_srs', 'EPSG:4326', '-dstnodata', '-9999', named, inDegrees])
  const { geoTransform, size } = JSON.parse(
    String(execFileSync('gdalinfo', ['-json', inDegrees])),
  ) as { geoTransform: number[]; size: Point }
  // GDAL lists west, cell width, a turn, top, a turn and cell height. The height is negative, so
  // adding it row by row leads south.
  const [west, width, , top, , height] = geoTransform as [number, number, 0, number, 0, number]
  // A full turn is added to both sides, so about 9.05° is written as 369.05° while the ground
  // stays the same.
  const corners = [west + 360, top, west + 360 + size[0] * width, top + size[1] * height]
  const beyond = await stored(inDegrees, ['-a_ullr', ...corners.map(String)])
  for (const _file of [named, beyond]) {
    const { demFiles } = await runFiles({ _file })
    // Going through degrees resamples the cells, so half a metre of difference is accepted here.
    expect(valuesAt(demFiles!.inner!, places)).toEqual(
      expected.map(height => expect.closeTo(height, 0)),
    )
  }
})

here('gaps marked by NaN alone are filled, and not by way of the working folder', async () => {
  const written: (string | null)[] = []
  // Watches the folder the tests are run from, without its subfolders. It has to start before the
  // build, or files that come and go during it would be missed.
  const watcher = watch('.', (_event, name) => written.push(name))
  onTestFinished(() => watcher.close())
  const isGap = (x: number, y: number) => Math.hypot(x - east, y - north) < 5
  // The file names no value for missing heights, so NaN itself is all that marks the gap of 5 m
  // around the middle.
  const ground = (x: number, y: number) => (isGap(x, y) ? Number.NaN : heightAt(x, y))
  const { demFiles, minMax } = await runFiles({ _file: await writeSurvey('nan.tif', { ground }) })
  // The middle of the gap gets its height from the rim and lands within half a metre of the
  // slope's 200 m.
  expect(valuesAt(demFiles!.inner!, [[0.25, 0.25]])).toEqual([expect.closeTo(200, 0)])
  expect(minMax).toMatchObject({ inner: { minMeters: expect.closeTo(170, -1) } })
  expect(written.filter(name => name?.endsWith('.tif'))).toEqual([])
})

here('a survey whose rows run askew lies where it was measured', async () => {
  // 0.8² + 0.6² = 1, so these turn the grid without stretching it and the cells stay 1 m wide.
  const [cos, sin] = [0.8, 0.6]
  // Leads from a place in the upright grid to where it lies on the ground once the grid is turned
  // about the middle.
  const turned = (x: number, y: number): Point => [
    east + (x - east) * cos + (y - north) * sin,
    north - (x - east) * sin + (y - north) * cos,
  ]
  // Each cell takes the height of the place it will have after the turn. The file is written
  // upright, and only the new description below puts it askew.
  const survey = await writeSurvey('askew.tif', { ground: (x, y) => heightAt(...turned(x, y)) })
  // The corner 200 m west and 200 m north moves to 40 m west and 280 m north: -160 + 120 and 120 +
  // 160.
  const grid = [...turned(east - 200, north + 200)]
  // The six numbers are the corner's x, what a column and a row add to x, then the same three for
  // y. A column leads (0.8, -0.6) onward and a row (-0.6, -0.8). The lookahead leaves the closing
  // tag in place.
  const _file = await stored(survey, [], text =>
    text.replace(
      /(<GeoTransform>).*(?=<)/,
      `$1${[grid[0], cos, -sin, grid[1], -sin, -cos].join(', ')}`,
    ),
  )
  const { demFiles } = await runFiles({ _file })
  expect(valuesAt(demFiles!.inner!, places)).toEqual(
    expected.map(height => expect.closeTo(height, 1)),
  )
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
      // On every ninth column a second point hangs 12 m above the slope, half a metre east of the
      // ground point. Taken for ground, it would lift the heights far beyond the 5 cm allowed
      // below.
      if (x % 9 === 0) points.push([place[0] + 0.5, place[1], heightAt(...place) + 12, trees])
    }
  }
  const wkt = String(
    execFileSync('gdalsrsinfo', ['-o', 'wkt1', '--single-line', 'EPSG:32632']),
  ).trim()
  const path = join(folder, 'cloud.las')
  await writeFile(path, writeLas(points, wkt))

  const log = join(folder, 'pdal.log')
  // The log only grows, so what earlier tests and the case before this one asked for has to go
  // first.
  await rm(log, { force: true })
  // Asks for both squares, so a ground filter run once for each of them would show up in the log.
  const { demFiles, minMax } = await runTerrain({
    dataSource: { items: [{ _file: path }] },
    outerDistance: 0.2,
  })
  // Points half a metre beside a cell lie 5 cm higher or lower on this slope.
  const heights = valuesAt(demFiles!.inner!, places)
  expect(heights).toEqual(expected.map(height => expect.closeTo(height, 1)))
  // No points lie in the 11 by 11 places under the building, so its height of about 198 m has to
  // come from the ground around it.
  const [inBuilding] = valuesAt(demFiles!.inner!, [[-19.75, 0.25]])
  expect(inBuilding).toBeCloseTo(198, 0)
  expect(minMax).toEqual({
    inner: { minMeters: expect.any(Number), maxMeters: expect.any(Number) },
    outer: { minMeters: expect.any(Number), maxMeters: expect.any(Number) },
  })
  // Telling ground from roofs takes long: it is done once for both squares.
  const asked = await readFile(log, 'utf8')
  // Splitting gives one piece more than there are matches: 1 means the filter was never asked for,
  // as the ground was already marked, and 2 means it was asked for once.
  expect(asked.split('filters.smrf')).toHaveLength(ground === pointClass.ground ? 1 : 2)
})

here.each([
  { what: 'names', edit: (wkt: string) => wkt },
  {
    what: 'names beside the shifts to other datums',
    // Adds the parts where a file would carry them, one behind the spheroid and one inside the
    // vertical datum, so the unit has to be found in a longer text than the plain one.
    edit: (wkt: string) =>
      wkt
        .replace(/(SPHEROID\[.*?\]\])/, '$1,TOWGS84[0,0,0,0,0,0,0]')
        .replace(/(VERT_DATUM\["[^"]*",2005)/, '$1,EXTENSION["PROJ4_GRIDS","g2012b_conus.gtx"]'),
  },
])(
  'points keep the unit of heights that their file $what, whatever is chosen',
  async ({ edit }) => {
    // 200 is the number as stored, which the reference system below declares to be US feet.
    const points = [0, 1, 2].map((step): LasPoint => [east + step, north, 200, pointClass.ground])
    const wkt = execFileSync('gdalsrsinfo', ['-o', 'wkt1', '--single-line', 'EPSG:32632+6360'])
    const _file = join(folder, 'points-in-feet.las')
    await writeFile(_file, writeLas(points, edit(String(wkt).trim())))
    const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' }
    const { demFiles } = await runFiles({ _file, crs })
    // The file's unit wins with 200 × 1200 / 3937, or about 60.96 m. The chosen metre would leave
    // 200.
    expect(valuesAt(demFiles!.inner!, [[1.25, 0.25]])).toEqual([expect.closeTo(200 * usFoot, 2)])
  },
)

here('a tool that has gone missing is installed again, and the build goes on', async () => {
  const points = [0, 1, 2].map((step): LasPoint => [east + step, north, 200, pointClass.ground])
  const path = join(folder, 'three-points.las')
  await writeFile(path, writeLas(points, 'EPSG:32632'))
  // Nothing exists at this path, so the program has to ask for a repair as soon as it needs the
  // tool.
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
      // Installs nothing, but names the folder in which the `pdal` script already lies. The build
      // can go on only if it looks for the tool in the folder that comes back.
      async repairTools(tool) {
        asked.push(tool)
        return { ok: true, condaBin: folder }
      },
    },
  )
  // Asked once and by name: the answer reached the waiting program and it did not ask again.
  expect(asked).toEqual(['pdal'])
  expect(valuesAt(demFiles!.inner!, [[1.25, 0.25]])).toEqual([200])
})

here('a failed build says which file is wrong, and how to help it', async () => {
  const unknown = join(folder, 'unknown.tif')
  const heights = new Float32Array(100).fill(1)
  // Without `crs` the file gets cells and a corner but no word on where on Earth they lie.
  const place = { corner: [0, 0] as Point, cell: [1, 1] as Point }
  await writeFile(unknown, writeGeoTiff({ width: 10, height: 10, heights }, place))
  await expect(runFiles({ _file: unknown, title: 'My survey' })).rejects.toThrow(
    "My survey doesn't say which coordinate reference system it is in: choose it with Set CRS",
  )
  const half = join(folder, 'cut-off.tif')
  // The 160,000 heights are 640,000 bytes as four-byte floats, so the start of the file is intact
  // while more than half of the cells are gone.
  await writeFile(half, (await readFile(await writeSurvey('whole.tif'))).subarray(0, 300_000))
  await expect(runFiles({ _file: half, title: 'My survey' })).rejects.toThrow(
    'My survey: It is damaged',
  )
  await expect(runFiles()).rejects.toThrow('names no elevation files')
  // In degrees, and far from the middle at 9.05° and 49.17°. The same file failed for its
  // reference system above, so this message shows that files are sorted out by place before that
  // is asked.
  const elsewhere = { minX: 1, maxX: 2, minY: 1, maxY: 2 }
  await expect(runFiles({ _file: unknown, boundingBox: elsewhere })).rejects.toThrow(
    'None of the elevation files covers this canvas',
  )
})

here('a scan tells where files lie and what is wrong with the others', async () => {
  // Counts whatever asks this server. None of the files below may cause a request, though several
  // name its address, and the count is compared at the very end.
  let requests = 0
  const server = createServer((_request, response) => {
    requests++
    response.end()
  })
  onTestFinished(() => void server.close())
  const address = await listenOnLoopback(server)
  const whole = await writeSurvey('scanned.tif')
  const points = [0, 1, 2].map((step): LasPoint => [east + step, north, 200, pointClass.ground])
  const file = async (name: string, content: string | Uint8Array) => {
    await writeFile(join(folder, name), content)
    return join(folder, name)
  }
  const wkt = execFileSync('gdalsrsinfo', ['-o', 'wkt1', 'EPSG:32632'], { encoding: 'utf8' })
  // GeoTIFF keys instead of text: four numbers announce two keys, and then each key takes four
  // numbers. The last of them is the code 32632 that the scan has to report.
  const keys = Uint16Array.of(1, 1, 0, 2, 1024, 0, 1, 1, 3072, 0, 1, 32632)
  // The heights of a private survey would move the outline that everybody sees.
  const datum = 'DATUM["WGS_1984",ELLIPSOID["WGS 84",6378137,298.257223563]]'
  const degrees =
    'CS[ellipsoidal,2],AXIS["latitude",north],AXIS["longitude",east],ANGLEUNIT["degree",0.0174532925199433]'
  const axes = 'CS[Cartesian,2],AXIS["easting",east],AXIS["northing",north],LENGTHUNIT["metre",1]'
  // Names the survey as a grid of height shifts, so carrying out this reference system would mean
  // reading the survey.
  const method = `METHOD["PROJ-based operation method: +proj=vgridshift +grids=${whole}"]`
  const steps = `PROJCRS["s",BASEGEOGCRS["WGS 84",${datum}],CONVERSION["c",${method}],${axes}]`
  const asides = `ID["x","${whole}"],REMARK["${whole}"]`
  // With each reading, one of them is taken off.
  const inverse = 'Inverse of Inverse of Inverse of Inverse of'
  const inverted = (path: string) =>
    `GEOGCRS["s",BASEGEOGCRS["WGS 84",${datum}],DERIVINGCONVERSION["${inverse} c",PARAMETER[",${path},@x",6,SCALEUNIT["unity",1]],METHOD["${inverse} PROJ hgridshift grids=@a"]],${degrees}]`
  // Loaded by path while the test runs, because the program's own modules are plain JavaScript
  // among the resources.
  const { readCrs } = await import(resolve('resources/terrain/elevation-files.js'))
  // The path stands only in an identifier and a remark, neither of which is needed to define the
  // system, and must not be carried along in the definition.
  expect(
    (await readCrs(`GEOGCRS["WGS 84",${datum},${degrees},${asides}]`)).definition,
  ).not.toContain(whole)
  const geoid = `+proj=utm +zone=32 +datum=WGS84 +geoidgrids=${whole} +type=crs`
  const sending = `/vsicurl?header_file=${folder}/text.tif&proxy=${address}&url=http://a.test/x`
  const naming = await writeSurvey('naming.tif')
  // Writes into the file's metadata that its overviews lie at the server's address. GDAL would
  // look there when it reads the raster at a smaller size.
  const program = `from osgeo import gdal
raster = gdal.Open('${naming}', gdal.GA_Update)
raster.SetMetadataItem('OVERVIEW_FILE', '/vsicurl/${address}/x.tif', 'OVERVIEWS')`
  execFileSync('/usr/bin/python3', ['-c', program], { timeout: 60_000 })
  // GDAL opens what leads from a system to others as soon as it reads one, and even where only a name tells of it.
  const grid = await file('grid', 'x'.repeat(999))
  const shift = `,EXTENSION["PROJ4_GRIDS","${grid}"]`
  const base = `GEOGCS["g",DATUM["d",SPHEROID["s",6378137,298]${shift}],PRIMEM["p",0],UNIT["degree",0.01745]]`
  const shifted = `PROJCS["n",${base},PROJECTION["Transverse_Mercator"],UNIT["metre",1]]`
  // The name closes its own quote and goes on like a definition, with each quote doubled so that
  // it still counts as part of the name. Only the name leads to the grid, since the shift is taken
  // out of the real base.
  const name = `x",${base},PROJECTION["Transverse_Mercator"],"`.replaceAll('"', '""')
  const named = shifted.replace(shift, '').replace('"n"', `"${name}"`)
  const pipeline = `+proj=pipeline +step +proj=utm +zone=32 +step +proj=hgridshift +grids=${grid}`
  const carriedOut = named.replace(/]$/, `,EXTENSION["PROJ4","${pipeline}"]]`)
  for (const [made, crs, ...args] of [
    ['shifted.tif', shifted, '-co', 'GEOTIFF_KEYS_FLAVOR=ESRI_PE'],
    ['shifted.img', shifted, '-of', 'HFA'],
    ['named.tif', named],
    ['named.img', named.replaceAll('""', '~'), '-of', 'HFA'],
  ] as const) {
    const translated = ['-q', '-a_srs', crs, ...args, whole, join(folder, made)]
    execFileSync('gdal_translate', translated, { stdio: 'ignore' })
  }
  // Where a file has no text of its whole reference system, GDAL puts one together from the names of its parts.
  const parts = await readFile(join(folder, 'named.img'), 'latin1')
  // Both replacements keep the length, so no position inside the binary file moves. `latin1` maps
  // each byte to one character and back, so the rest of the file comes through unchanged.
  const quoted = parts.replace('PE_COORDSYS', 'PE_COORDNOT').replaceAll('~', '"')
  await writeFile(join(folder, 'named.img'), quoted, 'latin1')
  // Has to follow the making of the files above, which may itself read the grid. An access time
  // older than the last change is one that file systems update at the next read even when they
  // save on such updates.
  utimesSync(grid, 0, new Date())
  // A record behind the points lies at 375, and is too long for any file.
  const endless = Buffer.from(writeLas(points, 'EPSG:32632'))
  // In a LAS 1.4 header, 235 holds where the records behind the points begin and 243 how many
  // there are. The length of a record starts 20 bytes into it, at 395, and takes eight bytes, so
  // 401 sets its highest two.
  for (const [value, at] of [
    [375, 235],
    [1, 243],
    [0xff00, 401],
  ] as const) {
    endless.writeUInt16LE(value, at)
  }
  // Each path comes with the error the scan should give. `undefined` means that the file is listed
  // without one, even where its reference system can't be used.
  const cases = [
    [whole, undefined],
    [await file('endless.las', endless), 'It is damaged'],
    [await stored(whole, ['-a_srs', 'LOCAL_CS["Unnamed",UNIT["metre",1]]']), undefined],
    [await file('text.tif', 'no picture'), "It can't be read as a GeoTIFF"],
    [
      // It would have GDAL ask another machine, or read another file.
      await file(
        'description.tif',
        `<VRTDataset rasterXSize="9" rasterYSize="9"><VRTRasterBand dataType="Float32" band="1">
          <SimpleSource><SourceFilename>/vsicurl/${address}/x.tif</SourceFilename></SimpleSource>
        </VRTRasterBand></VRTDataset>`,
      ),
      "It can't be read as a GeoTIFF",
    ],
    // So would this, for the smaller copy of its cells.
    [naming, "It can't be read as a GeoTIFF"],
    [join(folder, 'shifted.tif'), undefined],
    [join(folder, 'named.tif'), undefined],
    [`/vsicurl/${address}/x.tif`, 'It is not on this machine'],
    [await file('half.tif', (await readFile(whole)).subarray(0, 300_000)), 'It is damaged'],
    [await file('half.las', writeLas(points, 'EPSG:32632').subarray(0, -31)), 'It is damaged'],
    // The tools take an address there for one to ask for the reference system.
    [await file('asking.las', writeLas(points, `${address}/x`)), undefined],
    [await file('sending.las', writeLas(points, sending)), undefined],
    [await file('reading.las', writeLas(points, await file('private.wkt', wkt))), undefined],
    [await file('steps.las', writeLas(points, steps)), undefined],
    [await file('geoid.las', writeLas(points, geoid)), undefined],
    [await file('pipeline.las', writeLas(points, carriedOut)), undefined],
    [await file('inverted.las', writeLas(points, inverted(grid))), undefined],
    [await file('keys.las', writeLas(points, keys)), undefined],
    [await file('text.laz', 'no points'), "It can't be read as a LAS or LAZ file"],
  ] as const
  const scanned = await scanFiles(cases.map(([filePath]) => filePath))
  // Compared by position, so the scan has to return its findings in the order of the request, with
  // one entry for each file.
  expect(scanned.map(({ error }) => error)).toEqual(
    cases.map(([, error]) => error && expect.stringContaining(error)),
  )
  const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' }
  // With a reference system chosen by the player these files can be built from, and the builds
  // must leave the grid and the server alone just as the scan did.
  for (const name of ['sending.las', 'shifted.tif', 'named.tif']) {
    await runFiles({ _file: join(folder, name), crs })
  }
  for (const name of ['shifted.img', 'named.img']) {
    await expect(runFiles({ _file: join(folder, name) })).rejects.toThrow(
      "It can't be read as elevation data",
    )
  }
  // Checked after the scan and the builds, so both are covered. One read of the grid would have
  // moved its time away from 0.
  expect(statSync(grid).atimeMs).toBe(0)
  expect(requests).toBe(0)
  // GDAL writes beside a packed file how long it is, over whatever a link there leads to.
  const packed = await file('packed.gz', gzipSync('x'.repeat(99)))
  // The path asks for ten bytes of the unpacked file. Following it would make GDAL unpack the file
  // and leave a `.properties` file beside it.
  const writing = writeLas(points, `/vsisubfile/0_10,/vsigzip/${packed}`)
  await runFiles({ _file: await file('writing.las', writing), crs })
  expect(existsSync(`${packed}.properties`)).toBe(false)
  const [good, placeless] = scanned
  const crsOf = (name: string) => scanned.find(({ filePath }) => filePath.endsWith(name))?.crs
  // These files are readable, but their systems lead to other files, so they are reported without
  // one and the player has to choose.
  for (const name of ['reading', 'steps', 'geoid', 'pipeline', 'inverted'])
    expect(crsOf(`${name}.las`)).toBeNull()
  expect(crsOf('keys.las')).toMatchObject({ id: { authority: 'EPSG', code: 32632 } })
  expect(good).toMatchObject({ filePath: whole, crs: { id: { authority: 'EPSG', code: 32632 } } })
  // A degree of longitude measures about 73 km at this latitude, so the western edge lies 200 /
  // 73,000 = 0.0027° from the middle. Three digits allow 0.0005°, or some 36 m.
  expect(good?.wgs84Bounds?.minX).toBeCloseTo(center[0] - 200 / 73_000, 3)
  expect(placeless?.crs).toBeNull()
})

here(
  'a download that turns out to be an error page is fetched again by the next build',
  async () => {
    const survey = await readFile(await writeSurvey('served.tif'))
    // Handed out one for each request, first the page and then the survey.
    const answers = [Buffer.from('<html>Too many requests</html>'), survey]
    const server = createServer((_request, response) => response.end(answers.shift()))
    onTestFinished(() => void server.close())
    const item = { downloadURL: `${await listenOnLoopback(server)}/served.tif`, title: 'Hills' }
    await expect(runFiles(item)).rejects.toThrow("Hills: It can't be read as a GeoTIFF")
    // Same address and same cache folder as before. Had the page been kept as the survey, this
    // build would read it again and fail in the same way.
    const { demFiles } = await runFiles(item)
    expect(valuesAt(demFiles!.inner!, places)[0]).toBeCloseTo(expected[0]!, 2)
    // Both answers are used up, so the second build did ask the server again.
    expect(answers).toEqual([])
  },
)

test('no address puts its file where GDAL looks for more of another survey', async () => {
  // Takes the place of the network, so the addresses below are never contacted. No tool of GDAL is
  // needed either, which is why this test runs everywhere.
  vi.stubGlobal('fetch', async () => new Response('heights'))
  onTestFinished(() => void vi.unstubAllGlobals())
  const { download } = await import(resolve('resources/terrain/downloads.js'))
  const fetched = (address: string) => download(address, join(folder, 'downloads'), () => {})
  // Found in ten minutes: the digests of both addresses begin with the same 64 bits.
  const survey = await fetched('https://a.test/da5633b936f166c8/x.tif')
  const overviews = await fetched('https://a.test/a978796ac627561d/x.tif.ovr')
  // GDAL takes a file with `.ovr` added to a raster's name for its overviews. Names made from the
  // first 64 bits of the digests alone would be equal up to that ending and so form such a pair.
  expect(overviews).not.toBe(`${survey}.ovr`)
})

here('a reference system is no address to ask', async () => {
  let requests = 0
  const server = createServer((_request, response) => {
    requests++
    response.end()
  })
  onTestFinished(() => void server.close())
  const address = await listenOnLoopback(server)
  const heights = new Float32Array(100)
  const place = { corner: [0, 0] as Point, cell: [1, 1] as Point }
  const _importFileId = randomUUID()
  await mkdir(join(folder, 'imports'), { recursive: true })
  // The item names only the id, so the file has to be found in the import folder by the id its
  // name begins with.
  const path = join(folder, 'imports', `${_importFileId}-placeless.tif`)
  await writeFile(path, writeGeoTiff({ width: 10, height: 10, heights }, place))
  // Joined by a colon, authority and code give the server's address again.
  const id = { authority: 'http', code: address.replace('http:', '') }
  const hidden = `+@${address.replace('http://', '')}/x?SERVICE=WMS&CRS=EPSG:32632`
  // Four ways to hand over an address: bare, behind a prefix, hidden in what begins like a
  // projection text, and split into authority and code.
  for (const crs of [address, `WMS:${address}`, hidden, { id }]) {
    const listed = { dataSource: { items: [{ _importFileId }] }, chosenCrs: crs }
    const { dataSource } = await readTerrainJob(listed, join(folder, 'imports'), address)
    // The same message as for a file with no reference system at all: what was chosen is not used,
    // and the player is asked for one.
    await expect(runTerrain({ dataSource })).rejects.toThrow('choose it with Set CRS')
  }
  expect(requests).toBe(0)
})

here('the name of a reference system is no description of a file to open', async () => {
  const database = join(folder, 'database.gpkg')
  const survey = await writeSurvey('database.tif', { cell: 100 })
  // With cells of 100 m the survey is only 4 by 4, and its heights between 170 and 230 fit a byte.
  execFileSync('gdal_translate', ['-q', '-of', 'GPKG', '-ot', 'Byte', survey, database])
  const written = join(folder, 'written')
  // GDAL runs these instructions when it opens the file.
  const name = `<VRTDataset rasterXSize='1' rasterYSize='1' subClass='VRTWarpedDataset'>
    <VRTRasterBand band='1' subClass='VRTWarpedRasterBand'/><GDALWarpOptions>
    <SourceDataset>${database}</SourceDataset><OpenOptions>
    <OOI key='PRELUDE_STATEMENTS'>VACUUM INTO '${written}'</OOI></OpenOptions>
    </GDALWarpOptions></VRTDataset>`
  const wkt = String(execFileSync('gdalsrsinfo', ['-o', 'wkt1', '--single-line', 'EPSG:32632']))
  const points = [0, 1, 2].map((step): LasPoint => [east + step, north, 200, pointClass.ground])
  const path = join(folder, 'named.las')
  // Only the name changes. The projection behind it is still a valid UTM zone 32, so it is the
  // name alone that decides the outcome.
  await writeFile(path, writeLas(points, wkt.trim().replace('WGS 84 / UTM zone 32N', name)))
  expect(await scanFiles([path])).toMatchObject([{ crs: null }])
  const crs = { id: { authority: 'EPSG', code: 32632 }, source: 'user', unit: 'metre' }
  const { demFiles } = await runFiles({ _file: path, crs })
  expect(valuesAt(demFiles!.inner!, [[1.25, 0.25]])).toEqual([200])
  // The statement would have written a copy of the database here. Its absence after a scan and a
  // build shows that neither opened the name as a raster.
  expect(existsSync(written)).toBe(false)
})

here('a stored heightmap is shaded', async () => {
  const side = 101
  // Each row climbs from 0 to 100 × 600 = 60,000, which stays within 16 bits, so there is a slope
  // to shade.
  const raw = new Uint16Array(side * side).map((_, index) => (index % side) * 600)
  const server = createServer((_request, response) => response.end(Buffer.from(raw.buffer)))
  onTestFinished(() => void server.close())
  // The terrain task is off and no survey is given, so the shading can only come from the
  // heightmap that the server hands out.
  const { outputFiles, cachedTiles } = await runTerrain({
    tasksEnabled: { terrain: false, overlays: { hillshade: true } },
    hillshadeSource: {
      rawHeightmapUrl: `${await listenOnLoopback(server)}/heights.raw`,
      minMeters: 10,
      maxMeters: 90,
    },
    sourceCrsProj4: '+proj=utm +zone=32 +datum=WGS84 +units=m',
  })
  // Bytes 1 to 3 of a PNG file spell its name, so this checks the format and not how the shading
  // looks.
  expect((await readFile(outputFiles.hillshade!)).subarray(1, 4).toString()).toBe('PNG')
  // The one download, the heightmap, is reported as kept in the cache.
  expect(cachedTiles).toHaveLength(1)
})
