/** Players' own models and pictures: uploads, versions and the library. */
import { createHash, randomUUID } from 'node:crypto'
import { customAssetLimits, pictureAssetLimits } from '../../../course/sources/map/custom-assets'
import { notFound, Refusal } from '../refusal'
import type { RouteGroup, SignedInCall } from '../routing'
import { findRow } from '../rows'
import type { State } from '../state'
import { fileIntoDraft } from '../submits/submits'
import { openUpload, uploadAddress, uploadedFile } from '../uploads'
import { describeModel, readPictureSize } from '../world/asset-files'
import { findCourse } from '../world/course/course'
import type { Asset, AssetFile } from '../world/seed-assets'
import { publishedDesign } from './conversion'

const conversionLimits = { maxCount: 300, maxBytes: 1024 ** 3, maxPlacements: 5000 }

const currentOf = ({ versions, currentId }: Asset) =>
  versions.find(({ id }) => id === currentId) ?? versions.at(-1)!

function shown(asset: Asset, address: string) {
  const { version, objectKey, thumbnailKey, bytes, contentHash, facts } = currentOf(asset)
  const { id, kind, name, deleted } = asset
  return {
    id,
    kind,
    name,
    deleted,
    version,
    bytes,
    contentHash,
    url: uploadAddress(address, objectKey),
    thumbnailUrl: uploadAddress(address, thumbnailKey),
    ...facts,
  }
}

const usageOf = (assets: Asset[], maxCount: number, maxBytes: number) => ({
  count: assets.length,
  maxCount,
  bytes: assets.reduce((sum, asset) => sum + currentOf(asset).bytes, 0),
  maxBytes,
})

const ownedBy = (state: State, ownerId: string, kind: Asset['kind']) =>
  state.assets.filter(one => one.ownerId === ownerId && one.kind === kind && !one.deleted)

const broughtFor = (state: State, courseId: string) =>
  state.assets.filter(one => one.conversionOf === courseId && !one.deleted)

const conversionUsage = (state: State, courseId: string) =>
  usageOf(broughtFor(state, courseId), conversionLimits.maxCount, conversionLimits.maxBytes)

function libraryOf({ state, account, address }: SignedInCall, kind: Asset['kind']) {
  const all = ownedBy(state, account.id, kind)
  const own = all.filter(asset => !asset.conversionOf)
  const limits = kind === 'model' ? customAssetLimits : pictureAssetLimits
  const maxCount =
    'maxAssetsPerPlayer' in limits ? limits.maxAssetsPerPlayer : limits.maxImagesPerPlayer
  return {
    // Assets of a conversion are listed with the others, and counted apart.
    items: all.map(asset => shown(asset, address)),
    usage: usageOf(own, maxCount, limits.maxBytesPerPlayer),
  }
}

type Upload = Pick<Asset, 'kind' | 'name' | 'sourceId' | 'conversionOf'> &
  Pick<AssetFile, 'objectKey' | 'thumbnailKey' | 'facts'>

function store({ state, account, address }: SignedInCall, upload: Upload) {
  const { kind, name, sourceId, conversionOf, ...file } = upload
  const bytes = uploadedFile(state, file.objectKey)
  uploadedFile(state, file.thumbnailKey)
  const contentHash = createHash('sha256').update(bytes).digest('hex')
  const own = ownedBy(state, account.id, kind).filter(one => one.conversionOf === conversionOf)
  const answer = (asset: Asset, outcome: string) => ({ asset: shown(asset, address), outcome })

  const earlier = sourceId ? own.find(one => one.sourceId === sourceId) : undefined
  if (earlier && currentOf(earlier).contentHash === contentHash) return answer(earlier, 'unchanged')
  const same = own.find(one => currentOf(one).contentHash === contentHash)
  if (!earlier && same) return answer(same, 'existing')

  const version: AssetFile = {
    id: state.nextId('asset-version'),
    version: (earlier?.versions.at(-1)?.version ?? 0) + 1,
    createdAt: new Date().toISOString(),
    bytes: bytes.length,
    contentHash,
    ...file,
  }
  if (earlier) {
    earlier.versions.push(version)
    earlier.currentId = version.id
    return answer(earlier, 'version')
  }
  const asset: Asset = {
    id: randomUUID(),
    ownerId: account.id,
    kind,
    name,
    ...(sourceId !== undefined && { sourceId }),
    ...(conversionOf !== undefined && { conversionOf }),
    deleted: false,
    currentId: version.id,
    versions: [version],
  }
  state.assets.unshift(asset)
  return answer(asset, 'created')
}

function ownAsset({ state, account, params }: SignedInCall): Asset {
  const asset = findRow(state.assets, params.id, 'Asset')
  if (asset.ownerId !== account.id || asset.deleted) throw notFound('Asset')
  return asset
}

/** The course that a design's own models go onto. */
const convertedCourse = (state: State, id: string) =>
  findCourse(
    state,
    state.conversions.get(id)?.id ?? publishedDesign(state, id)?.directoryCourseId ?? id,
  )

