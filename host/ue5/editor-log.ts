/**
 * The editor's log is all that a run without a window says. Its scripts write marker lines
 * there, and those decide how a run ended: the exit code means nothing.
 */
import { open, readFile } from 'node:fs/promises'

const pauseMs = 400
const pieceSize = 1024 * 1024

/** Gives every line of a growing log that is not blank; `end` waits for the last of them. */
export function followLog(path: string, onLine: (line: string) => void) {
  const decoder = new TextDecoder()
  let offset = 0
  let unfinished = ''
  let ended = false

  const addText = (text: string) => {
    const lines = (unfinished + text.replaceAll('\0', '')).split(/\r?\n/)
    unfinished = lines.pop()!
    for (const line of lines) if (line.trim()) onLine(line)
  }
  const readOn = async () => {
    const file = await open(path).catch(() => undefined)
    if (!file) return
    try {
      const bytes = Buffer.alloc(pieceSize)
      while (true) {
        const { bytesRead } = await file.read(bytes, 0, pieceSize, offset)
        if (bytesRead === 0) return
        offset += bytesRead
        addText(decoder.decode(bytes.subarray(0, bytesRead), { stream: true }))
      }
    } catch {
      // The next look may do better, and the end reads the whole log anyway.
    } finally {
      await file.close()
    }
  }

  let wake = () => {}
  const following = (async () => {
    while (!ended) {
      await readOn()
      if (ended) break
      await new Promise<void>(resolve => {
        const timer = setTimeout(resolve, pauseMs)
        wake = () => {
          clearTimeout(timer)
          resolve()
        }
      })
    }
    await readOn()
    addText('\n')
  })()
  return {
    end() {
      ended = true
      wake()
      return following
    },
  }
}

export const readWholeLog = async (path: string) =>
  (await readFile(path, 'utf8')).replaceAll('\0', '')

export interface ResultMarkers {
  /** Both with the flag g; what follows the marker is the first group. */
  ok: RegExp
  fail: RegExp
}

/** The last marker counts: scripts may try again after a failure. */
export function resultInLog(
  log: string,
  { ok, fail }: ResultMarkers,
): { ok: boolean; payload: string } | undefined {
  const success = [...log.matchAll(ok)].at(-1)
  const failure = [...log.matchAll(fail)].at(-1)
  if (success && (!failure || success.index > failure.index)) {
    return { ok: true, payload: success[1] ?? '' }
  }
  return failure && { ok: false, payload: failure[1]?.trim() || 'fail' }
}
