import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { makeFolder } from '../files/make-folder'
import type { BundleInfo, ContentManifest, ManifestFile } from './content-manifest'
import { fetchBlob } from './download/fetch-blob'
import { nextThread } from './download/transfer-threads'
import { scratchFolderName } from './install-folder'
import type { SyncPlan } from './prepare-sync'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

const bundlesAtOnce = 3
const filesPerCut = 64
const cutsAtOnce = 4

type BundledFile = ManifestFile & { bundle: NonNullable<ManifestFile['bundle']> }

/** Fetches many small files in one blob and cuts them out, where that beats single requests. */
export async function extractBundles(run: SyncRun, plan: SyncPlan, manifest: ContentManifest) {
  const infos = new Map((manifest.bundles ?? []).map(info => [info.sha256, info]))
  await runParallel(
    [...wantedByBundle(plan)],
    bundlesAtOnce,
    run.signal,
    async (bundle, signal) => {
      const [sha256, files] = bundle
      const info = infos.get(sha256)
      if (signal.aborted || !info || !isWorthFetching(info, files)) return
      await makeFolder(run.scratchDir)
      const path = join(run.scratchDir, `bundle-${sha256}`)
      run.emitProgress('downloading', { message: `Downloading ${files.length} small files` })
      await fetchBlob(run, {
        label: `the bundle of ${files.length} small files`,
        sha256,
        size: info.size,
        target: path,
        signal,
        reportedBytes: bytesOf(files),
      })
      run.bytesDownloaded += bytesOf(files)
      await cutOut(run, plan, files, path, signal)
      await rm(path, { force: true }).catch(() => {})
    },
  )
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

const isBundled = (file: ManifestFile): file is BundledFile => Boolean(file.bundle)

const bytesOf = (files: ManifestFile[]) => files.reduce((sum, file) => sum + file.size, 0)

function isWorthFetching(info: BundleInfo, files: ManifestFile[]) {
  return files.length >= Math.min(32, info.files) || bytesOf(files) * 2 >= info.size
}

async function cutOut(
  run: SyncRun,
  plan: SyncPlan,
  files: BundledFile[],
  bundle: string,
  signal: AbortSignal,
) {
  const batches: BundledFile[][] = []
  for (let start = 0; start < files.length; start += filesPerCut) {
    batches.push(files.slice(start, start + filesPerCut))
  }
  await runParallel(batches, cutsAtOnce, signal, async (batch, poolSignal) => {
    if (poolSignal.aborted) return
    const targets = batch.map(({ size, sha256, bundle: { offset } }) => {
      const path = join(run.scratchDir, `file-${sha256}`)
      return { offset, size, sha256, path }
    })
    const held = await nextThread().run('cut', { bundle, files: targets })
    for (const [index, file] of batch.entries()) {
      if (held[index]) {
        plan.localCopies.set(file.sha256, join(scratchFolderName, `file-${file.sha256}`))
      } else {
        run.bytesTotal += file.size
        console.warn(`[sync] ${file.path}: not where the bundle says; fetching it on its own`)
      }
    }
  })
}
