/** Reads a document's materials as plainly lit ones, which is how the game draws. */
import type { Material, Texture, TextureInfo } from '@gltf-transform/core'
import type {
  PBRSpecularGlossiness,
  Transform as TextureTransform,
} from '@gltf-transform/extensions'
import {
  blendModes,
  collisionMaterialOf,
  shadingModels,
} from '../../../course/sources/map/custom-assets'
import type { MaterialChoice } from './convert-types'
import { gameExtrasOf } from './game-extras'
import { baseNameOf } from './picked-files'
import { readPicture } from './read-picture'
import type { NamedPicture, SlotTexture, SolidMaterial, TextureSlot } from './solid-model'

/** How the corners' own numbers become those that a picture is laid by. */
export type UvLayout = { set: number; transform: TextureTransform | null }

/**
 * A texture's uvSet is a place in uvLayouts, so whoever reads a mesh must build its uvs in that
 * same order.
 */
export type GatheredMaterial = { material: SolidMaterial; uvLayouts: UvLayout[] }

/** Effects beyond plain light. What the game leaves out of them is said. */
const leftOut: Record<string, string> = {
  KHR_materials_transmission: 'clear glass',
  KHR_materials_clearcoat: 'clear coat',
  KHR_materials_sheen: 'sheen',
  KHR_materials_iridescence: 'iridescence',
  KHR_materials_anisotropy: 'brushed metal',
}

/**
 * Collects materials as the meshes name them: placeOf reads each one on its first mention and
 * gives the same place from then on. The list, the notes and the refusals grow with these calls,
 * so they are complete only after the last mesh.
 */
export class MaterialGatherer {
  readonly gathered: GatheredMaterial[] = []
  readonly notes = new Set<string>()
  readonly refusals: string[] = []
  /**
   * Null is a key as well, so all surfaces without a material share one plain entry.
   */
  readonly #places = new Map<Material | null, number>()
  /**
   * Null marks a picture that can't be used, so that it is neither read nor reported again.
   */
  readonly #pictures = new Map<Texture, NamedPicture | null>()

  /** The place of the material among those of the model. */
  placeOf(material: Material | null): number {
    const known = this.#places.get(material)
    if (known !== undefined) return known
    // The material is read before it is pushed, so the search for a free name sees only those
    // before it. A push returns the new length, hence the 1 taken off.
    const place = this.gathered.push(this.#gather(material)) - 1
    this.#places.set(material, place)
    return place
  }

  #gather(material: Material | null): GatheredMaterial {
    const uvLayouts: UvLayout[] = []
    const gloss = material?.getExtension<PBRSpecularGlossiness>(
      'KHR_materials_pbrSpecularGlossiness',
    )
    const textures: SolidMaterial['textures'] = {}
    // A slot without a usable picture stays absent, and leaves no layout behind in uvLayouts.
    const add = (slot: TextureSlot, texture?: Texture | null, info?: TextureInfo | null) => {
      const laid = this.#slotTexture(texture, info, uvLayouts)
      if (laid) textures[slot] = laid
    }
    // A glossy material brings its own colour and picture, which replace the usual ones. It has no
    // metallic picture here: metallic becomes 0 below, and a glossiness of 0.3 becomes a roughness
    // of 0.7.
    if (gloss) add('baseColor', gloss.getDiffuseTexture(), gloss.getDiffuseTextureInfo())
    else {
      add('baseColor', material?.getBaseColorTexture(), material?.getBaseColorTextureInfo())
      add(
        'metallicRoughness',
        material?.getMetallicRoughnessTexture(),
        material?.getMetallicRoughnessTextureInfo(),
      )
    }
    add('normal', material?.getNormalTexture(), material?.getNormalTextureInfo())
    add('occlusion', material?.getOcclusionTexture(), material?.getOcclusionTextureInfo())
    add('emissive', material?.getEmissiveTexture(), material?.getEmissiveTextureInfo())

    // Blank names count as none, so two unnamed materials become "Material" and "Material 2".
    const name = this.#freeName(material?.getName().trim() || 'Material')
    for (const { extensionName } of material?.listExtensions() ?? []) {
      const effect = leftOut[extensionName]
      // The notes are a set, so an effect is told once however many materials have it.
      if (effect) this.notes.add(`The game draws no ${effect}, so it is left out.`)
    }
    return {
      uvLayouts,
      material: {
        name,
        baseColor: (
          gloss?.getDiffuseFactor() ??
          material?.getBaseColorFactor() ?? [1, 1, 1, 1]
        ).map(value => share(value, 1)),
        metallic: gloss || !material ? 0 : share(material.getMetallicFactor(), 0),
        roughness: share(
          gloss ? 1 - gloss.getGlossinessFactor() : material?.getRoughnessFactor(),
          1,
        ),
        emissive: (material?.getEmissiveFactor() ?? [0, 0, 0]).map(value => share(value, 0)),
        normalScale: numberOr(1, material?.getNormalScale()),
        occlusionStrength: share(material?.getOcclusionStrength(), 1),
        alphaCutoff: Math.max(0, numberOr(0.5, material?.getAlphaCutoff())),
        textures,
        choice: choiceOf(material),
      },
    }
  }

