/** The program that measures what is seen from a course, run with the system's own GDAL. */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { writeGeoTiff } from '../../../dev/terrain-tools/geotiff'

/**
 * At 600 cells to a degree, one cell is about 178 m wide at 16.5° south.
 */
const cells = 600

/** A degree of flat land, with a ridge from north to south in one column of its cells. */
async function writeLand(root: string, name: string, west: number, ridge?: number) {
  // The remainder is the column, so the ridge fills every row of it; without a ridge nothing
  // matches and all the land is 10 high.
  const heights = Float32Array.from({ length: cells * cells }, (_, index) =>
    index % cells === ridge ? 500 : 10,
  )
  // Each tile lies in a folder of its own name, below the root that the scripts get as
  // TERRAIN_GLO30_ROOT.
  const folder = join(root, name)
  await mkdir(folder)
  await writeFile(
    join(folder, `${name}.tif`),
    writeGeoTiff(
      { width: cells, height: cells, heights },
      { crs: 4326, corner: [west, -16], cell: [1 / cells, 1 / cells] },
    ),
  )
}

test.skipIf(!existsSync('/usr/bin/gdalwarp'))(
  'a course on the date line sees the land on both sides of it',
  async () => {
    const root = await mkdtemp(join(tmpdir(), 'viewshed-'))
    onTestFinished(() => rm(root, { recursive: true }))
    await writeLand(root, 'Copernicus_DSM_COG_10_S17_00_E179_00_DEM', 179)
    // About 3 km beyond the line.
    await writeLand(root, 'Copernicus_DSM_COG_10_S17_00_W180_00_DEM', -180, 17)
    const observers = join(root, 'observers.json')
    await writeFile(observers, '[[179.999,-16.5],[-179.999,-16.5]]')
    const out = join(root, 'view.json')
    const script = 'resources/terrain-tiles/viewshed.py'
    // Python's -I leaves out its own environment variables and the user's packages, so the result
    // depends on the system's installation.
    const args = ['-I', script, '--observers', observers, '--out', out, '--radius-m', '6000']
    // The environment given here replaces that of the test run, and an exit code other than 0
    // throws.
    execFileSync('/usr/bin/python3', args, { env: { TERRAIN_GLO30_ROOT: root }, stdio: 'pipe' })

    const { horizon } = JSON.parse(await readFile(out, 'utf8'))
    // The ring is one piece: its longitudes go on beyond the line.
    const eastward = horizon.ring.map(([lon]: [number]) => lon + 180)
    // Length of a degree of longitude at the observers' latitude: 111,320 × cos 16.5° is about
    // 106,700 m.
    const metres = 111_320 * Math.cos((16.5 * Math.PI) / 180)
    // The western observer stands 0.001° or 107 m before the line and sees 6,000 m over flat land,
    // so about -6,107. A precision of -3 allows 500 m either way.
    expect(Math.min(...eastward) * metres).toBeCloseTo(-6200, -3)
    // The ridge stops the view: column 17 reaches from 17/600° to 18/600° beyond the line, which
    // is 3,024 to 3,202 m. Without it the view would go on to about 6,100 m.
    expect(Math.max(...eastward) * metres).toBeCloseTo(3200, -3)
  },
)

test.skipIf(!existsSync('/usr/bin/gdalwarp'))(
  'heights of the world that name a file of this machine are not read',
  async () => {
    const root = await mkdtemp(join(tmpdir(), 'viewshed-'))
    onTestFinished(() => rm(root, { recursive: true }))
    const name = 'Copernicus_DSM_COG_10_S17_00_E010_00_DEM'
    await writeLand(root, name, 10)
    const naming = `import sys; from osgeo import gdal
gdal.Open(sys.argv[1], gdal.GA_Update).SetMetadata({"OVERVIEW_FILE": "/home/p/map.tif"}, "OVERVIEWS")`
    const python = (...args: string[]) =>
      execFileSync('/usr/bin/python3', args, { env: { TERRAIN_GLO30_ROOT: root }, stdio: 'pipe' })
    // Done outside the expectation below, so that a failure to change the file is not taken for
    // the refusal.
    python('-c', naming, join(root, name, `${name}.tif`))
    const only = join(root, 'only.json')
    await writeFile(only, '[[6,-310,3424]]')
    const box = ['--glo30', '10', '-17', '11', '-16', '--level', '6', '--only', only]
    const cut = () => python('-I', 'resources/terrain-tiles/tile_dem.py', ...box, '--out', root)
    // The error of execFileSync carries what the program wrote to its piped error output, which is
    // where this text is found.
    expect(cut).toThrow('The heights of the world name another file')
  },
)
