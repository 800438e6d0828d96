/*
 * Runs runTerrainRunner against small scripts that are written to a temporary folder and really
 * started as programs, so messages, exit codes, stopping and standard input are all tried for
 * real. Each test gets a fresh folder, which holds the script and, through TMPDIR, the folders
 * that the runs make for themselves. That is why listing it after a failed run shows whether
 * anything was left behind.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { runTerrainRunner } from './run-terrain'

let folder: string
/** The runs' own folders go there, to see what they leave. */
let environment: { TMPDIR: string }
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'runner-'))
  environment = { TMPDIR: folder }
  // The runs log the programs' other output, which would clutter that of the tests.
  for (const level of ['log', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  onTestFinished(async () => {
    vi.restoreAllMocks()
    await rm(folder, { recursive: true, force: true })
  })
})

type Options = Partial<Parameters<typeof runTerrainRunner>[0]>

/** Runs a program in place of the terrain runner; `say` prints a marked message. */
async function run(script: string, options: Options = {}) {
  const runnerScript = join(folder, 'runner.cjs')
  // The word before the marker checks that a message is found in the middle of a line, too.
  await writeFile(
    runnerScript,
    `const say = message => console.log('noise__QZTERRAIN__ ' + JSON.stringify(message))\n${script}`,
  )
  // The options come last, so a test can replace any default here, even the whole config.
  return runTerrainRunner({
    payload: {},
    config: { runnerScript, environment, tileCacheDir: join(folder, 'tiles') },
    signal: new AbortController().signal,
    onProgress() {},
    ...options,
  })
}

test('the last result counts, and what is no message is left out', async () => {
  const warnings: string[] = []
  const progress: object[] = []
  const result = await run(
    `say({ type: 'result', outputDirectory: 'first' })
     console.log('__QZTERRAIN__{broken')
     say({ type: 'warning', warning: 'thin data' })
     say({ type: 'progress', progress: { id: 'crs', label: 'L', stepPercent: 5, percent: 7 } })
     say({ type: 'result', cachedTiles: [1, 'a', 'b'], demFiles: 'none', datum: { name: 'x' } })`,
    { onWarning: text => warnings.push(text), onProgress: record => progress.push(record) },
  )
  expect(warnings).toEqual(['thin data'])
  expect(progress).toEqual([{ stepId: 'crs', stepLabel: 'L', stepPercent: 5, overallPercent: 7 }])
  // The number among the tiles is dropped. The warning was already handed to onWarning, and the
  // result's own list stays empty.
  expect(result).toMatchObject({ cachedTiles: ['a', 'b'], datum: { name: 'x' }, warnings: [] })
  // The second result names no folder, and 'first' is not carried over from the one before: the
  // default in the run's folder is used.
  expect(result.outputDirectory).toBe(join(result.tmpDir, 'out'))
  // A text where a list belongs is left out altogether.
  expect(result).not.toHaveProperty('demFiles')
})

test.each([
  [
    'its own words, even when it ends well',
    `say({ type: 'error', message: 'no data' })`,
    /^no data$/,
  ],
  ['an end without a result', '', /^Terrain runner exited with code 0 \(no error output\)$/],
  [
    'the last lines it wrote',
    `for (let i = 1; i <= 50; i++) console.error('line ' + i); process.exitCode = 3`,
    /^Terrain runner exited with code 3:\nline 36\n(line \d+\n){13}line 50$/,
  ],
])('a failed run tells %s, and leaves no folder', async (_what, script, message) => {
  await expect(run(script)).rejects.toThrow(message)
  // Only the script written by the test remains, so the run has removed its own folder.
  expect(await readdir(folder)).toEqual(['runner.cjs'])
})

test('a missing program is told plainly', async () => {
  // The script is still written as runner.cjs, but the config points to a name that does not
  // exist.
  const config = { runnerScript: join(folder, 'terrain-local'), environment, tileCacheDir: '' }
  await expect(run('', { config })).rejects.toThrow(
    'Failed to start terrain runner: terrain-local is missing from the launcher',
  )
})

test('cancelled before or while it runs, a run fails as cancelled', async () => {
  // If the program were started, it would end with code 0 and no result, and the message would be
  // another one.
  await expect(run('process.exit()', { signal: AbortSignal.abort() })).rejects.toThrow('cancelled')
  const stop = new AbortController()
  // The error is printed before the progress that triggers the stop, so it is known by then. The
  // interval keeps the program alive until it is stopped.
  const running = run(
    `say({ type: 'error', message: 'late' }); say({ type: 'progress' }); setInterval(() => {}, 1000)`,
    { signal: stop.signal, onProgress: () => stop.abort() },
  )
  // The anchors matter: the cancellation has to win over 'late', with nothing added to it.
  await expect(running).rejects.toThrow(/^cancelled$/)
  expect(await readdir(folder)).toEqual(['runner.cjs'])
})

test('a stopped run leaves no half of a download in the cache', async () => {
  const tiles = join(folder, 'tiles')
  await mkdir(tiles)
  // One finished file and one with the ending .part; only the latter may go.
  for (const name of ['survey.tif', 'large.laz.42.part']) await writeFile(join(tiles, name), '')
  const stop = new AbortController()
  const running = run(`say({ type: 'progress' }); setInterval(() => {}, 1000)`, {
    signal: stop.signal,
    // Stopping at the first message makes sure that the program is already running by then.
    onProgress: () => stop.abort(),
  })
  await expect(running).rejects.toThrow('cancelled')
  expect(await readdir(tiles)).toEqual(['survey.tif'])
})

test('a run asks for missing tools to be installed again, and hears how that went', async () => {
  const details: (string | undefined)[] = []
  // The program asks, waits for one line of answer on its standard input, and sends that answer
  // back inside its result so that the test can see it. It has to exit by itself, since listening
  // could keep it alive.
  const asking = `
    say({ type: 'repair-tools', id: 7, tool: 'pdal', stepId: 's' })
    process.stdin.once('data', answer => {
      say({ type: 'result', datum: { offered: process.env.TG_TERRAIN_TOOL_REPAIR, ...JSON.parse(answer) } })
      process.exit()
    })`
  const { datum } = await run(asking, {
    onProgress: ({ stepDetail }) => details.push(stepDetail),
    // Reports once and then fails, to show that a failed repair is answered to the program and
    // does not end the run.
    async repairTools(tool, report) {
      report('halfway')
      throw new Error(`no ${tool}`)
    },
  })
  // The id of the request comes back with the answer, and the thrown message becomes its error.
  // The variable tells the program that it may ask at all.
  expect(datum).toEqual({
    type: 'repair-tools-result',
    offered: '1',
    id: 7,
    ok: false,
    error: 'no pdal',
  })
  // The first line comes from the run itself before the repair starts; the second is the reported
  // text behind the same opening words.
  expect(details).toEqual([
    'Repairing the terrain tools: pdal is missing, downloading them again',
    'Repairing the terrain tools: halfway',
  ])
})
