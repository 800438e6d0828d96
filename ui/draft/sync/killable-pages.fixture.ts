/** The journal on the disk, for pages that end or are killed at any moment. */
import 'fake-indexeddb/auto'
import { AsyncLocalStorage } from 'node:async_hooks'
import { vi } from 'vitest'
import { type DraftJournal, draftJournalOf } from './draft-journal'

type Page = { isDead: boolean }
/** Whose code is running. */
const pages = new AsyncLocalStorage<Page>()

const begin = IDBDatabase.prototype.transaction
IDBDatabase.prototype.transaction = function (...given) {
  if (pages.getStore()!.isDead) throw new Error('the page has ended')
  return begin.apply(this, given)
}

/** By the lock's name; the first has it. */
const claims = new Map<string, { page: Page; start(): void }[]>()

function drop(name: string, claim: { page: Page; start(): void }) {
  const queue = claims.get(name)!
  const at = queue.indexOf(claim)
  if (at >= 0) queue.splice(at, 1)
  if (at === 0) queue[0]?.start()
}

const request = (name: string, options: LockOptions, use: (lock: object | null) => unknown) =>
  new Promise((resolve, reject) => {
    const page = pages.getStore()!
    if (page.isDead) return
    const queue = claims.get(name) ?? []
    claims.set(name, queue)
    if (options.ifAvailable && queue.length > 0) return resolve(use(null))
    const start = async () => {
      resolve(await use({}))
      drop(name, claim)
    }
    const claim = { page, start }
    options.signal?.addEventListener('abort', () => {
      if (queue[0] === claim) return
      drop(name, claim)
      reject(new Error('another page has it'))
    })
    if (queue.push(claim) === 1) void start()
  })

export function stubBrowser() {
  vi.stubGlobal('navigator', { locks: { request } })
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(ms => {
    const end = new AbortController()
    setTimeout(() => end.abort(), ms)
    return end.signal
  })
}

type KillableJournal = DraftJournal & { end(isKilled: boolean): void }

export function killableJournal(player: string, window: number): KillableJournal {
  const page: Page = { isDead: false }
  vi.stubGlobal('sessionStorage', { getItem: () => `window ${window}` })
  const journal = Object.entries(draftJournalOf(player, 'c1')).map(([name, work]) => [
    name,
    (...given: unknown[]) => pages.run(page, work as (...given: unknown[]) => unknown, ...given),
  ])
  function die() {
    page.isDead = true
    for (const [name, queue] of claims) {
      const own = queue.filter(claim => claim.page === page)
      for (const claim of own.reverse()) drop(name, claim)
    }
  }
  return {
    ...(Object.fromEntries(journal) as DraftJournal),
    end(isKilled) {
      if (isKilled) die()
      // What a page writes as it ends is written.
      else setTimeout(die)
    },
  }
}
