/** The converter's real codecs as a test loads them. Pictures alone need a browser. */
import { createHash } from 'node:crypto'
import { createRequire } from 'node:module'
import { MeshoptDecoder, MeshoptSimplifier } from 'meshoptimizer'
import type { ConverterPorts } from './converter-ports'

const require = createRequire(import.meta.url)
const draco = require('draco3dgltf')

export const nodePorts = (): ConverterPorts => ({
  simplifier: async () => {
    await MeshoptSimplifier.ready
    return MeshoptSimplifier
  },
  meshoptDecoder: async () => MeshoptDecoder,
  dracoEncoder: () => draco.createEncoderModule(),
  dracoDecoder: () => draco.createDecoderModule(),
  assimp: () => require('assimpjs')(),
  encodeTexture: async (_, kind, maxSize) => ({
    data: new TextEncoder().encode(`${kind} ${maxSize}`),
    width: maxSize,
    height: maxSize,
  }),
  shrinkPicture: async picture => picture,
  contentKey: bytes => createHash('sha256').update(bytes).digest('hex'),
})
