import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { terrainTileKeyAt } from '../course/sources/terrain/terrain-grid'
import { surveyFile, surveyFilesOver } from '../dev/terrain-tools/surveys'
import { runProgram } from '../host/processes/run-program'
import { cutTiles, cutterCount, groupTileKeys } from '../host/terrain/tiles/cut-tiles'
import type { TileKey } from '../server/types/terrain-builds'
import type { Figure } from './figure'

const python = '/usr/bin/python3'
const script = resolve('resources/terrain-tiles/tile_dem.py')
const side = 18

/** Cutting, encoding and compressing tiles, against the cutting alone. Needs GDAL. */
export async function run(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'bench-tiles-'))
  try {
    const [file] = surveyFilesOver('heathland', [9.05, 49.17, 9.05, 49.17])
    const [lon, lat] = file!.ring[0]!
    const dem = join(folder, 'dem.tif')
    await writeFile(dem, surveyFile(file!.fileName)!)
    const corner = terrainTileKeyAt(0, lon, lat)
    // Beyond the file its heights are missing; to cut and pack, that is the same work.
    const keys = Array.from(
      { length: side * side },
      (_, index): TileKey => [
        0,
        corner.y - 3 + Math.floor(index / side),
        corner.x - 3 + (index % side),
      ],
    )
    const argumentsFor = ({ only, out }: { only: string; out: string }) =>
      ['--dem', dem, '--out', out, '--level', '0', '--only', only].concat('--progress-every', '8')

    const alone = performance.now()
    await Promise.all(
      groupTileKeys(keys, cutterCount).map(async (group, index) => {
        const files = { only: join(folder, `${index}.json`), out: join(folder, `${index}`) }
        await writeFile(files.only, JSON.stringify(group))
        await runProgram(python, ['-I', script, ...argumentsFor(files)])
      }),
    )
    const floor = report('cutting alone', alone)

    const storeFolder = join(folder, 'store')
    await mkdir(storeFolder)
    const delay = monitorEventLoopDelay({ resolution: 1 })
    delay.enable()
    const whole = performance.now()
    const tiles = await cutTiles({
      cutter: { python, script, environment: { TMPDIR: folder } },
      keys,
      argumentsFor,
      parallel: cutterCount,
      storeFolder,
      signal: new AbortController().signal,
      onProgress() {},
    })
    delay.disable()
    const time = report('cut, encoded and compressed', whole)
    const megabytes = tiles.reduce((sum, tile) => sum + tile.size, 0) / 1e6
    console.log(`${megabytes.toFixed(1)} MB to upload`)
    const [usual, worst] = [delay.percentile(99) / 1e6, delay.max / 1e6]
    console.log(
      `meanwhile the launcher answered within ${usual.toFixed(0)} ms, at worst ${worst.toFixed(0)} ms`,
    )
    return [
      {
        what: 'terrain tiles, against cutting alone',
        value: time / floor,
        aim: 3,
        unit: 'times the floor',
      },
      { what: 'launcher answers while it cuts tiles', value: usual, aim: 50, unit: 'ms' },
    ]
  } finally {
    await rm(folder, { recursive: true })
  }

  function report(what: string, start: number) {
    const ms = performance.now() - start
    const perSecond = ((side * side) / ms) * 1000
    console.log(`${what}: ${ms.toFixed(0)} ms, ${perSecond.toFixed(0)} tiles a second`)
    return ms
  }
}
