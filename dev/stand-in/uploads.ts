/** Takes files at addresses that need no login, as a store with signed addresses does. */

import { notFound, Refusal, Reply } from './refusal'
import type { RouteGroup } from './routing'
import type { State } from './state'

export const uploadAddress = (address: string, key: string) =>
  `${address}/api/files/uploads/${encodeURIComponent(key)}`

/** Where one file may be put: the store refuses another type or size than was announced. */
export function openUpload(
  { state, address }: { state: State; address: string },
  objectKey: string,
  { contentType, bytes }: { contentType: string; bytes: unknown },
) {
  if (!Number.isInteger(bytes) || Number(bytes) <= 0) {
    throw new Refusal(400, 'The size of the file is needed', 'bad_request')
  }
  state.announcedUploads.set(objectKey, { contentType, bytes: Number(bytes) })
  return {
    uploadUrl: uploadAddress(address, objectKey),
    method: 'PUT',
    requiredHeaders: { 'Content-Type': contentType },
    objectKey,
  }
}

export function uploadedFile(state: State, objectKey: unknown): Uint8Array {
  const bytes = state.uploads.get(String(objectKey))
  if (!bytes) throw new Refusal(400, `Nothing was uploaded as ${objectKey}`, 'upload_missing')
  return bytes
}

export const uploadRoutes: RouteGroup = {
  everyone: {
    'PUT /api/files/uploads/:key': ({ state, params, body, header }) => {
      const key = params.key!
      const bytes = body instanceof Uint8Array ? body : new Uint8Array()
      const announced = state.announcedUploads.get(key)
      if (announced && announced.contentType !== header('content-type')) {
        throw new Refusal(403, 'The signature names another Content-Type', 'signature_mismatch')
      }
      if (announced && announced.bytes !== bytes.length) {
        throw new Refusal(400, `${announced.bytes} bytes were announced`, 'size_mismatch')
      }
      state.uploads.set(key, bytes)
    },
    'GET /api/files/uploads/:key': ({ state, params }) => {
      const bytes = state.uploads.get(params.key!)
      if (!bytes) throw notFound('File')
      return new Reply(200, bytes)
    },
  },
  signedIn: {
    'POST /api/directory/:id/editor/images': ({ state, params, body, address }) => {
      const objectKey = `${params.id!.toLowerCase()}/reference-images/${state.nextId('image')}-${body.fileName}`
      return { uploadUrl: uploadAddress(address, objectKey), objectKey }
    },
    'GET /api/directory/:id/editor/images': ({ query, address }) => ({
      url: uploadAddress(address, query.get('key') ?? ''),
    }),
  },
}
