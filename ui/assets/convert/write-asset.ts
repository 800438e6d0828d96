/** Writes a converted model as a `.glb`: one mesh for each level, of which the scene shows the first. */
import {
  Document,
  type Material,
  type Texture,
  type TextureInfo,
  WebIO,
} from '@gltf-transform/core'
import { KHRDracoMeshCompression, KHRTextureBasisu } from '@gltf-transform/extensions'
import { assetExtrasKey } from '../../../course/sources/map/custom-assets'
import type { AssetExtras } from '../../../server/asset-extras'
import type { ConvertedMaterial } from './convert-types'
import { boundsOf, type Level } from './mesh-part'
import { findTexture, type ModelTexture, slotsOf } from './model-textures'
import type { SolidMaterial, TextureSlot } from './solid-model'

export type WrittenTexture = ModelTexture & { bytes: Uint8Array; mimeType: string }

/**
 * Materials and looks run in parallel: the same index means the same material, and each part of a
 * level refers to it by that index.
 */
export type AssetFile = {
  levels: Level[]
  materials: SolidMaterial[]
  /** How each is drawn, by the player's choice. */
  looks: ConvertedMaterial[]
  textures: WrittenTexture[]
  extras: Omit<AssetExtras, 'lods'>
}

const alphaModes = { opaque: 'OPAQUE', masked: 'MASK', translucent: 'BLEND' } as const

/** With an encoder the meshes are compressed; without one any program can read them. */
export async function writeAsset(file: AssetFile, dracoEncoder?: object) {
  const document = new Document()
  const buffer = document.createBuffer()
  // Marked as required, since a reader that doesn't know this kind of texture has no other picture
  // to fall back on.
  if (file.textures.some(({ mimeType }) => mimeType === 'image/ktx2')) {
    document.createExtension(KHRTextureBasisu).setRequired(true)
  }
  // Stored before the materials are written, because those look up their textures here by slot and
  // picture.
  const textures = file.textures.map(texture => ({
    ...texture,
    stored: document
      .createTexture(texture.picture.name)
      .setMimeType(texture.mimeType)
      .setImage(texture.bytes as Uint8Array<ArrayBuffer>),
  }))
  const materials = file.materials.map((material, index) =>
    writeMaterial(
      document,
      material,
      file.looks[index]!,
      (slot, picture) => findTexture(textures, slot, picture)?.stored,
    ),
  )

  // A .glb carries its data in a single binary chunk, so all accessors share the one buffer.
  const numbers = (values: Float32Array | Uint32Array, type: 'SCALAR' | 'VEC2' | 'VEC3' | 'VEC4') =>
    document
      .createAccessor()
      .setType(type)
      .setArray(values as Float32Array<ArrayBuffer>)
      .setBuffer(buffer)
  const meshes = file.levels.map((level, index) => {
    const mesh = document.createMesh(`LOD${index}`)
    for (const part of level) {
      const primitive = document
        .createPrimitive()
        .setMaterial(materials[part.material]!)
        .setIndices(numbers(shortened(part.indices, part.positions.length / 3), 'SCALAR'))
        .setAttribute('POSITION', numbers(part.positions, 'VEC3'))
        .setAttribute('NORMAL', numbers(part.normals, 'VEC3'))
      // The place in the list becomes the number of the set, which a texture's uvSet later refers
      // to.
      for (const [set, uvs] of part.uvs.entries()) {
        primitive.setAttribute(`TEXCOORD_${set}`, numbers(uvs, 'VEC2'))
      }
      if (part.colors) primitive.setAttribute('COLOR_0', numbers(part.colors, 'VEC4'))
      mesh.addPrimitive(primitive)
    }
    return mesh
  })
  // Only the first level hangs on a node. The others are in the file as meshes that no scene
  // shows, to be found by their index.
  const node = document.createNode(file.extras.name ?? 'Asset').setMesh(meshes[0]!)
  document.getRoot().setDefaultScene(document.createScene('Asset').addChild(node))
  // These indices hold because the meshes were created in the order of the levels. A level whose
  // parts have 36 and 12 indices counts 16 triangles.
  const lods = file.levels.map((level, mesh) => ({
    mesh,
    triangles: level.reduce((sum, { indices }) => sum + indices.length / 3, 0),
  }))
  document.getRoot().setExtras({ [assetExtrasKey]: { ...file.extras, lods } })

  const io = new WebIO().registerExtensions([KHRDracoMeshCompression, KHRTextureBasisu])
  // The encoder has to be registered before writing, as the meshes are compressed only then. The
  // first level sets the precision for all of them.
  if (dracoEncoder) {
    document
      .createExtension(KHRDracoMeshCompression)
      .setRequired(true)
      .setEncoderOptions({ quantizationBits: { POSITION: positionBits(file.levels[0]!) } })
    io.registerDependencies({ 'draco3d.encoder': dracoEncoder })
  }
  return io.writeBinary(document)
}

