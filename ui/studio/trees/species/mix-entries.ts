/** Changes of a tree mix, species by species. Entries keep the order of the catalog. */
import {
  entryVariants,
  formatTreeMix,
  type TreeMixEntry,
  type VariantShare,
} from '../../../../course/catalogs/trees/tree-mix'
import {
  type VegetationSpecies,
  vegetationCatalog,
} from '../../../../course/catalogs/trees/vegetation-catalog'

type TreeMix = readonly TreeMixEntry[]

/** Without an entry, the species leaves the mix. */
export function withEntry(
  mix: TreeMix,
  species: string,
  entry: TreeMixEntry | null,
): TreeMixEntry[] {
  const byId = new Map(mix.map(one => [one.species, one]))
  if (entry) byId.set(species, entry)
  else byId.delete(species)
  return vegetationCatalog.flatMap(({ id }) => byId.get(id) ?? [])
}

/** A list of the meshes that are used anyway is none. */
function withVariants(
  species: VegetationSpecies,
  entry: TreeMixEntry,
  variants: readonly VariantShare[],
): TreeMixEntry | null {
  if (variants.length === 0) return null
  const { variants: _, ...plain } = entry
  const usual = entryVariants(species, plain)
  const isUsual =
    variants.length === usual.length &&
    usual.every(({ id }) => variants.some(variant => variant.id === id && variant.weight === 1))
  return isUsual
    ? plain
    : { ...plain, variants: [...variants].sort((a, b) => (a.id < b.id ? -1 : 1)) }
}

export function toggleVariant(
  species: VegetationSpecies,
  entry: TreeMixEntry | undefined,
  id: string,
): TreeMixEntry | null {
  if (!entry) return { species: species.id, weight: 1, variants: [{ id, weight: 1 }] }
  const used = entryVariants(species, entry)
  const others = used.filter(variant => variant.id !== id)
  return withVariants(
    species,
    entry,
    others.length < used.length ? others : [...used, { id, weight: 1 }],
  )
}

export const weighVariant = (
  species: VegetationSpecies,
  entry: TreeMixEntry,
  id: string,
  weight: number,
): TreeMixEntry | null =>
  withVariants(
    species,
    entry,
    entryVariants(species, entry).map(variant =>
      variant.id === id ? { ...variant, weight } : variant,
    ),
  )

/** The same text for the same shares, in whatever order they come. */
export const mixText = (mix: readonly Readonly<TreeMixEntry>[] | null | undefined) =>
  mix ? formatTreeMix(withEntry([...mix], '', null)) : undefined
