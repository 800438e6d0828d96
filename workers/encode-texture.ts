/** Packs pictures for graphics hardware, one at a time. It takes seconds for each. */
import { encodeToKTX2 } from 'ktx2-encoder'
import type { EncodedTexture, Picture, TextureKind } from '../ui/assets/convert/converter-ports'
import { readTexturePixels } from './picture-pixels'

export type TextureJob = { picture: Picture; kind: TextureKind; maxSize: number }
export type TextureReply = EncodedTexture | { error: string }

const settings = {
  color: { isUASTC: false, qualityLevel: 160, isPerceptual: true, isSetKTX2SRGBTransferFunc: true },
  normal: { isUASTC: true, needSupercompression: true, isNormalMap: true },
  data: { isUASTC: true, needSupercompression: true },
}

self.onmessage = async ({ data }: MessageEvent<TextureJob>) => {
  const reply = await encode(data).catch(
    (error: unknown): TextureReply => ({
      error: error instanceof Error ? error.message : String(error),
    }),
  )
  self.postMessage(reply)
}

async function encode({ picture, kind, maxSize }: TextureJob): Promise<TextureReply> {
  const pixels = await readTexturePixels(picture, maxSize)
  const data = await encodeToKTX2(picture.bytes, {
    isPerceptual: false,
    isSetKTX2SRGBTransferFunc: false,
    needSupercompression: false,
    ...settings[kind],
    enableDebug: false,
    generateMipmap: true,
    compressionLevel: 2,
    imageDecoder: async () => pixels,
  })
  return { data, width: pixels.width, height: pixels.height }
}
