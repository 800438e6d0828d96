/**
 * Measurements of a course's surroundings, each made by a Python script in a folder of its
 * own: tree crowns, ground cover, the water's edges, and what is seen from the course.
 */
import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { GeoBox } from '../../../bridge/types/map-data'
import type {
  CrownExtractResult,
  ExtractProgress,
  GroundCoverResult,
  ViewshedRequest,
  ViewshedResult,
  WaterEdgesResult,
} from '../../../bridge/types/terrain'
import { isPlainObject } from '../../../course/catalogs/json-value'
import { exists } from '../../files/exists'
import { type ProgramEnd, runProgram } from '../../processes/run-program'
import type { TerrainEnvironment } from '../environment/terrain-environment'
import { removeTempDir } from '../temp-dirs'

/**
 * Where each script lies, how its working folder is named, and the words for it in the error about
 * a missing environment. Ground cover and water edges share a script folder, so it can't be
 * derived from the key.
 */
const extractors = {
  canopy: {
    script: 'canopy_extract.py',
    scriptFolder: 'canopy',
    folderPrefix: 'canopy-',
    task: 'canopy extraction',
  },
  groundcover: {
    script: 'groundcover_extract.py',
    scriptFolder: 'groundcover',
    folderPrefix: 'groundcover-',
    task: 'mapping the ground',
  },
  wateredges: {
    script: 'water_edges.py',
    scriptFolder: 'groundcover',
    folderPrefix: 'wateredges-',
    task: "reading the water's edges",
  },
  viewshed: {
    script: 'viewshed.py',
    scriptFolder: 'terrain-tiles',
    folderPrefix: 'viewshed-',
    task: 'measuring what is seen from the course',
  },
} as const

type ExtractorName = keyof typeof extractors

/**
 * Allows 16 MiB of printed output for tree crowns; beyond it the run ends as `wrote too much`.
 */
const canopyOutputLimit = 16 * 1024 * 1024

/**
 * Each measurement finds the tools, runs its script in a temporary folder and reads the results
 * before that folder is removed. Just the viewshed keeps state between calls, so the others may
 * run side by side.
 */
