import { readFile, stat } from 'node:fs/promises'
import type { GameEditSession } from '../../bridge/types/game'
import type { GameProcessRecord } from './game-processes'
import { liveFilePath } from './live-files'
import type { GameSavedDir } from './saved-folder'

/** The game rewrites its session file all the time; an old one is left from an earlier run. */
const sessionLifetimeMs = 15_000

/** What the game last said of a course, and whether the process that said it still runs. */
export async function readGameEditSession(
  saved: GameSavedDir,
  courseId: string,
  process: GameProcessRecord | null,
): Promise<GameEditSession> {
  const session = await readGameSession(saved, courseId)
  const exited = process?.exited
  if (exited && (session?.writtenAtMs ?? 0) <= exited.atMs) {
    return { state: null, process: { running: false, exitCode: exited.code } }
  }
  return {
    ...(session ?? { state: null }),
    ...(process && !exited && { process: { running: true } }),
  }
}

async function readGameSession(
  saved: GameSavedDir,
  courseId: string,
): Promise<GameEditSession | null> {
  const path = liveFilePath(saved, courseId, 'session')
  if (!path) return null
  try {
    const { mtimeMs } = await stat(path)
    // A clock that was set back leaves old files in the future.
    if (Math.abs(Date.now() - mtimeMs) > sessionLifetimeMs) return null
    return { ...parseSession(await readFile(path, 'utf8')), writtenAtMs: mtimeMs }
  } catch {
    return null
  }
}

function parseSession(text: string): GameEditSession {
  const [state, second = '', phase] = text.split(/\r?\n/).map(line => line.trim())
  if (state === 'ready') return { state }
  if (state === 'failed') return { state, ...(second && { reason: second }) }
  return {
    state: 'loading',
    ...(/^\d{1,3}$/.test(second) && { percent: Math.min(100, Number(second)) }),
    ...(phase && { phase }),
  }
}
