/** Uploads a picture for the flags of the player's courses. */
import { assetNameFromFile, pictureAssetLimits } from '../../course/sources/map/custom-assets'
import { assetsApiOf } from '../frame/api/server'
import { uploadToPresignedUrl } from './upload-to-presigned-url'

type Size = { width: number; height: number }

/**
 * The check comes before the first request, so a refused picture never takes an upload slot. The
 * bytes must be stored before completeImage, which names them by the slot's key.
 */
export async function uploadPictureAsset(file: File) {
  const assets = assetsApiOf()
  const refusal = await checkPicture(file, measurePicture)
  if (refusal) throw new Error(refusal)
  const { upload } = await assets.presignImage(file.size)
  await uploadToPresignedUrl(upload, new Uint8Array(await file.arrayBuffer()), 'picture')
  const { asset, outcome = 'created' } = await assets.completeImage({
    name: assetNameFromFile(file.name, 'Picture'),
    objectKey: upload.objectKey,
  })
  return { ...asset, outcome }
}

/** Why the picture can't be taken, if it can't. */
export async function checkPicture(
  file: Pick<File, 'type' | 'size'>,
  measure: (file: File) => Promise<Size>,
): Promise<string | undefined> {
  // Type and size cost nothing to check, so they come before measuring, which has to decode the
  // picture.
  const { maxBytes, maxPixels } = pictureAssetLimits
  if (file.type !== 'image/png') return 'A picture is a PNG'
  if (file.size > maxBytes) return `A picture is at most ${maxBytes / 1024 ** 2} MB`
  const size = await measure(file as File).catch(() => null)
  // Its name says so, and its content doesn't.
  if (!size) return 'A picture is a PNG'
  // The longer side decides, and a side of exactly maxPixels still passes.
  if (Math.max(size.width, size.height) > maxPixels) {
    return `A picture is at most ${maxPixels} pixels on a side`
  }
}

async function measurePicture(file: File): Promise<Size> {
  const bitmap = await createImageBitmap(file)
  const { width, height } = bitmap
  // Only after width and height were read, because a closed bitmap reports 0 for both.
  bitmap.close()
  return { width, height }
}
