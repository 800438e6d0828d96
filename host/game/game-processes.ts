import type { ChildProcess } from 'node:child_process'

/** The game's way of saying that its exit is none: it goes on in another process. */
const goesOnElsewhere = 75

export interface GameProcessRecord {
  pid: number
  /** `code` is null when a signal ended the process. */
  exited?: { code: number | null; atMs: number }
}

export interface GameProcesses {
  /** Must be called before the process has had time to start or end. */
  watch(child: ChildProcess, courseId: string): void
  gameProcessFor(courseId: string): GameProcessRecord | null
}

/** The last game process that was started to edit each course. */
export function createGameProcesses(): GameProcesses {
  const records = new Map<string, GameProcessRecord>()
  return {
    watch(child, courseId) {
      const key = courseId.toLowerCase()
      child.once('spawn', () => {
        const record: GameProcessRecord = { pid: child.pid! }
        records.set(key, record)
        child.once('exit', code => {
          record.exited = { code, atMs: Date.now() }
          if (code === goesOnElsewhere && records.get(key) === record) records.delete(key)
        })
      })
    },
    gameProcessFor: courseId => records.get(String(courseId).toLowerCase()) ?? null,
  }
}
