import type { UploadSlot } from '../../server/types/assets'

/** The store refuses headers that were not signed, so the body is bytes, which bring none along. */
export async function uploadToPresignedUrl(
  { uploadUrl, requiredHeaders }: Pick<UploadSlot, 'uploadUrl' | 'requiredHeaders'>,
  bytes: Uint8Array<ArrayBuffer>,
  what: string,
): Promise<void> {
  const response = await fetch(uploadUrl, { method: 'PUT', headers: requiredHeaders, body: bytes })
  if (!response.ok) throw new Error(`The ${what} didn't upload (${response.status}); try again.`)
}
