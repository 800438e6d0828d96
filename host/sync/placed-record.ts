import { join } from 'node:path'
import { holdsFile } from './holds-file'
import { type SyncProgressFile, writeSyncProgressFile } from './install-folder'

/**
 * What an unfinished run has done to the install folder, kept on disk so that the next run, for
 * this version or another, knows which files it can trust. No path is both added and changed.
 */
export class PlacedRecord {
  /** The hash of every file in place for this version. */
  readonly placed = new Map<string, string>()
  /**
   * Files put where none stood, with the hashes of all that unfinished runs have put there or were
   * about to. Only such files are ever taken back.
   */
  readonly added = new Map<string, Set<string>>()
  /** Paths where something stood, the player's own perhaps, before a run changed or deleted it. */
  readonly changed = new Set<string>()
  /** An earlier run has left the folder unfinished already. */
  readonly carriesOn: boolean
  #saving: Promise<void> = Promise.resolve()
  #waiting: Promise<void> | undefined

  /** Carries on from the record of an earlier run, whose files may not be those of this version. */
  constructor(
    private installDir: string,
    private version: string,
    earlier: SyncProgressFile | null,
    isWanted: (path: string, sha256: string) => boolean,
  ) {
    this.carriesOn = earlier !== null
    for (const path of earlier?.changed ?? []) this.changed.add(path)
    for (const [path, hashes] of Object.entries(earlier?.added ?? {})) {
      this.added.set(path, new Set(hashes))
    }
    for (const [path, sha256] of Object.entries(earlier?.placed ?? {})) {
      this.placed.set(path, sha256)
      if (!isWanted(path, sha256)) this.distrust(path)
    }
  }

  /**
   * Notes on disk what is about to change. If the run dies before its next save and the feed then
   * goes back to the installed version, these files are looked at instead of believed.
   */
  async announce(changes: Iterable<[path: string, sha256: string]>) {
    for (const [path, sha256] of changes) {
      this.placed.delete(path)
      // Until this run replaces it, the disk holds what an earlier one has added.
      if (this.added.has(path) || !holdsFile(join(this.installDir, path))) {
        this.#noteAdded(path, sha256)
      } else {
        this.changed.add(path)
      }
    }
    await this.save()
  }

  /** Notes stale files that are about to be deleted. */
  async announceRemoval(paths: Iterable<string>) {
    for (const path of paths) {
      this.placed.delete(path)
      if (!this.added.has(path)) this.changed.add(path)
    }
    await this.save()
  }

  add(path: string, sha256: string) {
    this.placed.set(path, sha256)
    this.added.delete(path)
  }

  /** The file is not, or no longer, what this version needs. */
  distrust(path: string) {
    const sha256 = this.placed.get(path)
    this.placed.delete(path)
    if (sha256 !== undefined && !this.changed.has(path)) this.#noteAdded(path, sha256)
  }

  /** The path holds again what the installed manifest says, or nothing of ours. */
  forget(path: string) {
    this.added.delete(path)
    this.changed.delete(path)
  }

  #noteAdded(path: string, sha256: string) {
    this.changed.delete(path)
    this.added.set(path, (this.added.get(path) ?? new Set()).add(sha256))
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
    const { version, placed, added, changed } = this
    return {
      version,
      placed: Object.fromEntries(placed),
      ...(added.size > 0 && {
        added: Object.fromEntries(Array.from(added, ([path, hashes]) => [path, [...hashes]])),
      }),
      ...(changed.size > 0 && { changed: [...changed] }),
    }
  }
}
