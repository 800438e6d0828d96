/**
 * The terrain programs that ship with the launcher speak to it in lines of standard output:
 * a marker, then one message as JSON. Everything else they print goes to the log.
 */
import { basename } from 'node:path'
import { isPlainObject, parseJson } from '../../../course/catalogs/json-value'
import { exists } from '../../files/exists'
import { runProgram } from '../../processes/run-program'
import type { ChildEnvironment } from '../environment/environment-layout'

export type TerrainRunnerMessage = { type?: unknown; [field: string]: unknown }

/**
 * Two limits: a long-running program cannot fill the memory with its error lines, and the player
 * is told only the end of them. Of 50 lines, 11 to 50 are kept and 36 to 50 told.
 */
const keptErrorLines = 40
const toldErrorLines = 15

/** Fails with the program's own words, or with how it ended. */
export async function runMarkedProgram(options: {
  /** As the player reads it: "terrain runner". */
  name: string
  script: string
  args: string[]
  marker: string
  logPrefix: string
  environment: ChildEnvironment
  signal?: AbortSignal
  onStart?: (program: { pid: number; write: (text: string) => void }) => void
  onMessage: (message: TerrainRunnerMessage) => void
}): Promise<void> {
  const { name, script, marker, logPrefix, signal } = options
  let failure: string | undefined
  let hasResult = false
  const errorLines: string[] = []

  // Checked before anything is started, and again after the end.
  if (signal?.aborted) throw new Error('cancelled')
  if (!(await exists(script))) {
    throw new Error(`Failed to start ${name}: ${basename(script)} is missing from the launcher`)
  }
  const end = await runProgram(process.execPath, [script, ...options.args], {
    environment: options.environment,
    ...(signal && { signal }),
    keep: 0,
    ...(options.onStart && { onStart: options.onStart }),
    onLine(line) {
      // The marker may stand anywhere in the line. Whatever comes before it on that line is
      // dropped, not logged.
      const start = line.indexOf(marker)
      if (start < 0) {
        if (line.trim() !== '') console.log(`${logPrefix} ${line}`)
        return
      }
      const message = readMessage(line.slice(start + marker.length))
      // A marked line that holds no JSON object is skipped without a word, and does not end the
      // run.
      if (!message) return
      if (message.type === 'result') hasResult = true
      // Only noted here: the program runs on, a later error replaces this one, and the run fails
      // at its end even with code 0 and a result.
      if (message.type === 'error') failure = textOr(message.message, `${name} error`)
      options.onMessage(message)
    },
    onErrorLine(line) {
      if (line.trim() === '') return
      console.warn(`${logPrefix} ${line}`)
      errorLines.push(line)
      if (errorLines.length > keptErrorLines) errorLines.shift()
    },
  })

  // The order matters. A stopped program may also have told an error or ended oddly, and the
  // caller must still hear that it was cancelled.
  if (signal?.aborted) throw new Error('cancelled')
  if (end.how === 'not started') throw new Error(`Failed to start ${name}: ${end.errors}`)
  if (failure !== undefined) throw new Error(failure)
  // Ending well is not enough: code 0 without a result message is a failure too.
  if (end.code === 0 && hasResult) return
  // Without an exit code, endedBy is told in its place. 'terrain runner' with code 3 gives
  // 'Terrain runner exited with code 3'.
  const ended = `${name[0]!.toUpperCase()}${name.slice(1)} exited with code ${end.code ?? end.endedBy}`
  throw new Error(
    errorLines.length > 0
      ? `${ended}:\n${errorLines.slice(-toldErrorLines).join('\n')}`
      : `${ended} (no error output)`,
  )
}

function readMessage(json: string): TerrainRunnerMessage | undefined {
  const message = parseJson(json)
  return isPlainObject(message) ? message : undefined
}

/**
 * Empty text counts as missing, so an error with an empty message still gets words.
 */
export const textOr = (value: unknown, other: string) =>
  typeof value === 'string' && value !== '' ? value : other
