/** Brings a design's own meshes onto its course: each is converted and uploaded once, then placed. */
import type { AssetPlacement, CustomAsset } from '../../../server/types/assets'
import type { ConvertOptions, ConvertResult, ModelFile } from '../../assets/convert/convert-types'
import { uploadErrorReasons } from '../../assets/upload-outcomes'
import { isLoginRefused, retryAfterSignIn } from '../../frame/password-needed'
import type { AssetManifest, ListedActor } from './asset-manifest'
import type { BringRecord } from './bring-record'
import {
  listActors,
  type MeshVariant,
  overAllowanceActors,
  planMeshVariants,
  type Room,
} from './mesh-variants'

export type BringPhase = {
  step: 'convert' | 'upload' | 'place' | 'done'
  done: number
  total: number
  what?: string
}

export type BringPorts = {
  readMesh(file: string): Promise<Uint8Array>
  convert(files: ModelFile[], options: ConvertOptions): Promise<ConvertResult>
  upload(name: string, converted: ConvertResult): Promise<CustomAsset>
  place(
    batch: AssetPlacement[],
  ): Promise<{ filed: number; skipped: number; drafted: boolean | number }>
  liveAssetIds(): Promise<Set<string>>
  saveRecord(record: BringRecord): Promise<void>
}

export type BringJob = {
  manifest: AssetManifest
  record: BringRecord
  signal: AbortSignal
  onPhase: (phase: BringPhase) => void
  room: Room
}

export type BringResult = {
  /** Those uploaded in an earlier run count, too. */
  assets: number
  placed: number
  alreadyPlaced: number
  /** They went into the player's draft of the course. */
  drafted: boolean
  listed: ListedActor[]
  cancelled: boolean
}

const batchSize = 500

export async function bringAssets(job: BringJob, ports: BringPorts): Promise<BringResult> {
  const { manifest, signal, onPhase, room } = job
  const known = Object.keys(job.record.uploaded).length
  const { variants, over } = planMeshVariants(manifest, {
    ...room,
    // What was uploaded before is part of the allowance that is used up.
    assets: room.assets + known,
  })
  const result: BringResult = {
    assets: 0,
    placed: 0,
    alreadyPlaced: 0,
    drafted: false,
    listed: [...manifest.listed, ...over],
    cancelled: false,
  }
  const live = await retryAfterSignIn(ports.liveAssetIds)
  const stillThere = Object.entries(job.record.uploaded).filter(([, { assetId }]) =>
    live.has(assetId),
  )
  const record = { ...job.record, uploaded: Object.fromEntries(stillThere) }

  const placements: AssetPlacement[] = []
  let isFull = false
  for (const [index, variant] of variants.entries()) {
    if (signal.aborted) return { ...result, cancelled: true }
    if (!Object.hasOwn(record.uploaded, variant.key)) {
      if (isFull) {
        result.listed.push(...overAllowanceActors(variant, 'assets'))
        continue
      }
      try {
        const report = (step: 'convert' | 'upload') =>
          onPhase({ step, done: index + 1, total: variants.length, what: variant.mesh.name })
        const stored = await uploadVariant(variant, ports, signal, report)
        if (!stored) return { ...result, cancelled: true }
        record.uploaded[variant.key] = { assetId: stored.id, contentHash: stored.contentHash ?? '' }
      } catch (error) {
        // The others would be refused, too.
        if (isLoginRefused(error)) throw error
        isFull = (error as { code?: string } | null)?.code === 'conversion_allowance_full'
        const why = `its mesh ${variant.mesh.name} couldn't be brought: ${uploadErrorReasons(error).join(' ')}`
        result.listed.push(
          ...(isFull
            ? overAllowanceActors(variant, 'assets')
            : listActors(variant, 'convertFailed', why)),
        )
        continue
      }
      // A failure here ends the run: without its record the next one would upload all again.
      await ports.saveRecord(record)
    }
    result.assets++
    placements.push(...placementsOf(variant, record.uploaded[variant.key]!))
  }

  for (let start = 0; start < placements.length; start += batchSize) {
    if (signal.aborted) return { ...result, cancelled: true }
    onPhase({ step: 'place', done: start, total: placements.length })
    const batch = placements.slice(start, start + batchSize)
    const reply = await retryAfterSignIn(() => ports.place(batch))
    result.placed += reply.filed
    result.alreadyPlaced += reply.skipped
    result.drafted ||= Boolean(reply.drafted)
  }
  onPhase({ step: 'done', done: placements.length, total: placements.length })
  return result
}

/** Undefined when it was stopped on the way. */
async function uploadVariant(
  { mesh, bake }: MeshVariant,
  ports: BringPorts,
  signal: AbortSignal,
  report: (step: 'convert' | 'upload') => void,
): Promise<CustomAsset | undefined> {
  report('convert')
  const bytes = await ports.readMesh(mesh.file)
  const converted = await ports.convert([{ name: mesh.file, bytes }], {
    keepOrigin: true,
    ...(bake && { bake }),
  })
  if (signal.aborted) return undefined
  report('upload')
  const name = bake ? `${mesh.name} (as placed)` : mesh.name
  return retryAfterSignIn(() => ports.upload(name, converted))
}

const placementsOf = (
  { instances }: MeshVariant,
  stored: BringRecord['uploaded'][string],
): AssetPlacement[] =>
  instances.map(({ id, canvas: [canvasX, canvasY], yawDeg, scale }) => ({
    instance: id,
    ...stored,
    canvasX,
    canvasY,
    yawDeg,
    scale,
  }))
