import type { UploadSlot } from '../../server/types/assets'

/** The store refuses headers that were not signed, so the body is bytes, which bring none along. */
export async function uploadToPresignedUrl(
  { uploadUrl, requiredHeaders }: Pick<UploadSlot, 'uploadUrl' | 'requiredHeaders'>,
  bytes: Uint8Array<ArrayBuffer>,
  what: string,
  signal?: AbortSignal,
): Promise<void> {
  const request = { method: 'PUT', headers: requiredHeaders, body: bytes, signal }
  const response = await fetch(uploadUrl, request)
  if (!response.ok) throw new Error(`The ${what} didn't upload (${response.status}); try again.`)
}
