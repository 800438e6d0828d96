/** Tells when models arrive in the inbox, which are complete, and which could not be uploaded. */
import { type FSWatcher, rmSync, watch } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetInbox } from '../../bridge/types/assets'
import { errorMessage } from '../error-message'
import { privateFolderOptions } from '../files/private-folder'
import { assetInboxFolder, inboxPath, listInboxFolder, readInboxFile } from './asset-inbox-folder'

/** A file as it was at some time. A newer model often comes under the same name. */
interface FileState {
  bytes: number
  modifiedMs: number
}

const isSame = (a: FileState | undefined, b: FileState) =>
  a?.bytes === b.bytes && a.modifiedMs === b.modifiedMs

export interface WatcherOptions {
  folder?: string
  /** How long the folder must be quiet before a change is told. */
  debounceMs?: number
  /** How long a file must stay as it is to be complete. */
  stableMs?: number
  heartbeatMs?: number
  now?: () => number
}

export class AssetInboxWatcher {
  readonly folder: string
  readonly #debounceMs: number
  readonly #stableMs: number
  readonly #heartbeatMs: number
  readonly #now: () => number

  readonly #seen = new Map<string, FileState & { since: number }>()
  readonly #failures = new Map<string, { text: string; of: FileState | undefined }>()
  /** What was last read of each name: a failure is about that, not about what came since. */
  readonly #read = new Map<string, FileState>()
  /** Done with, but held by another program: not to be taken again. */
  readonly #undeletable = new Map<string, FileState>()

  #watch: FSWatcher | undefined
  #debounce: NodeJS.Timeout | undefined
  #recheck: NodeJS.Timeout | undefined
  #heartbeat: NodeJS.Timeout | undefined

  constructor(
    readonly onChange: () => void,
    options: WatcherOptions = {},
  ) {
    this.folder = options.folder ?? assetInboxFolder()
    this.#debounceMs = options.debounceMs ?? 300
    this.#stableMs = options.stableMs ?? 800
    this.#heartbeatMs = options.heartbeatMs ?? 30_000
    this.#now = options.now ?? Date.now
  }

  async start(): Promise<void> {
    await mkdir(this.folder, privateFolderOptions)
    this.#watch = watch(this.folder, { persistent: false }, () => this.changed())
    // Pages also look by themselves now and then.
    this.#watch.on('error', () => {})
    await this.touch()
    this.#heartbeat = setInterval(() => this.touch(), this.#heartbeatMs).unref()
    this.changed()
  }

  stop(): void {
    this.#watch?.close()
    for (const timer of [this.#debounce, this.#recheck, this.#heartbeat]) clearTimeout(timer)
    try {
      rmSync(this.#heartbeatPath(), { force: true })
    } catch {
      // Its time tells that nobody watches any more.
    }
  }

  #heartbeatPath = () => join(this.folder, '.launcher-watching')

  async touch(): Promise<void> {
    await writeFile(this.#heartbeatPath(), String(this.#now())).catch(() => {})
  }

  changed(): void {
    clearTimeout(this.#debounce)
    this.#debounce = setTimeout(this.onChange, this.#debounceMs).unref()
  }

  async list(): Promise<AssetInbox> {
    const found = await listInboxFolder(this.folder)
    const now = this.#now()
    const names = new Set(found.map(({ name }) => name))
    for (const known of [this.#seen, this.#failures, this.#read, this.#undeletable]) {
      for (const name of known.keys()) if (!names.has(name)) known.delete(name)
    }
    const items = []
    for (const item of found) {
      const { name, bytes, modifiedMs } = item
      if (isSame(this.#undeletable.get(name), item)) {
        await rm(join(this.folder, name), { force: true }).then(
          () => this.#undeletable.delete(name),
          () => {},
        )
        continue
      }
      let seen = this.#seen.get(name)
      if (!seen || !isSame(seen, item)) {
        seen = { bytes, modifiedMs, since: now }
        this.#seen.set(name, seen)
      }
      const failure = this.#failures.get(name)
      const isAboutThis = failure && (!failure.of || isSame(failure.of, item))
      if (!isAboutThis) this.#failures.delete(name)
      items.push({
        ...item,
        ready: now - seen.since >= this.#stableMs,
        failure: isAboutThis ? failure.text : null,
      })
    }
    if (items.some(item => !item.ready)) {
      this.#recheck ??= setTimeout(() => {
        this.#recheck = undefined
        this.onChange()
      }, this.#stableMs).unref()
    }
    return { folder: this.folder, items }
  }

  async read(name: unknown): Promise<Uint8Array> {
    const { size, mtimeMs } = await stat(inboxPath(this.folder, name))
    this.#read.set(String(name), { bytes: size, modifiedMs: mtimeMs })
    return readInboxFile(this.folder, name)
  }

  markFailed(name: string, text: string): void {
    this.#failures.set(name, { text, of: this.#read.get(name) ?? this.#seen.get(name) })
    this.onChange()
  }

  retry(name: string): void {
    this.#failures.delete(name)
    this.onChange()
  }

  async remove(name: unknown): Promise<void> {
    const path = inboxPath(this.folder, name)
    const fileName = String(name)
    try {
      await rm(path, { force: true })
    } catch (error) {
      const { size, mtimeMs } = await stat(path)
      this.#undeletable.set(fileName, { bytes: size, modifiedMs: mtimeMs })
      console.warn(`[asset-inbox] ${fileName} can't be deleted yet: ${errorMessage(error)}`)
    }
    this.#failures.delete(fileName)
    this.#seen.delete(fileName)
    this.onChange()
  }
}
