/** The compressed pictures of an asset, kept within its budget. */
import { customAssetLimits } from '../../../course/sources/map/custom-assets'
import type { ConverterPorts, TextureKind } from './converter-ports'
import { reuseOrMake } from './reuse-or-make'
import type { NamedPicture, SlotTexture, SolidMaterial, TextureSlot } from './solid-model'

const kindOfSlot: Record<TextureSlot, TextureKind> = {
  baseColor: 'color',
  emissive: 'color',
  normal: 'normal',
  metallicRoughness: 'data',
  occlusion: 'data',
}

const previewSize = 512

/** A picture that is packed one way. Materials and slots share it. */
export type ModelTexture = { picture: NamedPicture; kind: TextureKind }

export const slotsOf = ({ textures }: SolidMaterial) =>
  Object.entries(textures) as [TextureSlot, SlotTexture][]

export function listTextures(materials: SolidMaterial[]): ModelTexture[] {
  const textures: ModelTexture[] = []
  for (const [slot, { picture }] of materials.flatMap(slotsOf)) {
    if (!findTexture(textures, slot, picture)) textures.push({ picture, kind: kindOfSlot[slot] })
  }
  return textures
}

export const findTexture = <Texture extends ModelTexture>(
  textures: Texture[],
  slot: TextureSlot,
  picture: NamedPicture,
) => textures.find(one => one.picture === picture && one.kind === kindOfSlot[slot])

export async function encodeTextures(
  textures: ModelTexture[],
  ports: ConverterPorts,
  onEncoded: (count: number) => void,
) {
  const { maxTextureBytes, maxTextureSize } = customAssetLimits
  const encode = ({ picture, kind }: ModelTexture, maxSize: number) =>
    reuseOrMake(ports, picture.bytes, `${kind} ${maxSize}`, () =>
      ports.encodeTexture(picture, kind, maxSize),
    )
  let done = 0
  const encoded = await Promise.all(
    textures.map(async texture => {
      const made = await encode(texture, maxTextureSize)
      onEncoded(++done)
      return { ...texture, made }
    }),
  )
  const bytesOf = () => encoded.reduce((sum, { made }) => sum + made.data.length, 0)
  const notes: string[] = []
  while (bytesOf() > maxTextureBytes) {
    const largest = encoded.reduce((a, b) => (b.made.data.length > a.made.data.length ? b : a))
    const { width, height } = largest.made
    largest.made = await encode(largest, Math.max(width, height) / 2)
    const size = `${largest.made.width} × ${largest.made.height} pixels`
    notes.push(`${largest.picture.name} was made smaller, to ${size}: the textures were too large.`)
  }
  return { encoded, notes: notes.slice(-1), bytes: bytesOf() }
}

export const shrinkTextures = (textures: ModelTexture[], ports: ConverterPorts) =>
  Promise.all(
    textures.map(async texture => {
      const { picture } = texture
      const made = await reuseOrMake(ports, picture.bytes, 'preview', () =>
        ports.shrinkPicture(picture, previewSize),
      )
      return { ...texture, made }
    }),
  )
