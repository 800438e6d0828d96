/** Runs the Unreal editor without a window, for the project's Python scripts. */
import { mkdir, rm } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { errorMessage } from '../error-message'
import { exists } from '../files/exists'
import { runProgram } from '../processes/run-program'
import { editorExecutablePath } from './editor'
import { followLog, type ResultMarkers, readWholeLog, resultInLog } from './editor-log'
import { endOrphanedEditors, withEditorNoted } from './orphaned-editors'

/** An engine with the project it works on, and the log of its runs there. */
export interface EditorContext {
  engineRoot: string
  projectFile: string
  logPath: string
}

export interface HeadlessRun extends EditorContext {
  /** Where running editors are noted. */
  userDataFolder: string
  scriptPath: string
  scriptArguments: string
  markers: ResultMarkers
  /** Some jobs draw: they need a renderer, though nobody sees it. */
  renderOffscreen: boolean
  onLine?: ((line: string) => void) | undefined
  signal?: AbortSignal | undefined
}

export interface HeadlessResult {
  ok: boolean
  /** What the script's marker said, or why there is none. */
  payload: string
}

const withSlashes = (path: string) => path.replaceAll('\\', '/')

/** Never fails: every failure is a result. */
export async function runEditorPythonScript(run: HeadlessRun): Promise<HeadlessResult> {
  const { projectFile, logPath, scriptPath, signal } = run
  const failed = (payload: string) => ({ ok: false, payload })
  const executable = editorExecutablePath(run.engineRoot)
  if (!(await exists(scriptPath))) return failed(`python script not found: ${scriptPath}`)
  if (!(await exists(executable))) return failed(`UnrealEditor not at ${executable}`)
  if (!(await exists(projectFile))) return failed(`project not found: ${projectFile}`)
  try {
    await endOrphanedEditors(run.userDataFolder)
  } catch (error) {
    return failed(errorMessage(error))
  }
  try {
    await mkdir(dirname(logPath), { recursive: true })
    await rm(logPath, { force: true })
  } catch (error) {
    // The result of an earlier run in it would be taken for this one's.
    return failed(
      `the log of an earlier run can't be replaced; is another Unreal editor still at work? (${errorMessage(error)})`,
    )
  }

  const log = followLog(logPath, line => {
    echo(line)
    run.onLine?.(line)
  })
  const logOption = `-abslog=${withSlashes(logPath)}`
  const end = await withEditorNoted(run.userDataFolder, logOption, () =>
    runProgram(
      executable,
      [
        projectFile,
        `-ExecutePythonScript=${withSlashes(`${scriptPath} ${run.scriptArguments}`)}`,
        '-unattended',
        '-nosplash',
        '-nopause',
        logOption,
        ...(run.renderOffscreen ? ['-RenderOffScreen', '-AllowCommandletRendering'] : ['-nullrhi']),
        '-nosound',
      ],
      // Never stopped by itself, but a signal is what gives it a tree that can be ended.
      { silent: true, signal: signal ?? new AbortController().signal },
    ),
  )
  await log.end()
  if (end.how === 'not started') return failed(`editor spawn failed: ${end.errors}`)
  if (signal?.aborted) return failed('cancelled')

  const label = basename(projectFile)
  const reason = end.endedBy ? `signal ${end.endedBy}` : `exit code ${end.code}`
  const text = await readWholeLog(logPath).catch(() => undefined)
  const result = text === undefined ? undefined : resultInLog(text, run.markers)
  if (result?.ok) {
    console.log(`[ue5] ${label}: ok`)
    return result
  }
  const why =
    result?.payload ?? (text === undefined ? 'no log produced' : 'no result marker in editor log')
  console.error(`[ue5] ${label}: failed (${reason}): ${why.slice(0, 2000)}`)
  return result ?? failed(`${why} (${reason})`)
}

/** The host's log keeps what somebody who looks for a fault would want. */
function echo(line: string) {
  if (/: (Fatal|Error):/.test(line)) console.error(`[ue5] ${line}`)
  else if (/: Warning:/.test(line)) console.warn(`[ue5] ${line}`)
  else if (line.includes('LogPython:')) console.log(`[ue5] ${line}`)
}
