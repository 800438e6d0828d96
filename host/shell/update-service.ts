/**
 * Replaces a packaged launcher by a newer one, which is unpacked beside the running one. Quitting names
 * it as the next version, and the next start tries it.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { HostBuildConfig } from '../../bridge/build-config'
import { errorCode } from '../files/error-code'
import { exists } from '../files/exists'
import { movePatiently } from '../files/move-patiently'
import { sweepUnfinishedWrites } from '../files/sweep-unfinished-writes'
import { runProgram } from '../processes/run-program'
import { windowsProgram } from '../processes/windows-program'
import type { UpdateEvents, UpdateService } from './desktop-shell'
import { Emitter } from './emitter'
import {
  canStart,
  failureMark,
  holdsProgram,
  programIn,
  readName,
  startVersion,
  versionFolder,
  writeName,
} from './installed-versions'
import {
  isNewerVersion,
  type Release,
  readReleaseRecord,
  releaseRecordName,
  versionForm,
} from './release-record'
import { alreadyOpen, tryUpdate } from './try-update'

export interface UpdateSetup {
  /** The folder of the start script. */
  installFolder: string
  version: string
  buildConfig: Pick<HostBuildConfig, 'updateFeedUrl' | 'updatePublicKey' | 'releaseChannel'>
  /** Ends this program; resolves when another one may start. */
  quit(): Promise<void>
}

export class FeedUpdateService extends Emitter<UpdateEvents> implements UpdateService {
  autoDownload = false
  installOnQuit = false
  #ready: string | undefined
  /** The update that this start has tried in vain. */
  #failed: string | undefined
  #download: Promise<void> | undefined
  #quitting = new AbortController()
  #installed: Promise<void> | undefined

  constructor(private readonly setup: UpdateSetup) {
    super()
  }

