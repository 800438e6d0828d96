import { mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomically } from '../files/atomic-write'
import type { BundleInfo, ContentManifest, ManifestFile } from './content-manifest'
import { downloadVerified } from './download'
import { hashBytes, readFully } from './hash'
import { scratchFolderName } from './install-folder'
import { temporaryName } from './place-file'
import type { SyncPlan } from './plan-sync'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

const filesCutAtOnce = 8

type BundledFile = ManifestFile & { bundle: NonNullable<ManifestFile['bundle']> }

/** Fetches many small files in one blob and cuts them out, where that beats single requests. */
export async function extractBundles(run: SyncRun, plan: SyncPlan, manifest: ContentManifest) {
  const infos = new Map((manifest.bundles ?? []).map(info => [info.sha256, info]))
  for (const [sha256, files] of wantedByBundle(plan)) {
    if (run.signal.aborted) return
    const info = infos.get(sha256)
    if (!info || !isWorthFetching(info, files)) continue
    await mkdir(run.scratchDir, { recursive: true })
    const bundlePath = join(run.scratchDir, `bundle-${sha256}`)
    await fetchBundle(run, sha256, files, bundlePath)
    await cutOut(run, plan, files, bundlePath)
    await rm(bundlePath, { force: true }).catch(() => {})
  }
}

function wantedByBundle(plan: SyncPlan): Map<string, BundledFile[]> {
  const bundles = new Map<string, Map<string, BundledFile>>()
  for (const file of plan.wholeFiles) {
    if (!isBundled(file) || plan.localCopies.has(file.sha256)) continue
    const files = bundles.get(file.bundle.sha256) ?? new Map<string, BundledFile>()
    bundles.set(file.bundle.sha256, files)
    if (!files.has(file.sha256)) files.set(file.sha256, file)
  }
  return new Map([...bundles].map(([sha256, files]) => [sha256, [...files.values()]]))
}

const isBundled = (file: ManifestFile): file is BundledFile => file.bundle !== undefined

const bytesOf = (files: ManifestFile[]) => files.reduce((sum, file) => sum + file.size, 0)

function isWorthFetching(info: BundleInfo, files: ManifestFile[]) {
  return files.length >= Math.min(32, info.files) || bytesOf(files) * 2 >= info.size
}

async function fetchBundle(run: SyncRun, sha256: string, files: ManifestFile[], target: string) {
  run.emitProgress('downloading', { message: `Downloading ${files.length} small files` })
  const received = run.countInFlight(bytesOf(files))
  try {
    await run.retry(
      `the bundle of ${files.length} small files`,
      run.signal,
      async tryNumber => {
        const url = await run.urlFor(sha256, tryNumber)
        await downloadVerified(url, target, sha256, run.signal, bytes => {
          received.add(bytes)
          run.emitProgress('downloading')
        })
      },
      received.takeBack,
    )
  } finally {
    received.takeBack()
  }
}

async function cutOut(run: SyncRun, plan: SyncPlan, files: BundledFile[], bundlePath: string) {
  const bundle = await open(bundlePath)
  try {
    await runParallel(files, filesCutAtOnce, run.signal, async (file, signal) => {
      if (signal.aborted) return
      const bytes = new Uint8Array(file.size)
      const length = await readFully(bundle, bytes, file.bundle.offset)
      if (length !== file.size || (await hashBytes(bytes)) !== file.sha256) {
        console.warn(`[sync] ${file.path}: not where the bundle says; fetching it on its own`)
        return
      }
      const name = `file-${file.sha256}`
      const path = join(run.scratchDir, name)
      await writeFileAtomically(path, bytes, temporaryName(path))
      plan.localCopies.set(file.sha256, join(scratchFolderName, name))
      run.bytesDownloaded += file.size
    })
  } finally {
    await bundle.close()
  }
}
