/** Reads, writes and draws from tree mixes. */
import type { MixShare } from './regional-planting-mixes'
import { speciesById, type VegetationSpecies, vegetationCatalog } from './vegetation-catalog'

/**
 * A mix as course looks, tree areas and map tags keep it:
 * "mix:Tree_Red_Oak=2;Tree_Bur_Oak{Tree_Bur_Oak_01_A}". Readers also take
 * "family:oak,maple" for every tree and shrub whose id holds one of the words.
 */
export type TreeMixText = string

export interface VariantShare {
  id: string
  weight: number
}

export interface TreeMixEntry extends MixShare {
  /** The meshes to use; all mature ones when absent. */
  variants?: VariantShare[]
}

const mixPiece = /^\s*([A-Za-z0-9_]+)\s*(?:=\s*([\d.]+)\s*)?(?:\{([^}]*)\}\s*)?$/
const variantPiece = /^\s*([A-Za-z0-9_]+)\s*(?:=\s*([\d.]+)\s*)?$/

/** The entries that can be read from the text; none for any other text. */
export function parseTreeMix(text: TreeMixText | null | undefined): TreeMixEntry[] {
  const trimmed = text?.trim() ?? ''
  if (trimmed.startsWith('mix:')) {
    const body = trimmed.slice('mix:'.length)
    return body.split(/[{;]/.test(body) ? ';' : ',').flatMap(readEntry)
  }
  if (trimmed.startsWith('family:')) {
    const words = familyWords(trimmed).map(word => word.toLowerCase())
    return vegetationCatalog
      .filter(({ id, kind }) => {
        const name = id.toLowerCase()
        return kind !== 'plant' && words.some(word => name.includes(word))
      })
      .map(({ id }) => ({ species: id, weight: 1 }))
  }
  return []
}

/** The words of a "family:" text, trimmed; none for any other text. */
export function familyWords(text: string): string[] {
  if (!text.startsWith('family:')) return []
  return text
    .slice('family:'.length)
    .split(',')
    .map(word => word.trim())
    .filter(word => word !== '')
}

function readEntry(piece: string): TreeMixEntry[] {
  const [, id, weight, inBraces] = mixPiece.exec(piece) ?? []
  const species = id && speciesById.get(id)
  if (!species) return []
  const entry: TreeMixEntry = { species: species.id, weight: readWeight(weight) }
  const variants = (inBraces ?? '').split(',').flatMap(variant => {
    const [, mesh, share] = variantPiece.exec(variant) ?? []
    const known = mesh && species.variants.some(({ id }) => id === mesh)
    return known ? [{ id: mesh, weight: readWeight(share) }] : []
  })
  if (variants.length > 0) entry.variants = variants
  return [entry]
}

function readWeight(digits: string | undefined): number {
  const weight = Number.parseFloat(digits ?? '')
  return Number.isFinite(weight) ? weight : 1
}

/** Nothing for an empty mix, so that callers can leave the value out. */
export function formatTreeMix(
  entries: readonly Readonly<TreeMixEntry>[] | null | undefined,
): TreeMixText | undefined {
  if (!entries?.length) return undefined
  const pieces = entries.map(({ species, weight, variants }) => {
    const meshes = variants?.length
      ? `{${variants.map(variant => withWeight(variant.id, variant.weight)).join(',')}}`
      : ''
    return withWeight(species, weight) + meshes
  })
  return `mix:${pieces.join(';')}`
}

const withWeight = (id: string, weight: number) =>
  weight === 1 ? id : `${id}=${formatMixWeight(weight)}`

export function formatMixWeight(weight: number): string {
  return Number.isFinite(weight) ? String(Math.round(weight * 100) / 100) : '1'
}

/** The meshes that an entry draws from: its own, else the mature ones, else all. */
export function entryVariants(
  species: VegetationSpecies,
  entry: Readonly<TreeMixEntry>,
): VariantShare[] {
  if (entry.variants?.length) return entry.variants
  return species.variants
    .filter(variant => !variant.sapling || !species.hasMature)
    .map(({ id }) => ({ id, weight: 1 }))
}

/** Draws by weight, in list order; the fraction lies in [0, 1). */
export function pickWeighted(
  entries: readonly Readonly<MixShare>[],
  fraction: number,
): string | undefined {
  let total = 0
  let last: string | undefined
  for (const { species, weight } of entries) {
    if (!(weight > 0)) continue
    total += weight
    last = species
  }
  let target = fraction * total
  for (const { species, weight } of entries) {
    if (!(weight > 0)) continue
    target -= weight
    if (target < 0) return species
  }
  return last
}
