/**
 * Every kind of vegetation that the game can place, with its meshes.
 *
 * The order of the rows is stored data: a tree tile names a species by its row
 * number, from 1. A change of order would turn every stored tree into another.
 */
export type VegetationKind = 'tree' | 'shrub' | 'plant'

export interface SpeciesVariant {
  /** The game's mesh name. */
  id: string
  label: string
  sapling: boolean
}

export interface VegetationSpecies {
  id: string
  label: string
  kind: VegetationKind
  hasMature: boolean
  hasSaplings: boolean
  variants: readonly SpeciesVariant[]
}

type CatalogRow = [id: string, meshLabels?: string[], meshStem?: string]

const meshes = (series: string, letters: string) => [...letters].map(letter => series + letter)

/** Most species have the meshes "01 A" to "01 D", named after the species. */
const rows: CatalogRow[] = [
  ['Plant_Bilberry'],
  ['Plant_Bulrush', meshes('01 ', 'ABCDEF'), 'Plant_Common_Bulrush'],
  ['Plant_Dry_Common_Reeds', meshes('', 'ABCD'), 'Plant_Dry_Common_Reed'],
  ['Plant_Stinging_Nettle', meshes('01 ', 'ABCDEF')],
  ['Shrub_Beach_Rose'],
  ['Shrub_European_Spindle'],
  ['Shrub_Greasewood'],
  ['Shrub_Heather', meshes('01 ', 'ABCDEF')],
  ['Shrub_Huckleberry_Oak'],
  ['Tree_Aerva'],
  ['Tree_Agave'],
  ['Tree_Aleppo_Pine'],
  ['Tree_American_Beech'],
  ['Tree_American_Elm'],
  ['Tree_Bald_Cypress', meshes('01 ', 'ABCDEFG')],
  ['Tree_Balsam_Poplar'],
  ['Tree_Baltic_Pine', [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_Bigleaf_Maple'],
  ['Tree_Black_Alder'],
  ['Tree_Black_Poplar'],
  ['Tree_Bur_Oak'],
  ['Tree_Calotropis'],
  ['Tree_Coast_Live_Oak'],
  ['Tree_Coconut_Palm'],
  ['Tree_Common_Hazel'],
  ['Tree_Cork_Oak'],
  ['Tree_Cryptomeria'],
  ['Tree_Date_Palm'],
  ['Tree_Dead_Pine', meshes('', 'ABCDE')],
  ['Tree_Deadshrub'],
  ['Tree_Desertgrass'],
  ['Tree_Douglas_Fir'],
  ['Tree_Eastern_Cottonwood', meshes('01 ', 'BCD')],
  ['Tree_Eastern_Hemlock'],
  ['Tree_Eastern_Red_Cedar'],
  ['Tree_Eastern_White_Pine'],
  ['Tree_Elder'],
  ['Tree_Engelmann_Spruce'],
  ['Tree_English_Oak', meshes('Forest 01 ', 'ABCD')],
  ['Tree_Eucalyptus'],
  ['Tree_European_Aspen', [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_European_Beech', [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_Giant_Bamboo'],
  ['Tree_Ginkgo'],
  ['Tree_Goat_Willow'],
  ['Tree_Hornbeam'],
  ['Tree_Horse_Chestnut'],
  ['Tree_Italian_Cypress'],
  ['Tree_Italian_Stone_Pine'],
  ['Tree_Japanese_Black_Pine'],
  ['Tree_Japanese_Cypress', meshes('01 ', 'ABCDEFG')],
  ['Tree_Japanese_Medlar'],
  ['Tree_Japanese_Red_Pine'],
  ['Tree_Joshua_Tree'],
  ['Tree_Live_Oak'],
  ['Tree_Loblolly_Pine'],
  ['Tree_Lodgepole_Pine'],
  ['Tree_Mesquite'],
  ['Tree_Monterey_Cypress', meshes('01 ', 'ABCDEFG')],
  ['Tree_Monterey_Pine'],
  ['Tree_Norway_Maple', [...meshes('Forest 01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_Norway_Spruce'],
  ['Tree_Paper_Birch'],
  ['Tree_Ponderosa_Pine'],
  ['Tree_Pricklypear', meshes('01 ', 'AB')],
  ['Tree_Quaking_Aspen'],
  ['Tree_Rabbitbrush'],
  ['Tree_Red_Alder'],
  ['Tree_Red_Maple'],
  ['Tree_Red_Oak'],
  ['Tree_Rowan', meshes('Sapling 01 ', 'ABCD')],
  ['Tree_Royal_Palm'],
  ['Tree_Saguaro', meshes('01 ', 'ABC')],
  ['Tree_Saltbush'],
  ['Tree_Silver_Birch'],
  ['Tree_Silver_Maple'],
  ['Tree_Subalpine_Fir'],
  ['Tree_Sugar_Maple'],
  ['Tree_Sweetgum'],
  ['Tree_Sycamore'],
  ['Tree_Torrey_Pine'],
  ['Tree_Weeping_Willow'],
  ['Tree_Western_Hemlock'],
  ['Tree_Western_Red_Cedar', meshes('01 ', 'ABCDEFG')],
  ['Tree_White_Barbel_Palm'],
  ['Tree_White_Willow'],
  ['Tree_Windmill_Palm'],
  ['Tree_Yoshino_Cherry'],
  ['Tree_Yucca'],
]

const kinds: Record<string, { kind: VegetationKind; suffix: string }> = {
  Tree: { kind: 'tree', suffix: '' },
  Shrub: { kind: 'shrub', suffix: ' (shrub)' },
  Plant: { kind: 'plant', suffix: ' (plant)' },
}

export const vegetationCatalog: readonly VegetationSpecies[] = rows.map(
  ([id, meshLabels = meshes('01 ', 'ABCD'), meshStem = id]) => {
    const [prefix, ...words] = id.split('_')
    const { kind, suffix } = kinds[prefix!]!
    const variants = meshLabels.map(label => ({
      id: `${meshStem}_${label.replaceAll(' ', '_')}`,
      label,
      sapling: label.startsWith('Sapling'),
    }))
    return {
      id,
      label: words.join(' ') + suffix,
      kind,
      hasMature: variants.some(variant => !variant.sapling),
      hasSaplings: variants.some(variant => variant.sapling),
      variants,
    }
  },
)

export const speciesById: ReadonlyMap<string, VegetationSpecies> = new Map(
  vegetationCatalog.map(species => [species.id, species]),
)

/** The species' name without its kind; an unknown id stands for itself. */
export function speciesLabel(id: string | null | undefined): string {
  if (!id) return ''
  const label = speciesById.get(id)?.label ?? id
  return label.replace(/\s*\((?:tree|shrub|plant)\)\s*$/i, '')
}

/** The choices where one species is set for a tree or a tree area. */
export const speciesOptions: readonly { id: string; label: string }[] = vegetationCatalog
  .filter(species => species.kind !== 'plant')
  .map(({ id, label }) => ({ id, label }))
  .sort((a, b) => speciesLabel(a.id).localeCompare(speciesLabel(b.id)))
