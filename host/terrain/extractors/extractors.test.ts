/*
 * Runs the extractors with a shell script in the place of Python, so each test decides what a
 * measurement prints, writes and how it exits. withScript lays out the script folders, a scratch
 * folder and a collector for progress. The scripts read their arguments by position, so a change
 * in the order of a command line breaks them. Looking into the scratch folder afterwards shows
 * whether the working folders were removed.
 */
import { chmod, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { ExtractProgress } from '../../../bridge/types/terrain'
import { createExtractors } from './extractors'

/** Extractors whose Python is a shell that runs the given script. */
async function withScript(script: string, { hasPython = true } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'extractors-'))
  const scratch = join(folder, 'scratch')
  // Kept apart from the scripts, so that anything left in it comes from an extractor run.
  await mkdir(scratch)
  onTestFinished(() => rm(folder, { recursive: true }))
  const python = join(folder, 'python')
  await writeFile(python, `#!/bin/sh\n${script}\n`)
  await chmod(python, 0o755)
  // Empty files are enough, as the shell never opens them. `water_edges.py` is left out on
  // purpose: a later test needs it to be absent.
  for (const [name, file] of [
    ['canopy', 'canopy_extract.py'],
    ['groundcover', 'groundcover_extract.py'],
    ['terrain-tiles', 'viewshed.py'],
  ] as const) {
    await mkdir(join(folder, name))
    await writeFile(join(folder, name, file), '')
  }
  const extractors = createExtractors({
    environment: {
      // The one method of the environment that the extractors call, hence the cast.
      findTools: async () => ({
        binFolder: folder,
        python: hasPython ? python : undefined,
        environment: { TMPDIR: scratch },
      }),
    } as never,
    scriptFolders: [folder],
  })
  const progress: ExtractProgress[] = []
  return {
    ...extractors,
    progress,
    send: (record: ExtractProgress) => progress.push(record),
    left: () => readdir(scratch),
  }
}

const course = { type: 'FeatureCollection', features: [] }
// The shell is a Unix one.
const here = test.skipIf(process.platform === 'win32')

here('the last line of JSON is the result, and progress is passed on', async () => {
  // `$1` is the script, `$3` the course file after `--course`, and `$5` the folder after `--out`.
  // Copying the one into the other gives the result file that is read back.
  const { runGroundCoverExtract, progress, send, left } = await withScript(`
    cp "$3" "$5/ground.geojson"
    echo '{"progress": 40, "message": "tiles"}' >&2
    echo '{"a":1}'; echo '{"a":2}'; echo done`)
  const result = await runGroundCoverExtract(course, send)
  // `done` doesn't begin with a brace and is passed over, so the second JSON line is taken.
  expect(result).toEqual({ stats: { a: 2 }, classesGeoJson: JSON.stringify(course) })
  expect(progress).toEqual([{ extractor: 'groundcover', percent: 40, message: 'tiles' }])
  expect(await left()).toEqual([])
})

here('a failure is told with the end of what the script said', async () => {
  // Prints `start` and a 7 padded with zeros to 400 digits, so 405 characters without a line end.
  const failing = await withScript(`
    echo '{"progress": 40, "message": "tiles"}' >&2
    printf 'start%0400d' 7 >&2; exit 2`)
  const error = await failing.runGroundCoverExtract(course, failing.send).catch(String)
  // The last 300 of the 405 characters remain: 299 zeros and the 7. The progress line isn't part
  // of it, because it was passed on instead.
  expect(error).toBe(`Error: the extractor exited with 2: ${'7'.padStart(300, '0')}`)
  // Ends with code 0 but prints no line of JSON, which is a failure as well.
  const silent = await withScript('echo nothing')
  await expect(silent.runGroundCoverExtract(course, silent.send)).rejects.toThrow(
    'the extractor printed no result',
  )
  await expect(silent.runWaterEdgesExtract(course, silent.send)).rejects.toThrow(
    'water_edges.py is missing from the app resources',
  )
  // The working folder of the failed run is gone too.
  expect(await silent.left()).toEqual([])
  const bare = await withScript('', { hasPython: false })
  await expect(bare.runGroundCoverExtract(course, bare.send)).rejects.toThrow(
    'The terrain environment is not provisioned — mapping the ground needs GDAL',
  )
})

here('tree crowns come back as they were written', async () => {
  const box = { minLon: -3.5, minLat: 56, maxLon: -3, maxLat: 57 }
  // `$2` to `$6` are the flag and the corners as west, south, east, north; `$8` is the output
  // folder. Another order makes the script exit with 1.
  const { runCrownExtract } = await withScript(`
    [ "$2 $3 $4 $5 $6" = "--bbox -3.5 56 -3 57" ] || exit 1
    printf crowns > "$8/crowns.bin"; echo '{"covered": true}'`)
  // The script printed no `readMs`, which is answered as 0.
  expect(await runCrownExtract(box)).toMatchObject({
    box,
    covered: true,
    readMs: 0,
    crownsBase64: Buffer.from('crowns').toString('base64'),
  })
})

here('a newer viewshed replaces the one that runs, and a cancel stops it', async () => {
  const area = '{"ring":[],"areaKm2":1,"maxM":2}'
  const view = `{"observers":1,"settings":{"radiusM":5},"detail":${area},"horizon":${area},"more":1}`
  // With `-I` in front, `$6` is the output file. A run with settings writes its view and ends; one
  // without reports progress and sleeps for a minute, so it can be stopped.
  const { runViewshed, cancelViewshed, progress, send } = await withScript(`
    case "$*" in *--radius-m*) echo '${view}' > "$6"; exit;; esac
    echo '{"progress": 1, "message": ""}' >&2; sleep 60`)
  expect(cancelViewshed()).toBe(false)
  await expect(runViewshed({ observers: [] }, send)).rejects.toThrow('no tee, green or fairway')

  // A progress record proves that the script is running, so the next step meets a live process and
  // not one still starting.
  const started = (count: number) => expect.poll(() => progress.length).toBe(count)
  const first = runViewshed({ observers: [1] }, send).catch(error => error.message)
  await started(1)
  const settings = { radiusM: 5, readableM: 4, objectM: 3, marginM: 2 }
  // Starting it stops the first. It gets distances, so the script ends by itself and sends no
  // progress.
  const second = await runViewshed({ observers: [1], settings }, send)
  expect(await first).toBe('stopped')
  expect(second).toMatchObject({ observers: 1, detail: { maxM: 2 } })
  // `more` was in the file but isn't a known field, and is dropped.
  expect(second).not.toHaveProperty('more')

  const third = runViewshed({ observers: [1] }, send).catch(error => error.message)
  // Two and not three records, as the second run sent none.
  await started(2)
  expect(cancelViewshed()).toBe(true)
  expect(await third).toBe('stopped')
})