/** Places to half a millimetre, which is less than anybody sees of an asset. */
function positionBits(level: Level): number {
  const { min, max } = boundsOf(level)
  const longest = Math.max(...max.map((value, axis) => value - min[axis]!))
  // A length of 10 m has 20,000 steps of half a millimetre, which takes 15 bits. Below about 1 m
  // it stays at 11 bits, also for a level without any extent; above some 131 m the limit of 18
  // makes the steps coarser.
  return Math.min(18, Math.max(11, Math.ceil(Math.log2(longest / 0.0005))))
}

/**
 * Two bytes for each index instead of four where they suffice. The limit keeps 65,535 itself out,
 * which glTF doesn't allow as a 16-bit index. The cast is for the type only: what comes back may
 * be a Uint16Array.
 */
const shortened = (indices: Uint32Array, corners: number) =>
  (corners < 65_535 ? Uint16Array.from(indices) : indices) as Uint32Array

function writeMaterial(
  document: Document,
  material: SolidMaterial,
  look: ConvertedMaterial,
  textureOf: (slot: TextureSlot, picture: ModelTexture['picture']) => Texture | undefined,
): Material {
  // The look decides on name, blending and sides, while the numbers come from the material. What
  // glTF has no field for, such as the shading model, goes along in the extras.
  const { name, blendMode, twoSided, shadingModel, surfaceType } = look
  const written = document
    .createMaterial(name)
    .setBaseColorFactor(material.baseColor as [number, number, number, number])
    .setMetallicFactor(material.metallic)
    .setRoughnessFactor(material.roughness)
    .setEmissiveFactor(material.emissive as [number, number, number])
    .setNormalScale(material.normalScale)
    .setOcclusionStrength(material.occlusionStrength)
    .setAlphaMode(alphaModes[blendMode])
    .setAlphaCutoff(material.alphaCutoff)
    .setDoubleSided(twoSided)
    .setExtras({ [assetExtrasKey]: { blendMode, twoSided, shadingModel, surfaceType } })
  // For each slot, how to set its texture and how to get at the settings of that use. The second
  // is a function because there are no settings until a texture is set.
  const slots: Record<TextureSlot, [(texture: Texture) => void, () => TextureInfo | null]> = {
    baseColor: [
      texture => written.setBaseColorTexture(texture),
      () => written.getBaseColorTextureInfo(),
    ],
    emissive: [
      texture => written.setEmissiveTexture(texture),
      () => written.getEmissiveTextureInfo(),
    ],
    normal: [texture => written.setNormalTexture(texture), () => written.getNormalTextureInfo()],
    metallicRoughness: [
      texture => written.setMetallicRoughnessTexture(texture),
      () => written.getMetallicRoughnessTextureInfo(),
    ],
    occlusion: [
      texture => written.setOcclusionTexture(texture),
      () => written.getOcclusionTextureInfo(),
    ],
  }
  for (const [slot, { picture, uvSet, wrapS, wrapT }] of slotsOf(material)) {
    const texture = textureOf(slot, picture)
    // A picture that wasn't written leaves its slot empty, and the material keeps its plain
    // factors.
    if (!texture) continue
    const [set, infoOf] = slots[slot]
    // Has to come before the settings are asked for, which would be null otherwise.
    set(texture)
    infoOf()?.setTexCoord(uvSet).setWrapS(wrapS).setWrapT(wrapT)
  }
  return written
}
