/** Takes files at addresses that need no login, as a store with signed addresses does. */
import { notFound, Reply, type RouteGroup } from './routing'

export const uploadAddress = (address: string, key: string) =>
  `${address}/api/files/uploads/${encodeURIComponent(key)}`

export const uploadRoutes: RouteGroup = {
  everyone: {
    'PUT /api/files/uploads/:key': ({ state, params, body }) => {
      state.uploads.set(params.key!, body instanceof Uint8Array ? body : new Uint8Array())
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
    'POST /api/courses/uploads/presign': ({ state, body, address }) => {
      const objectKey = `${body.courseId}/${state.nextId('upload')}-${body.fileName}`
      return { uploadUrl: uploadAddress(address, objectKey), objectKey }
    },
    'POST /api/courses/uploads/complete': ({ state }) => ({ id: state.nextId('version') }),
  },
}
