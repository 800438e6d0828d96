/**
 * Keeps a draft on this machine while the server may not have all of it. A page that is reloaded or killed
 * finds its edits again, and which requests it had sent. Each window has a record of its own, and takes over
 * those of closed windows.
 */
import type { SubmitElsewhere } from '../../../course/draft/merge/reconcile-reads'
import { withAnswerTimeout } from './answer-timeout'
import { type KeptDraft, readRecord, recordKeys, recordWriter } from './draft-records'
import { noteSubmit, readSubmits } from './noted-submits'
import { holdLock, type Turns, turnsOf } from './window-locks'

export type DraftJournal = {
  /** What this window has left behind comes first. */
  read(): Promise<KeptDraft[]>
  /** Null once the server has everything. The last write leaves nothing on the disk for further edits. */
  write(kept: KeptDraft | null, isLast: boolean): Promise<void>
  /** For this player's other windows, which have the same draft. Noted again, it takes the place of the first. */
  noteSubmit(submit: SubmitElsewhere): Promise<void>
  /** The latest, the oldest first. */
  submits(): Promise<SubmitElsewhere[]>
  /** The draft is left, and belongs to whoever opens it next. */
  close(): void
  /**
   * For talks with the server. It can't tell a first save from one that is to replace another window's,
   * and a submit takes away what was saved while it was prepared.
   */
  inTurn: Turns
}

const windowKey = 'teskgolf.draftWindow'
/** A page that is being replaced may still be ending. */
const reloadMs = 3_000
/** A disk that does not answer must not keep edits from the server. */
const patienceMs = 10_000

/** The same after a reload, and in a window that was made as a copy of this one. */
function thisWindow(): string {
  const known = sessionStorage.getItem(windowKey)
  if (known) return known
  const id = crypto.randomUUID()
  sessionStorage.setItem(windowKey, id)
  return id
}

export function draftJournalOf(userId: string, courseId: string): DraftJournal {
  if (typeof indexedDB === 'undefined' || !navigator.locks) return forgetfulJournal
  const course = `${userId} ${courseId.toLowerCase()} `
  const window = `${course}${thisWindow()}`
  const own = `${window} ${crypto.randomUUID()}`
  const writeOwn = recordWriter(own)
  const patiently = withPatience()
  /** By the record that each is for. */
  const locks = new Map<string, () => void>()
  /** Records that the draft was opened with, until it is written in their place. */
  let opened: string[] = []
  let isOpen = false

  async function lock(key: string): Promise<boolean> {
    if (locks.has(key)) return true
    const release = await holdLock(key, key.startsWith(window) ? reloadMs : 0)
    if (release && isOpen) locks.set(key, release)
    else release?.()
    return locks.has(key)
  }

  async function read() {
    isOpen = true
    await lock(own)
    const keys = await recordKeys(course)
    const isOthers = (key: string) => Number(!key.startsWith(window))
    const found = new Map<string, KeptDraft | null>()
    for (const key of keys.sort((a, b) => isOthers(a) - isOthers(b))) {
      if (await lock(key)) found.set(key, await readRecord(key))
    }
    return found
  }

  async function write(kept: KeptDraft | null, isLast: boolean) {
    isOpen = true
    await lock(own)
    await writeOwn(kept, isLast, opened)
    for (const key of opened) release(key)
    opened = []
  }

  function release(key: string) {
    locks.get(key)?.()
    locks.delete(key)
  }

  return {
    async read() {
      // Without what the disk has, the draft would open as if that had never been done.
      const found = await withAnswerTimeout(read())
      opened = [...found.keys()].filter(key => key !== own)
      return [...found.values()].filter(kept => kept !== null)
    },
    write: (kept, isLast) => patiently(() => write(kept, isLast)),
    noteSubmit: submit => patiently(() => noteSubmit(course, submit)),
    submits: () => patiently(() => readSubmits(course)),
    close() {
      isOpen = false
      for (const key of [...locks.keys()]) release(key)
    },
    inTurn: turnsOf(`${course}server`),
  }
}

/** After a silence, nothing more is asked until there was an answer. */
function withPatience() {
  let isSilent = false
  return <Answer>(work: () => Promise<Answer>) =>
    new Promise<Answer>((resolve, reject) => {
      const giveUp = () => {
        isSilent = true
        reject(new Error('the disk does not answer'))
      }
      if (isSilent) return giveUp()
      const timer = setTimeout(giveUp, patienceMs)
      work()
        .then(resolve, reject)
        .finally(() => {
          clearTimeout(timer)
          isSilent = false
        })
    })
}

/** For a browser that keeps nothing. */
export const forgetfulJournal: DraftJournal = {
  read: async () => [],
  write: async () => {},
  noteSubmit: async () => {},
  submits: async () => [],
  close() {},
  inTurn: work => work(),
}
