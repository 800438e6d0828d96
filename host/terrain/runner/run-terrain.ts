/** Runs the program that makes rasters of heights, imagery and shading of a course. */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  TerrainEnvResult,
  TerrainJobPayload,
  TerrainProgress,
} from '../../../bridge/types/terrain'
import { isPlainObject } from '../../../course/catalogs/json-value'
import { errorMessage } from '../../error-message'
import type { ChildEnvironment } from '../environment/environment-layout'
import { removeTempDir } from '../temp-dirs'
import { runMarkedProgram, type TerrainRunnerMessage, textOr } from './marked-program'

/**
 * The script and the folders are required, while the last two settings each become an environment
 * variable only when they are non-empty. An empty string therefore counts like an absent one.
 */
export interface TerrainRunnerConfig {
  runnerScript: string
  /** The terrain child environment of the tools in use. */
  environment: ChildEnvironment
  /** Where the runner keeps what it has downloaded. */
  tileCacheDir: string
  wmsRoot?: string | undefined
  alignScript?: string | undefined
}

type ImageSet = { raw?: string; satellite?: { google?: string; bing?: string } }

/** Local paths or `s3://` addresses. */
export interface TerrainOutputFiles {
  inner?: ImageSet
  outer?: ImageSet
  hillshade?: string
}

/**
 * Built from the program's own result message. `minMax` and `outputCrs` are passed on unchecked as
 * `unknown`, so a caller has to test or cast them before use.
 */
export interface TerrainRunResult {
  outputDirectory: string
  outputFiles: TerrainOutputFiles
  minMax: unknown
  outputCrs: unknown
  warnings: string[]
  /** To be removed by whoever asked for the run. */
  tmpDir: string
  cachedTiles: string[]
  demFiles?: { inner?: string; outer?: string; unit?: string }
  datum?: Record<string, unknown>
}

export type ComputeProgress = Omit<TerrainProgress, 'phase'>

/**
 * A finished run leaves `tmpDir` in place because the output files may lie in it, whereas a failed
 * or cancelled one removes it here before the error reaches the caller.
 */
export async function runTerrainRunner(options: {
  payload: TerrainJobPayload
  config: TerrainRunnerConfig
  signal: AbortSignal
  onProgress: (progress: ComputeProgress) => void
  onWarning?: (text: string) => void
  repairTools?: (tool: string, report: (line: string) => void) => Promise<TerrainEnvResult>
  tmpPrefix?: string
}): Promise<TerrainRunResult> {
  const { payload, config, signal, onProgress, repairTools } = options
  // Checked before the folder is made, so a run cancelled this early leaves nothing behind.
  if (signal.aborted) throw new Error('cancelled')
  const tmpDir = await mkdtemp(join(config.environment.TMPDIR, options.tmpPrefix ?? 'qz-terrain-'))
  const out = join(tmpDir, 'out')
  // Stays empty if the program ends without a result message. The run then still returns `out` as
  // its directory, no files and empty lists.
  let result: TerrainRunnerMessage = {}
  // Does nothing until `onStart` hands over the running program's own `write`.
  let write: (text: string) => void = () => {}

  // Answers one request of the running program. The reply carries the request's `id`, by which the
  // program can tell which of its questions it belongs to.
  const repair = async (request: TerrainRunnerMessage) => {
    const tool = String(request.tool)
    // Step fields are left out unless they are strings, and no percentages are sent, so a repair
    // reports text without claiming progress.
    const report = (text: string) =>
      onProgress({
        ...(typeof request.stepId === 'string' && { stepId: request.stepId }),
        ...(typeof request.stepLabel === 'string' && { stepLabel: request.stepLabel }),
        stepDetail: `Repairing the terrain tools: ${text}`,
      })
    report(`${tool} is missing, downloading them again`)
    // A rejected repair turns into an answer with `ok: false`. Nobody awaits this function, so the
    // rejection would otherwise go unhandled and the program would get no reply.
    const { ok, error, condaBin } = await repairTools!(tool, report).catch(
      (failure): TerrainEnvResult => ({ ok: false, error: errorMessage(failure) }),
    )
    const answer = { type: 'repair-tools-result', id: request.id, ok, error, condaBin }
    // JSON escapes line breaks inside texts, so the newline at the end is the only one and marks
    // where the answer stops.
    write(`${JSON.stringify(answer)}\n`)
  }

  try {
    const payloadFile = join(tmpDir, 'payload.json')
    await writeFile(payloadFile, JSON.stringify(payload))
    await runMarkedProgram({
      name: 'terrain runner',
      script: config.runnerScript,
      args: ['--payload', payloadFile, '--out', out],
      marker: '__QZTERRAIN__',
      logPrefix: '[terrain]',
      environment: {
        ...config.environment,
        TERRAIN_TMP_ROOT: tmpDir,
        TERRAIN_TILE_CACHE_DIR: config.tileCacheDir,
        ...(config.wmsRoot && { TERRAIN_WMS_ROOT: config.wmsRoot }),
        ...(config.alignScript && { TERRAIN_ALIGN_SCRIPT: config.alignScript }),
        TG_TERRAIN_TOOL_REPAIR: repairTools ? '1' : undefined,
      },
      signal,
      onStart(program) {
        write = program.write
      },
      onMessage(message) {
        if (message.type === 'progress') onProgress(progressOf(message.progress))
        if (message.type === 'warning') options.onWarning?.(textOr(message.warning, ''))
        // A later result message replaces an earlier one.
        if (message.type === 'result') result = message
        // Not awaited, so further messages are handled while the tools download.
        if (message.type === 'repair-tools' && repairTools) void repair(message)
      },
    })
  } catch (error) {
    await removeTempDir(tmpDir)
    await removeUnfinishedDownloads(config.tileCacheDir)
    throw error
  }
  return {
    outputDirectory: textOr(result.outputDirectory, out),
    outputFiles: isPlainObject(result.outputFiles) ? result.outputFiles : {},
    minMax: result.minMax,
    outputCrs: result.outputCrs,
    warnings: texts(result.warnings),
    tmpDir,
    cachedTiles: texts(result.cachedTiles),
    ...(isPlainObject(result.demFiles) && { demFiles: result.demFiles }),
    ...(isPlainObject(result.datum) && { datum: result.datum }),
  }
}

/** A stopped runner can't tidy up, and surveys fill gigabytes. Only one runs at a time. */
async function removeUnfinishedDownloads(folder: string): Promise<void> {
  // A cache folder that doesn't exist yet counts as empty.
  const names = await readdir(folder).catch(() => [])
  const unfinished = names.filter(name => name.endsWith('.part'))
  // Failed removals are swallowed, so the caller sees the error that stopped the run and not one
  // from tidying up.
  await Promise.all(unfinished.map(name => rm(join(folder, name)).catch(() => {})))
}

/**
 * Turns `['a', 1]` into `['a']`, and anything but an array into an empty list.
 */
const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : []

/**
 * Shared with the scan. Percentages may come as text: `'40'` gives 40, while a missing or
 * unreadable one gives 0 instead of NaN.
 */
export function progressOf(progress: unknown) {
  const { id, label, stepPercent, percent, secondary } = isPlainObject(progress) ? progress : {}
  return {
    stepId: textOr(id, ''),
    stepLabel: textOr(label, ''),
    stepPercent: Number(stepPercent) || 0,
    overallPercent: Number(percent) || 0,
    ...(typeof secondary === 'string' && { stepDetail: secondary }),
  }
}
