/** Adds imagery and shading to the build of a course that the shared cache holds. */
import { readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { TerrainJobPayload } from '../../../bridge/types/terrain'
import { httpRequest } from '../../network/http-request'
import type { TerrainOutputFiles } from '../runner/run-terrain'
import { terrainClient } from './terrain-client'

const outputs: [name: string, pathIn: (files: TerrainOutputFiles) => string | undefined][] = [
  ['rawHeightmap', files => files.inner?.raw],
  ['outerHeightmap', files => files.outer?.raw],
  ['hillshade', files => files.hillshade],
  ['innerGoogle', files => files.inner?.satellite?.google],
  ['outerGoogle', files => files.outer?.satellite?.google],
  ['innerBing', files => files.inner?.satellite?.bing],
  ['outerBing', files => files.outer?.satellite?.bing],
]

export async function contributeTerrainOverlays(
  auth: ApiAuth,
  { directoryId, datasetKey, plan }: NonNullable<TerrainJobPayload['contribute']>,
  outputFiles: TerrainOutputFiles,
  facts: { minMax: unknown; outputCrs: unknown },
  onFiles: (done: number, total: number) => void,
): Promise<unknown> {
  const files: { name: string; path: string; size: number }[] = []
  for (const [name, pathIn] of outputs) {
    const path = pathIn(outputFiles)
    if (typeof path !== 'string' || path === '' || path.startsWith('s3://')) continue
    files.push({ name, path, size: (await stat(path)).size })
  }
  if (files.length === 0) throw new Error('terrain run produced nothing to contribute')

  const server = terrainClient(auth)
  const { buildId, uploads } = await server
    .directory('begin terrain build')
    .beginTerrainBuild(directoryId, {
      datasetKey,
      files: files.map(({ path, size }) => ({ fileName: basename(path), fileSizeBytes: size })),
      processorVersion: 2,
      ...(plan && { plan }),
      merge: true,
    })

  onFiles(0, files.length)
  const addresses: Record<string, string> = {}
  let sizeBytes = 0
  for (const [index, { name, path, size }] of files.entries()) {
    const target = uploads[index]
    if (!target) throw new Error(`begin terrain build failed: no address to upload ${name} to`)
    const answer = await httpRequest(target.uploadUrl, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/octet-stream' },
      body: new Uint8Array(await readFile(path)),
    })
    answer.discard()
    if (!answer.ok) {
      throw new Error(`terrain cache upload failed (${answer.status}) for ${path}`)
    }
    addresses[name] = target.s3Uri
    sizeBytes += size
    onFiles(index + 1, files.length)
  }

  const { build } = await server
    .directory('complete terrain build')
    .completeTerrainBuild(directoryId, buildId, {
      files: addresses,
      minMax: facts.minMax ?? null,
      outputCrs: facts.outputCrs ?? null,
      sizeBytes,
      merge: true,
    })
  return build
}