export const assetRoutes: RouteGroup = {
  signedIn: {
    'GET /api/assets': call =>
      libraryOf(call, call.query.get('kind') === 'image' ? 'image' : 'model'),
    'GET /api/assets/resolve': ({ state, query, address }) => {
      const ids = (query.get('ids') ?? '').toLowerCase().split(',')
      const found = state.assets.filter(({ id }) => ids.includes(id.toLowerCase()))
      return { items: found.map(asset => shown(asset, address)) }
    },
    'POST /api/assets/uploads': call => {
      const { state, account, body } = call
      const { glbBytes, thumbnailBytes, conversionOf } = body
      if (glbBytes > customAssetLimits.maxBytes) {
        const reasons = ['The asset is too large.']
        throw new Refusal(400, reasons[0]!, 'asset_refused', { reasons })
      }
      const usage = conversionOf
        ? conversionUsage(state, conversionOf)
        : libraryOf(call, 'model').usage
      if (usage.count >= usage.maxCount || usage.bytes + glbBytes > usage.maxBytes) {
        throw conversionOf
          ? new Refusal(409, "The conversion's allowance is full", 'conversion_allowance_full')
          : new Refusal(409, 'Your library is full', 'library_full')
      }
      const key = `assets/${account.id}/${state.nextId('asset-upload')}`
      const glb = { contentType: 'model/gltf-binary', bytes: glbBytes }
      const thumbnail = { contentType: 'image/webp', bytes: thumbnailBytes }
      return {
        upload: {
          glb: openUpload(call, `${key}.glb`, glb),
          thumbnail: openUpload(call, `${key}.webp`, thumbnail),
        },
      }
    },
    'POST /api/assets': call => {
      const { name, glbObjectKey, thumbnailObjectKey, sourceId, conversionOf } = call.body
      const facts = describeModel(uploadedFile(call.state, glbObjectKey))
      return store(call, {
        kind: 'model',
        name,
        sourceId,
        conversionOf,
        objectKey: glbObjectKey,
        thumbnailKey: thumbnailObjectKey,
        facts,
      })
    },
    'POST /api/assets/images/uploads': call => {
      const { state, account, body } = call
      const key = `assets/${account.id}/${state.nextId('picture-upload')}.png`
      return { upload: openUpload(call, key, { contentType: 'image/png', bytes: body.bytes }) }
    },
    'POST /api/assets/images': call => {
      const { name, objectKey } = call.body
      const imageSize = readPictureSize(uploadedFile(call.state, objectKey))
      return store(call, {
        kind: 'image',
        name,
        objectKey,
        thumbnailKey: objectKey,
        facts: { imageSize },
      })
    },
    'GET /api/assets/:id/versions': call => {
      const { versions, currentId } = ownAsset(call)
      return {
        items: versions
          .map(({ id, version, createdAt, bytes }) => ({
            id,
            version,
            createdAt,
            bytes,
            current: id === currentId,
          }))
          .reverse(),
      }
    },
    'PUT /api/assets/:id/current': call => {
      const asset = ownAsset(call)
      asset.currentId = findRow(asset.versions, call.body.versionId, 'Version').id
      return { asset: shown(asset, call.address) }
    },
    'PATCH /api/assets/:id': call => {
      const asset = ownAsset(call)
      asset.name = String(call.body.name).trim() || asset.name
      return { asset: shown(asset, call.address) }
    },
    // What stands on courses still resolves, marked as deleted.
    'DELETE /api/assets/:id': call => {
      ownAsset(call).deleted = true
    },

    'GET /api/directory/:id/ue5-convert-assets': ({ state, params }) => {
      const id = params.id!
      const conversion = state.conversions.get(id)
      const course = convertedCourse(state, id)
      const placed = state.assetPlacements.get(id)?.size ?? 0
      const draft = conversion?.kept === false
      return {
        usage: conversionUsage(state, id),
        placements: {
          placed: draft ? 0 : placed,
          drafted: draft ? placed : 0,
          max: conversionLimits.maxPlacements,
        },
        canvasSize: course.frame.canvasSize,
        draft,
      }
    },
    'POST /api/directory/:id/ue5-convert-assets/placements': ({ state, params, body, account }) => {
      const id = params.id!
      const course = convertedCourse(state, id)
      const placed = state.assetPlacements.get(id) ?? new Map<string, object>()
      state.assetPlacements.set(id, placed)
      const placements: object[] = []
      for (const placement of body.placements) {
        findRow(state.assets, placement.assetId, 'Asset')
        if (placed.has(placement.instance)) continue
        placed.set(placement.instance, placement)
        placements.push(placement)
      }
      const filed = placements.length
      const drafted = state.conversions.get(id)?.kept === false
      if (drafted && filed > 0) {
        fileIntoDraft(course, account.id, { op: 'customAssets', placements })
      }
      return { filed, skipped: body.placements.length - filed, drafted }
    },
  },
}
