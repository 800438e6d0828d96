/** Uploads a converted model with a picture of it. */
import type { AssetInboxItem } from '../../bridge/types/assets'
import { assetsApiOf } from '../frame/api/server'
import { getBridge } from '../frame/bridge'
import type { ConvertResult } from './convert/convert-types'
import { uploadToPresignedUrl } from './upload-to-presigned-url'

export type ConvertedUpload = {
  name: string
  /** Whose library takes it; by default the current player's. */
  userId?: string
  converted: Pick<ConvertResult, 'glb' | 'previewGlb' | 'sourceId'>
  sourceFormat: string
  /** The course whose conversion the asset belongs to. */
  conversionOf?: string
  /** The file it came from, as it was when it was read; it leaves the inbox afterwards. */
  inboxItem?: AssetInboxItem
  /** Stops it until the library takes the asset. */
  signal?: AbortSignal
}

export async function uploadConvertedAsset(upload: ConvertedUpload) {
  const { name, converted, sourceFormat, conversionOf, inboxItem, signal } = upload
  const assets = assetsApiOf(upload.userId)
  const { glb, previewGlb, sourceId } = converted
  // The drawing library is large, and few visits upload.
  const { drawAssetThumbnail } = await import('./draw-asset-thumbnail')
  const thumbnail = await drawAssetThumbnail(previewGlb)
  const belongsTo = conversionOf ? { conversionOf } : {}

  const { upload: slots } = await assets.presign({
    glbBytes: glb.byteLength,
    thumbnailBytes: thumbnail.byteLength,
    ...belongsTo,
  })
  await Promise.all([
    uploadToPresignedUrl(slots.glb, glb, 'asset', signal),
    uploadToPresignedUrl(slots.thumbnail, thumbnail, 'thumbnail', signal),
  ])
  signal?.throwIfAborted()
  const { asset, outcome = 'created' } = await assets.complete({
    name,
    glbObjectKey: slots.glb.objectKey,
    thumbnailObjectKey: slots.thumbnail.objectKey,
    sourceFormat,
    ...belongsTo,
    ...(sourceId && { sourceId }),
  })
  if (inboxItem) await removeFromInbox(inboxItem).catch(() => {})
  return { ...asset, outcome }
}

/** A player may have sent a newer model under the same name while this one was on its way. */
async function removeFromInbox({ name, bytes, modifiedMs }: AssetInboxItem): Promise<void> {
  const bridge = getBridge()
  const inbox = await bridge?.listAssetInbox()
  const found = inbox?.items.find(item => item.name === name)
  if (found?.bytes === bytes && found.modifiedMs === modifiedMs) {
    await bridge?.removeAssetInboxFile(name)
  }
}