export function createExtractors({
  environment,
  scriptFolders,
}: {
  environment: TerrainEnvironment
  /** Where the folders with the scripts are looked for, in this order. */
  scriptFolders: string[]
}) {
  // Belongs to the newest viewshed that runs, and is undefined when none does.
  let viewshed: AbortController | undefined

  // Gives `work` a temporary folder and a `start` that runs the named script with the tools'
  // Python. Everything needed has to be read before `work` settles, since the folder is removed
  // right after.
  async function inFolder<T>(
    name: ExtractorName,
    work: (
      folder: string,
      start: (
        args: (script: string) => string[],
        options?: Parameters<typeof runProgram>[2],
      ) => Promise<ProgramEnd>,
    ) => Promise<T>,
  ): Promise<T> {
    const { script, scriptFolder, folderPrefix, task } = extractors[name]
    // Asked for on every run, so an environment installed in the meantime is used.
    const { python, environment: childEnvironment } = await environment.findTools()
    if (!python) {
      throw new Error(`The terrain environment is not provisioned — ${task} needs GDAL`)
    }
    const places = scriptFolders.map(each => join(each, scriptFolder))
    let path: string | undefined
    // The first folder that has the script wins; once a path is found, the later places aren't
    // looked at.
    for (const place of places)
      if (!path && (await exists(join(place, script)))) path = join(place, script)
    if (!path) throw new Error(`${script} is missing from the app resources`)

    // Made after all the checks, so a missing Python or script leaves no folder behind.
    const folder = await mkdtemp(join(childEnvironment.TMPDIR, folderPrefix))
    try {
      // The `await` matters: without it the folder would be removed while the script is still
      // running. The child environment is spread last, so the options can't replace it.
      return await work(folder, (args, options) =>
        runProgram(python, args(path), { ...options, environment: childEnvironment }),
      )
    } finally {
      await removeTempDir(folder)
    }
  }

  /** Runs a script that tells its progress on standard error; answers its standard output. */
  async function runWithProgress(
    extractor: ExtractProgress['extractor'],
    start: (options: Parameters<typeof runProgram>[2]) => Promise<ProgramEnd>,
    send: (progress: ExtractProgress) => void,
    signal?: AbortSignal,
  ): Promise<string> {
    let errors = ''
    const end = await start({
      ...(signal && { signal }),
      // Lines of progress are passed on. The others are gathered for an error message, cut to the
      // last 4000 characters so that a talkative script can't fill the memory.
      onErrorLine(line) {
        const progress = readProgress(line)
        if (progress) send({ extractor, ...progress })
        else errors = `${errors}${line}\n`.slice(-4000)
      },
    })
    // The order counts: a program that never started or was stopped has no exit code to report, so
    // both are settled before the code is looked at.
    if (end.how === 'not started') throw new Error(end.errors)
    // An end by a signal from the system is told the same way as an abort.
    if (end.how === 'stopped' || end.endedBy) throw new Error('stopped')
    if (end.code === 0) return end.output
    // Scripts usually print the cause of a failure last, so the end is kept: of 405 characters,
    // the last 300.
    const printed = errors.trim().slice(-300)
    throw new Error(`the extractor exited with ${end.code}${printed && `: ${printed}`}`)
  }

  // Ground cover and water edges differ just in the script and the name of the file it leaves. The
  // course goes in as a file, the figures come from standard output, and the shapes from
  // `resultFile`.
  async function measureCourse(
    name: 'groundcover' | 'wateredges',
    course: unknown,
    resultFile: string,
    send: (progress: ExtractProgress) => void,
  ) {
    if (!isPlainObject(course)) throw new Error('The course is passed as a GeoJSON object')
    return inFolder(name, async (folder, start) => {
      const input = join(folder, 'course.geojson')
      await writeFile(input, JSON.stringify(course))
      const output = await runWithProgress(
        name,
        options => start(script => [script, '--course', input, '--out', folder], options),
        send,
      )
      const stats = JSON.parse(resultLine(output)) as Record<string, unknown>
      // Read here, while the folder still exists, and handed on as text without being parsed.
      return { stats, geoJson: await readFile(join(folder, resultFile), 'utf8') }
    })
  }

  return {
    async runCrownExtract(box: GeoBox): Promise<CrownExtractResult> {
      const startedAt = performance.now()
      // The box may come from outside the type checks. Anything but an object becomes an empty
      // one, so the corners are undefined and the check below refuses them.
      const { minLon, minLat, maxLon, maxLat } = isPlainObject(box) ? box : ({} as GeoBox)
      const corners = [minLon, minLat, maxLon, maxLat]
      // `Number.isFinite` converts nothing: a text like "56" is refused along with NaN and
      // undefined.
      if (!corners.every(Number.isFinite)) throw new Error('The box to read trees in is needed')
      return inFolder('canopy', async (folder, start) => {
        // Started directly and not through runWithProgress: this script gets its own output limit,
        // and its standard error is used just for messages.
        const end = await start(
          script => [script, '--bbox', ...corners.map(String), '--out', folder, '--all-crowns'],
          { outputLimit: canopyOutputLimit },
        )
        // Told before the code is checked, so that the caller learns the real reason and not just
        // an odd exit.
        if (end.how === 'wrote too much') throw new Error('the extractor wrote too much')
        if (end.code !== 0) {
          throw new Error(`the extractor exited with ${end.code ?? end.endedBy}: ${end.errors}`)
        }
        // The printed line holds the figures; the crowns themselves are in a file, as they are
        // binary.
        const { covered, readMs } = JSON.parse(resultLine(end.output, end.errors))
        const crowns = await readFile(join(folder, 'crowns.bin'))
        return {
          box,
          covered: covered === true,
          readMs: Number(readMs) || 0,
          ms: Math.round(performance.now() - startedAt),
          crownsBase64: crowns.toString('base64'),
        }
      })
    },

    async runGroundCoverExtract(
      course: unknown,
      send: (progress: ExtractProgress) => void,
    ): Promise<GroundCoverResult> {
      const measured = await measureCourse('groundcover', course, 'ground.geojson', send)
      return { stats: measured.stats, classesGeoJson: measured.geoJson }
    },

    async runWaterEdgesExtract(
      course: unknown,
      send: (progress: ExtractProgress) => void,
    ): Promise<WaterEdgesResult> {
      const measured = await measureCourse('wateredges', course, 'edges.geojson', send)
      return { stats: measured.stats, edgesGeoJson: measured.geoJson }
    },

    /** The newest request counts: it stops the one that runs. */
    async runViewshed(
      request: ViewshedRequest,
      send: (progress: ExtractProgress) => void,
    ): Promise<ViewshedResult> {
      // A request that isn't an object is treated as one without observers, and gets the same
      // message below.
      const { observers, settings } = isPlainObject(request)
        ? request
        : ({} as Partial<ViewshedRequest>)
      if (!Array.isArray(observers) || observers.length === 0) {
        throw new Error('There is no tee, green or fairway to measure the view from')
      }
      // Comes after the check of the observers, so an unusable request doesn't stop the run in
      // progress.
      viewshed?.abort()
      // Each run keeps its own controller, so a later abort reaches the newest run and not one
      // that was already replaced.
      const own = new AbortController()
      viewshed = own
      try {
        return await inFolder('viewshed', async (folder, start) => {
          const input = join(folder, 'observers.json')
          const output = join(folder, 'view.json')
          await writeFile(input, JSON.stringify(observers))
          // Distances that weren't given are left out, so the script's own values apply.
          const args = ['--observers', input, '--out', output, ...viewshedDistances(settings)]
          // `-I` is Python's isolated mode: it ignores the `PYTHON…` variables and the user's
          // packages, and keeps the script's folder out of the import path. The script therefore
          // can't import a module that lies beside it.
          await runWithProgress(
            'viewshed',
            options => start(script => ['-I', script, ...args], options),
            send,
            own.signal,
          )
          return readView(JSON.parse(await readFile(output, 'utf8')))
        })
      } finally {
        // A replaced run settles after the newer one has taken the variable. Without this check it
        // would clear the newer controller, and that run could no longer be cancelled.
        if (viewshed === own) viewshed = undefined
      }
    },

    cancelViewshed(): boolean {
      // Aborting doesn't clear the variable; the run does that when it settles. So the answer is
      // true whenever there was a run to stop.
      viewshed?.abort()
      return viewshed !== undefined
    },
  }
}