  async checkForUpdates(): Promise<void> {
    const { updateFeedUrl, updatePublicKey, releaseChannel } = this.setup.buildConfig
    this.emit('checking')
    if (!updateFeedUrl || !updatePublicKey) {
      throw new Error('This launcher was built without an update feed.')
    }
    const address = `${updateFeedUrl}/${releaseRecordName(releaseChannel)}`
    const answer = await fetch(address, {
      cache: 'no-store',
      signal: AbortSignal.any([this.#quitting.signal, AbortSignal.timeout(30_000)]),
    })
    if (!answer.ok) throw new Error(`The update feed answered HTTP ${answer.status}: ${address}`)
    const release = readReleaseRecord(await answer.text(), updatePublicKey, releaseChannel)
    const isNewer = isNewerVersion(release.version, this.setup.version)
    if (!isNewer || (await this.#hasFailed(release.version))) {
      this.emit('notAvailable')
      return
    }
    this.emit('available', release.version)
    if (this.autoDownload) this.#startDownload(release)
  }

  async #hasFailed(release: string): Promise<boolean> {
    const { installFolder, version } = this.setup
    const mark = failureMark(versionFolder(installFolder, release))
    if (release !== this.#failed) return exists(mark)
    // Only a launcher that runs looks for updates, so the failure was the update's own.
    console.error(`[updater] ${release} did not start: ${version} stays`)
    await writeFile(mark, '').catch(() => {})
    return true
  }

  #startDownload(release: Release): void {
    this.#download ??= this.#fetchRelease(release)
      .then(() => {
        this.#ready = release.version
        this.emit('downloaded', release.version)
      })
      .catch(error => {
        if (!this.#quitting.signal.aborted) this.emit('error', error)
      })
      .finally(() => {
        this.#download = undefined
      })
  }

  async #fetchRelease(release: Release): Promise<void> {
    const { installFolder, buildConfig } = this.setup
    const target = versionFolder(installFolder, release.version)
    await this.#removeOtherVersions(release.version)
    // Named only once complete: an earlier run has finished it.
    if (await holdsProgram(target)) return

    // Several users may share this folder.
    const staging = join(installFolder, `update.${process.pid}.part`)
    try {
      await mkdir(staging, { recursive: true })
      await this.#fetchArchive(
        `${buildConfig.updateFeedUrl}/${encodeURIComponent(release.archive)}`,
        release,
        join(staging, 'archive.tar.gz'),
      )
      await unpack('archive.tar.gz', staging, this.#quitting.signal)
      const unpacked = join(staging, 'tesk-golf', 'versions', release.version)
      if (!(await holdsProgram(unpacked))) {
        throw new Error('The launcher update arrived without its program: refused.')
      }
      await flushFiles(unpacked)
      // Another user's launcher may have finished it meanwhile, and run it.
      if (await holdsProgram(target)) return
      await rm(target, { recursive: true, force: true })
      // A virus scanner takes its time over a whole new program, and nobody waits for this.
      await movePatiently(unpacked, target, 60_000)
    } finally {
      await rm(staging, { recursive: true, force: true }).catch(() => {})
    }
  }

  async #fetchArchive(url: string, { size, sha256 }: Release, path: string): Promise<void> {
    const { signal } = this.#quitting
    const answer = await fetch(url, { signal })
    if (!answer.ok || !answer.body) {
      throw new Error(`The launcher update could not be fetched (HTTP ${answer.status}): ${url}`)
    }
    const hash = createHash('sha256')
    let received = 0
    let lastPercent = -1
    const count = async function* (this: FeedUpdateService, body: AsyncIterable<Uint8Array>) {
      for await (const chunk of body) {
        received += chunk.length
        if (received > size) break
        hash.update(chunk)
        const percent = (received / size) * 100
        if (Math.floor(percent) > lastPercent) {
          lastPercent = Math.floor(percent)
          this.emit('progress', percent)
        }
        yield chunk
      }
    }.bind(this)
    await pipeline(answer.body as never, count, createWriteStream(path), { signal })
    if (received !== size || hash.digest('hex') !== sha256) {
      throw new Error('The launcher update arrived damaged: refused.')
    }
  }

  /** Versions from before the running one, and downloads that a newer release has overtaken. */
  async #removeOtherVersions(offered: string): Promise<void> {
    const { installFolder, version } = this.setup
    await sweepUnfinishedWrites(installFolder, /^(current|next|update)\./)
    // What is ready is installed on quit, should the newer one not arrive.
    const kept = new Set([version, await readName(installFolder, 'current'), offered, this.#ready])
    for (const name of await readdir(join(installFolder, 'versions'))) {
      if (!versionForm.test(name) || kept.has(name)) continue
      const place = versionFolder(installFolder, name)
      // A player who unpacked the launcher among their own files may have had such folders there.
      const isOurs = (await Promise.all(programIn(place).map(exists))).includes(true)
      if (isOurs) await rm(place, { recursive: true, force: true }).catch(() => {})
    }
  }

  /** The last thing a quitting launcher does with its updates. */
  end(): Promise<void> {
    this.#quitting.abort()
    this.#installed ??= this.#install()
    return this.#installed
  }

  async #install(): Promise<void> {
    if (!this.installOnQuit || this.#ready === undefined) return
    try {
      await writeName(this.setup.installFolder, 'next', this.#ready)
      console.log(`[updater] installed ${this.#ready}`)
    } catch (error) {
      console.error(`[updater] could not install ${this.#ready}:`, error)
    }
  }

  async quitAndInstall(): Promise<void> {
    if (this.#ready === undefined) throw new Error('No launcher update has been downloaded yet.')
    this.installOnQuit = true
    await this.setup.quit()
    await this.end()
    // This version tries the new one, and stays should that fail.
    await startVersion(this.setup.installFolder, this.setup.version, [])
  }

  notePage(): void {
    // Only an update on its first start has this channel. The other version may be gone.
    process.send?.('page works', () => {})
  }

  noteAlreadyOpen(): void {
    process.send?.(alreadyOpen, () => {})
  }

  notePageCrash(): void {
    if (!process.connected) return
    // The version that tries this one then opens in its place.
    process.exitCode = 1
    void this.setup.quit()
  }

  /**
   * Starts the version that is to run in this one's place: the current one, where a link or an old
   * shortcut started another, or an update. False when none does, and this one is to run.
   */
  async startAnother(args: string[]): Promise<boolean> {
    const { installFolder, version } = this.setup
    const current = await readName(installFolder, 'current')
    if (current !== version && (await canStart(installFolder, current))) {
      return startVersion(installFolder, current, args).then(
        () => true,
        () => false,
      )
    }
    const next = await readName(installFolder, 'next')
    if (!isNewerVersion(next, version) || !(await canStart(installFolder, next))) return false
    if (await exists(failureMark(versionFolder(installFolder, next)))) return false
    const outcome = await tryUpdate(installFolder, next, args)
    if (outcome === 'failed') this.#failed = next
    return outcome === 'works' || outcome === alreadyOpen
  }
}

/** Otherwise a power cut could leave files that have their names and nothing in them. */
async function flushFiles(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (entry.isFile()) await flushFile(join(entry.parentPath, entry.name))
  }
}

async function flushFile(path: string): Promise<void> {
  try {
    // Windows flushes only what may be written.
    const file = await open(path, process.platform === 'win32' ? 'r+' : 'r')
    await file.sync().finally(() => file.close())
  } catch (error) {
    // Read-only files, virus scanners and some disks forbid it. Only lost data is a reason to stop.
    if (['EIO', 'ENOSPC', 'EDQUOT'].includes(errorCode(error) ?? '')) throw error
  }
}

/** With the system's own tar, which every supported system has. */
async function unpack(archive: string, folder: string, signal: AbortSignal): Promise<void> {
  // Some builds of tar take "C:" in a path for another machine, so the names are relative.
  const tar = process.platform === 'win32' ? windowsProgram('System32/tar.exe') : 'tar'
  const { code, errors } = await runProgram(tar, ['-xzpf', archive], { folder, signal })
  if (code === 0) return
  throw new Error(`The launcher update could not be unpacked in ${folder}: ${errors || code}`)
}