  /** Choices are kept by the material's name, so no two may share one. */
  #freeName(wanted: string): string {
    const isTaken = (name: string) => this.gathered.some(({ material }) => material.name === name)
    // A second "Wood" becomes "Wood 2". If some material already has that name, the count goes on
    // to "Wood 3".
    for (let count = 1; ; count++) {
      const name = count === 1 ? wanted : `${wanted} ${count}`
      if (!isTaken(name)) return name
    }
  }

  #slotTexture(
    texture: Texture | null | undefined,
    info: TextureInfo | null | undefined,
    uvLayouts: UvLayout[],
  ): SlotTexture | undefined {
    const picture = texture && this.#pictureOf(texture)
    if (!picture || !info) return undefined
    const transform = info.getExtension<TextureTransform>('KHR_texture_transform')
    // The transform may name a coordinate set of its own, which then counts instead of the
    // texture's.
    const layout = { set: transform?.getTexCoord() ?? info.getTexCoord(), transform }
    // Pictures laid alike share one set of coordinates, so a mesh carries no copies of them.
    let uvSet = uvLayouts.findIndex(one => isSameLayout(one, layout))
    if (uvSet < 0) uvSet = uvLayouts.push(layout) - 1
    return { picture, uvSet, wrapS: info.getWrapS(), wrapT: info.getWrapT() }
  }

  /** Modelling programs write a picture once for each material that has it. */
  #sameAsBefore(picture: NamedPicture): NamedPicture {
    // Lengths are compared first, since going through the bytes of each picture is slow. Unusable
    // pictures are null and never match.
    const before = [...this.#pictures.values()].find(
      one =>
        one?.bytes.length === picture.bytes.length &&
        one.bytes.every((byte, at) => byte === picture.bytes[at]),
    )
    // The earlier record itself is returned, with its name, so that both textures point to one
    // object.
    return before ?? picture
  }

  /** One record for each picture, since it is encoded once however often it is used. */
  #pictureOf(texture: Texture): NamedPicture | null {
    // Undefined means not yet read, while null means read and found unusable.
    const known = this.#pictures.get(texture)
    if (known !== undefined) return known
    const name = texture.getName() || baseNameOf(texture.getURI()) || 'a picture'
    const bytes = texture.getImage()
    // Missing ones are empty, and were spoken of when the files were read.
    const read = bytes?.length && readPicture({ bytes, mimeType: texture.getMimeType() })
    const picture = typeof read === 'object' ? this.#sameAsBefore({ name, ...read }) : null
    // A compressed picture is put among the refusals, an unreadable one only among the notes.
    // Neither throws, so the reading goes on and gathers what else there is to say.
    if (read === 'compressed') {
      this.refusals.push(`${name} is a KTX2 picture. Export the model with PNG or JPEG pictures.`)
    } else if (read === 'unreadable') {
      this.notes.add(`${name} can't be read as a picture, so the model is drawn without it.`)
    }
    this.#pictures.set(texture, picture)
    return picture
  }
}

/**
 * Text, NaN and infinity all give the usual value.
 */
const numberOr = (usual: number, value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : usual

/** Files of all kinds bring values that no glTF may have, such as a roughness of -2. */
const share = (value: unknown, usual: number) => Math.min(1, Math.max(0, numberOr(usual, value)))

function isSameLayout(a: UvLayout, b: UvLayout): boolean {
  // As text, set 0 without a transform is "0,,,", and with one that changes nothing "0,0,0,0,1,1".
  // These count as two layouts, though they lay a picture alike.
  const shapeOf = ({ set, transform }: UvLayout) =>
    String([set, transform?.getOffset(), transform?.getRotation(), transform?.getScale()])
  return shapeOf(a) === shapeOf(b)
}

/**
 * The game's own words come first, then what glTF says, then a default. Each call makes a new
 * object, whose surfaceType the gathering of meshes may still fill in while it is null.
 */
function choiceOf(material: Material | null): MaterialChoice {
  const { blendMode, twoSided, shadingModel, surfaceType } = gameExtrasOf(material)
  const byAlpha = { OPAQUE: 'opaque', MASK: 'masked', BLEND: 'translucent' } as const
  return {
    blendMode: keyOf(blendModes, blendMode) ?? byAlpha[material?.getAlphaMode() ?? 'OPAQUE'],
    twoSided: typeof twoSided === 'boolean' ? twoSided : (material?.getDoubleSided() ?? false),
    shadingModel: keyOf(shadingModels, shadingModel) ?? 'defaultLit',
    surfaceType: collisionMaterialOf(surfaceType) ?? null,
  }
}

/**
 * Only the table's own keys count, so a word such as "toString" is not taken for one.
 */
const keyOf = <Table extends object>(table: Table, value: unknown) =>
  typeof value === 'string' && Object.hasOwn(table, value) ? (value as keyof Table) : undefined

/**
 * Scales, then turns, then moves, as KHR_texture_transform defines it. A quarter turn takes (1, 0)
 * to (0, -1). Without a transform the given array itself comes back, not a copy.
 */
export function layOut(uvs: Float32Array, transform: TextureTransform | null): Float32Array {
  if (!transform) return uvs
  const [scaleU, scaleV] = transform.getScale()
  const [offsetU, offsetV] = transform.getOffset()
  const [cos, sin] = [Math.cos(transform.getRotation()), Math.sin(transform.getRotation())]
  const laid = new Float32Array(uvs.length)
  for (let at = 0; at < uvs.length; at += 2) {
    const [u, v] = [uvs[at]! * scaleU, uvs[at + 1]! * scaleV]
    laid[at] = offsetU + cos * u + sin * v
    laid[at + 1] = offsetV - sin * u + cos * v
  }
  return laid
}
