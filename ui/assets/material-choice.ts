/** The player's choices for a model, and whether a conversion was made with them. */
import type { CollisionSurface } from '../../course/sources/map/custom-assets'
import type {
  ConvertedMaterial,
  ConvertResult,
  MaterialChoice,
  ModelFile,
} from './convert/convert-types'

export type MaterialChoices = Record<string, MaterialChoice>

/** What a player would have to choose to get the material as it is. */
export const materialChoiceOf = (material: ConvertedMaterial): MaterialChoice => ({
  blendMode: material.blendMode,
  twoSided: material.twoSided,
  shadingModel: material.shadingModel,
  surfaceType: material.ownSurface ? material.surfaceType : null,
})

export const sameMaterialChoice = (a: MaterialChoice, b: MaterialChoice) =>
  a.blendMode === b.blendMode &&
  a.twoSided === b.twoSided &&
  a.shadingModel === b.shadingModel &&
  (a.surfaceType ?? null) === (b.surfaceType ?? null)

export type ImportChoices = {
  files: ModelFile[]
  scale: number
  /** Null until the player chooses one or a conversion has. */
  surface: CollisionSurface | null
  materials: MaterialChoices
}

export function isStale(
  result: ConvertResult,
  asked: Pick<ImportChoices, 'files' | 'scale'>,
  now: ImportChoices,
): boolean {
  if (asked.files !== now.files || asked.scale !== now.scale) return true
  if (now.surface !== null && now.surface !== result.surfaceType) return true
  return Object.entries(now.materials).some(([name, choice]) => {
    const material = result.materials.find(one => one.name === name)
    return !material || !sameMaterialChoice(choice, materialChoiceOf(material))
  })
}
