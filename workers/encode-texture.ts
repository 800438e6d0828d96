/** Packs pictures for graphics hardware. The first message brings the line to the converter. */
import { BrowserBasisEncoder } from 'ktx2-encoder'
import type { EncodedTexture, Picture, TextureKind } from '../ui/assets/convert/converter-ports'
import { readTexturePixels } from './picture-pixels'

export type TextureJob = { picture: Picture; kind: TextureKind; maxSize: number }
export type TextureReply = EncodedTexture | { error: string }

const settings = {
  color: { isUASTC: false, qualityLevel: 160, isPerceptual: true, isSetKTX2SRGBTransferFunc: true },
  normal: { isUASTC: true, needSupercompression: true, isNormalMap: true },
  data: { isUASTC: true, needSupercompression: true },
}

/** The codec's memory grows with the pictures and never shrinks, so an idle one is given up. */
let codec: BrowserBasisEncoder | undefined
let rest: ReturnType<typeof setTimeout> | undefined

self.onmessage = ({ ports: [converter] }: MessageEvent) => {
  converter!.onmessage = async ({ data }: MessageEvent<TextureJob>) => {
    clearTimeout(rest)
    const reply = await encode(data).catch(
      (error: unknown): TextureReply => ({
        error: error instanceof Error ? error.message : String(error),
      }),
    )
    converter!.postMessage(reply)
    rest = setTimeout(() => {
      codec = undefined
    }, 20_000)
  }
}

async function encode({ picture, kind, maxSize }: TextureJob): Promise<TextureReply> {
  const pixels = await readTexturePixels(picture, maxSize)
  codec ??= new BrowserBasisEncoder()
  const data = await codec.encode(picture.bytes, {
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
