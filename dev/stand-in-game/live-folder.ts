import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { LiveFolder } from './game'

/** Where the launcher keeps the data of a game that it did not install. */
export function usualUserFolder(): string {
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    win32: process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'),
    darwin: join(homedir(), 'Library', 'Application Support', 'Epic'),
  }
  const folder = folders[process.platform] ?? join(homedir(), '.config', 'Epic')
  return join(folder, `TeskGolf-${process.env.AGENT_NAME ?? 'Local'}`)
}

/** Windows replaces no file while the launcher reads it. */
function replace(from: string, to: string, tries = 100) {
  try {
    renameSync(from, to)
  } catch (error) {
    if (tries === 0) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
    replace(from, to, tries - 1)
  }
}

export function openLiveFolder(saved: string, courseId: string): LiveFolder {
  const live = join(saved, 'CourseRuntime', 'Live')
  mkdirSync(live, { recursive: true })
  return {
    read(ending) {
      try {
        const path = join(live, courseId + ending)
        return { stampMs: Math.floor(statSync(path).mtimeMs), bytes: readFileSync(path) }
      } catch {
        return null
      }
    },
    write(ending, text) {
      const path = join(live, courseId + ending)
      writeFileSync(`${path}.game`, text)
      replace(`${path}.game`, path)
    },
  }
}
