import type { ServerClient } from './server-client'

/** The editor project, which signed-in people may install. */
export const toolingEndpoints = ({ signedIn }: ServerClient) => ({
  latestManifest: <Manifest>() => signedIn.get<Manifest>('/api/tooling/plotwright/manifest/latest'),

  /** Addresses to load blobs from, by hash. They expire. */
  presignBlobs: (hashes: string[]) =>
    signedIn.post<{ urls: Record<string, string> }>('/api/tooling/blobs/presign-batch', { hashes }),
})
