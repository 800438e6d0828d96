/**
 * The one way to run a child program and wait for its end: no console window, both streams
 * by lines, and a stop that reaches everything the program has started.
 * (Programs that outlive the launcher are started by `startDetached`.)
 */
import { spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { endOrphans, endProcessTree } from './process-tree'

export interface ProgramOptions {
  /** Laid over the host's own environment. */
  environment?: Record<string, string | undefined>
  folder?: string
  /** Stops the program and all it has started; already aborted, nothing is started. */
  signal?: AbortSignal
  onLine?: (line: string) => void
  onErrorLine?: (line: string) => void
  /**
   * What it prints goes nowhere. For programs that may leave others behind: those would keep
   * the streams open, and the end would not be heard of.
   */
  silent?: boolean
  /** How many characters at the end of each stream the answer keeps; by default all. */
  keep?: number
  /** The program is stopped when a stream grows beyond so many bytes. */
  outputLimit?: number
  /** Called once it runs; `write` reaches its standard input, which then stays open. */
  onStart?: (program: { pid: number; write: (text: string) => void }) => void
}

export interface ProgramEnd {
  how: 'exited' | 'not started' | 'stopped' | 'wrote too much'
  /** Null unless the program ended by itself. */
  code: number | null
  /** What ended it from outside, such as SIGKILL. */
  endedBy: NodeJS.Signals | null
  output: string
  /** What it wrote on standard error, or why it could not be started. */
  errors: string
}

const neverRan = { code: null, endedBy: null, output: '' }

export function runProgram(
  program: string,
  args: readonly string[],
  options: ProgramOptions = {},
): Promise<ProgramEnd> {
  const {
    signal,
    keep = Number.POSITIVE_INFINITY,
    outputLimit = Number.POSITIVE_INFINITY,
  } = options
  return new Promise(resolve => {
    if (signal?.aborted) {
      resolve({ how: 'stopped', ...neverRan, errors: '' })
      return
    }
    // Its own process group, so that a stop finds what it has started.
    const leadsGroup =
      process.platform !== 'win32' && (signal !== undefined || outputLimit < Infinity)
    const child = spawn(program, args, {
      cwd: options.folder,
      env: { ...process.env, ...options.environment },
      stdio: options.silent ? 'ignore' : [options.onStart ? 'pipe' : 'ignore', 'pipe', 'pipe'],
      windowsHide: true,
      detached: leadsGroup,
    })
    let stoppedBy: 'stopped' | 'wrote too much' | undefined
    const stop = (reason: typeof stoppedBy) => {
      stoppedBy ??= reason
      if (hasExited()) leaveStreams()
      else endProcessTree(child)
    }
    const hasExited = () => child.exitCode !== null || child.signalCode !== null
    /** Something it has started may hold them open for ever. */
    const leaveStreams = () => {
      if (leadsGroup) endOrphans(child)
      stdout?.destroy()
      stderr?.destroy()
    }
    const abort = () => stop('stopped')
    signal?.addEventListener('abort', abort)

    const { stdout, stderr } = child
    const flooded = () => stop('wrote too much')
    const output = follow(stdout, { onLine: options.onLine, keep, outputLimit, flooded })
    const errors = follow(stderr, { onLine: options.onErrorLine, keep, outputLimit, flooded })

    // A program that has ended or closed its input is no reason to fail.
    child.stdin?.on('error', () => {})
    child.once('spawn', () =>
      options.onStart?.({
        pid: child.pid!,
        write: text => {
          if (child.stdin?.writable) child.stdin.write(text)
        },
      }),
    )
    child.once('error', error => {
      // Also told of a failed kill, after which the program still ends in its own way.
      if (child.pid !== undefined) return
      signal?.removeEventListener('abort', abort)
      resolve({ how: 'not started', ...neverRan, errors: error.message })
    })
    child.once('exit', (_code, endedBy) => {
      if (stoppedBy) leaveStreams()
      else if (endedBy && leadsGroup) endOrphans(child)
    })
    child.once('close', (code, endedBy) => {
      signal?.removeEventListener('abort', abort)
      resolve({
        how: stoppedBy ?? 'exited',
        code: stoppedBy ? null : code,
        endedBy,
        output: output(),
        errors: errors(),
      })
    })
  })
}

/** Reads a stream to its end; the answer gives what was kept of it. */
function follow(
  stream: Readable | null,
  options: {
    onLine: ((line: string) => void) | undefined
    keep: number
    outputLimit: number
    flooded: () => void
  },
): () => string {
  const { onLine, keep, outputLimit, flooded } = options
  let kept = ''
  let unfinished = ''
  let received = 0
  if (!stream) return () => ''
  stream.setEncoding('utf8').on('data', (text: string) => {
    received += Buffer.byteLength(text)
    if (received > outputLimit) flooded()
    kept += text
    // Cut rarely: each cut copies the text.
    if (kept.length > 2 * keep + 65_536) kept = lastOf(kept, keep)
    if (!onLine) return
    const lines = (unfinished + text).split('\n')
    unfinished = lines.pop()!
    for (const line of lines) onLine(line.endsWith('\r') ? line.slice(0, -1) : line)
  })
  stream.on('end', () => {
    if (unfinished !== '') onLine?.(unfinished)
  })
  return () => lastOf(kept, keep)
}

const lastOf = (text: string, count: number) =>
  text.length > count ? text.slice(text.length - count) : text