/**
 * Turns the given distances into flags: a `radiusM` of 5 and nothing else becomes `--radius-m 5`.
 * A 0 is passed on, as just undefined is left out.
 */
function viewshedDistances(settings: ViewshedRequest['settings']): string[] {
  if (!isPlainObject(settings)) return []
  const { radiusM, readableM, objectM, marginM } = settings
  return Object.entries({
    '--radius-m': radiusM,
    '--readable-m': readableM,
    '--object-height-m': objectM,
    '--margin-m': marginM,
  }).flatMap(([flag, value]) => (value === undefined ? [] : [flag, String(value)]))
}

/**
 * Copies the known fields one by one, so anything else the script writes stays out of the answer.
 * A file without `settings`, `detail` or `horizon` makes it throw, and the request fails.
 */
function readView({ observers, settings, detail, horizon }: ViewshedResult): ViewshedResult {
  const area = ({ ring, areaKm2, maxM }: ViewshedResult['detail']) => ({ ring, areaKm2, maxM })
  const { radiusM, readableM, objectM, marginM } = settings
  return {
    observers,
    settings: { radiusM, readableM, objectM, marginM },
    detail: area(detail),
    horizon: area(horizon),
  }
}

/**
 * Takes just lines that begin exactly with `{"progress"`, so the script has to print that key
 * first and without a space. Anything else, broken JSON included, gives undefined and counts as
 * error text.
 */
function readProgress(line: string): { percent: number; message: string } | undefined {
  if (!line.startsWith('{"progress"')) return undefined
  try {
    const { progress, message } = JSON.parse(line)
    return { percent: progress, message }
  } catch {
    return undefined
  }
}

/**
 * Libraries may print lines of their own around the result, so the last line that begins with a
 * brace is taken: of `{"a":1}`, `{"a":2}` and `done`, the second. That the line is valid JSON is
 * left to the caller's parse.
 */
function resultLine(output: string, errors = ''): string {
  const line = output
    .trim()
    .split(/\r?\n/)
    .findLast(each => each.startsWith('{'))
  if (line) return line
  const printed = errors.slice(0, 300)
  throw new Error(`the extractor printed no result${printed && `: ${printed}`}`)
}
