/** The converter's codecs, each loaded when it is first needed. */
import type { ConverterPorts, Picture } from '../ui/assets/convert/converter-ports'
import { contentKey } from './content-key'
import { shrinkPicture } from './picture-pixels'
import { TextureEncoders } from './texture-encoders'

/** Loads once. A failed load is forgotten, so the next use tries again. */
function once<Module>(load: () => Promise<Module>): () => Promise<Module> {
  let loading: Promise<Module> | undefined
  return () => {
    loading ??= load().catch(error => {
      loading = undefined
      throw error
    })
    return loading
  }
}

async function fetchProgram(address: string): Promise<ArrayBuffer> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${address} didn't load (${response.status})`)
  return response.arrayBuffer()
}

export const textureEncoders = new TextureEncoders()

export const browserPorts: ConverterPorts = {
  simplifier: once(async () => {
    const { MeshoptSimplifier } = await import('meshoptimizer')
    await MeshoptSimplifier.ready
    return MeshoptSimplifier
  }),
  meshoptDecoder: once(async () => {
    const { MeshoptDecoder } = await import('meshoptimizer')
    await MeshoptDecoder.ready
    return MeshoptDecoder
  }),
  dracoEncoder: once(async () => {
    const { default: create } = await import('draco3dgltf/draco_encoder_gltf_nodejs.js')
    const { default: program } = await import('draco3dgltf/draco_encoder.wasm?url')
    return create({ wasmBinary: await fetchProgram(program) })
  }),
  dracoDecoder: once(async () => {
    const { default: create } = await import('draco3dgltf/draco_decoder_gltf_nodejs.js')
    const { default: program } = await import('draco3dgltf/draco_decoder_gltf.wasm?url')
    return create({ wasmBinary: await fetchProgram(program) })
  }),
  assimp: once(async () => {
    const { default: create } = await import('assimpjs')
    const { default: program } = await import('assimpjs/dist/assimpjs.wasm?url')
    return create({ locateFile: () => program })
  }),
  encodeTexture: (picture, kind, maxSize) => textureEncoders.encode({ picture, kind, maxSize }),
  shrinkPicture: (picture: Picture, maxSize) => shrinkPicture(picture, maxSize),
  contentKey,
}
