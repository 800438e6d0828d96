import { existsSync, lstatSync } from 'node:fs'
import { join } from 'node:path'
import { type SyncProgressFile, writeSyncProgressFile } from './install-folder'

/** The contents that unfinished runs may have put at an unsettled path. */
export const hashesIn = (unsettled = '') => unsettled.split(' ').filter(Boolean)

/** A folder gives way to a file only when nothing of the player's is in it. */
const holdsFile = (path: string) => existsSync(path) && !lstatSync(path).isDirectory()

/**
 * What an unfinished run has done to the install folder, kept on disk so that the next run, for
 * this version or another, knows which files it can trust.
 */
export class PlacedRecord {
  /** The hash of every file in place for this version, by path. */
  readonly placed: Map<string, string>
  readonly unsettled: Map<string, string>
  #saving: Promise<void> = Promise.resolve()
  #waiting: Promise<void> | undefined

  constructor(
    private installDir: string,
    private version: string,
    placed: Map<string, string>,
    unsettled: Map<string, string>,
  ) {
    this.placed = placed
    this.unsettled = unsettled
  }

  /**
   * Notes on disk what is about to change. If the run dies before its next save and the feed then
   * goes back to the installed version, these files are looked at instead of believed.
   */
  async announce(changes: Iterable<[path: string, sha256: string]>) {
    for (const [path, sha256] of changes) {
      // What stood there before may be the player's: only added files are ever taken back.
      const added = this.unsettled.get(path)
      const isAdded = added || !holdsFile(join(this.installDir, path))
      // Until this run replaces it, the disk holds what an earlier one has added.
      this.unsettled.set(path, isAdded ? [...new Set([...hashesIn(added), sha256])].join(' ') : '')
      this.placed.delete(path)
    }
    await this.save()
  }

  /** Notes stale files that are about to be deleted. */
  async announceRemoval(paths: Iterable<string>) {
    for (const path of paths) {
      this.unsettled.set(path, this.unsettled.get(path) ?? '')
      this.placed.delete(path)
    }
    await this.save()
  }

  add(path: string, sha256: string) {
    this.placed.set(path, sha256)
    if (this.unsettled.get(path)) this.unsettled.delete(path)
  }

  /** Saves run one after another, and one that still waits serves every caller. */
  save(): Promise<void> {
    this.#waiting ??= this.#saving
      .catch(() => {})
      .then(() => {
        this.#waiting = undefined
        this.#saving = writeSyncProgressFile(this.installDir, this.#content())
        return this.#saving
      })
    return this.#waiting
  }

  #content(): SyncProgressFile {
    const record = { version: this.version, placed: Object.fromEntries(this.placed) }
    return this.unsettled.size > 0
      ? { ...record, unsettled: Object.fromEntries(this.unsettled) }
      : record
  }
}
