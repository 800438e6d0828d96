/**
 * Every kind of vegetation that the game can place, with its meshes.
 *
 * The order of the rows is stored data: a tree tile names a species by its row
 * number, from 1. A change of order would turn every stored tree into another.
 */
export type VegetationKind = 'tree' | 'shrub' | 'plant'

/** Least and greatest height in metres. */
export type HeightRange = readonly [minimum: number, maximum: number]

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
  heightsM: HeightRange
  hasMature: boolean
  hasSaplings: boolean
  variants: readonly SpeciesVariant[]
}

type CatalogRow = [id: string, heightsM: HeightRange, meshLabels?: string[], meshStem?: string]

const meshes = (series: string, letters: string) => [...letters].map(letter => series + letter)

/** Most species have the meshes "01 A" to "01 D", named after the species. */
const rows: CatalogRow[] = [
  ['Plant_Bilberry', [0.1, 0.6]],
  ['Plant_Bulrush', [0.5, 3], meshes('01 ', 'ABCDEF'), 'Plant_Common_Bulrush'],
  ['Plant_Dry_Common_Reeds', [1, 4], meshes('', 'ABCD'), 'Plant_Dry_Common_Reed'],
  ['Plant_Stinging_Nettle', [0.3, 2], meshes('01 ', 'ABCDEF')],
  ['Shrub_Beach_Rose', [0.5, 2]],
  ['Shrub_European_Spindle', [1, 6]],
  ['Shrub_Greasewood', [0.5, 3]],
  ['Shrub_Heather', [0.1, 0.8], meshes('01 ', 'ABCDEF')],
  ['Shrub_Huckleberry_Oak', [0.5, 3]],
  ['Tree_Aerva', [0.3, 1.5]],
  ['Tree_Agave', [0.3, 2]],
  ['Tree_Aleppo_Pine', [5, 25]],
  ['Tree_American_Beech', [8, 35]],
  ['Tree_American_Elm', [10, 35]],
  ['Tree_Bald_Cypress', [10, 40], meshes('01 ', 'ABCDEFG')],
  ['Tree_Balsam_Poplar', [10, 30]],
  ['Tree_Baltic_Pine', [8, 35], [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_Bigleaf_Maple', [8, 35]],
  ['Tree_Black_Alder', [6, 25]],
  ['Tree_Black_Poplar', [10, 35]],
  ['Tree_Bur_Oak', [8, 30]],
  ['Tree_Calotropis', [1, 6]],
  ['Tree_Coast_Live_Oak', [5, 25]],
  ['Tree_Coconut_Palm', [6, 30]],
  ['Tree_Common_Hazel', [2, 8]],
  ['Tree_Cork_Oak', [5, 20]],
  ['Tree_Cryptomeria', [10, 50]],
  ['Tree_Date_Palm', [5, 25]],
  ['Tree_Dead_Pine', [5, 30], meshes('', 'ABCDE')],
  ['Tree_Deadshrub', [0.3, 1.5]],
  ['Tree_Desertgrass', [0.1, 1]],
  ['Tree_Douglas_Fir', [10, 70]],
  ['Tree_Eastern_Cottonwood', [10, 40], meshes('01 ', 'BCD')],
  ['Tree_Eastern_Hemlock', [8, 40]],
  ['Tree_Eastern_Red_Cedar', [3, 20]],
  ['Tree_Eastern_White_Pine', [10, 50]],
  ['Tree_Elder', [2, 8]],
  ['Tree_Engelmann_Spruce', [10, 45]],
  ['Tree_English_Oak', [8, 40], meshes('Forest 01 ', 'ABCD')],
  ['Tree_Eucalyptus', [8, 50]],
  ['Tree_European_Aspen', [6, 30], [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_European_Beech', [10, 40], [...meshes('01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')]],
  ['Tree_Giant_Bamboo', [5, 30]],
  ['Tree_Ginkgo', [8, 35]],
  ['Tree_Goat_Willow', [3, 12]],
  ['Tree_Hornbeam', [6, 25]],
  ['Tree_Horse_Chestnut', [8, 35]],
  ['Tree_Italian_Cypress', [8, 35]],
  ['Tree_Italian_Stone_Pine', [6, 25]],
  ['Tree_Japanese_Black_Pine', [6, 30]],
  ['Tree_Japanese_Cypress', [10, 40], meshes('01 ', 'ABCDEFG')],
  ['Tree_Japanese_Medlar', [3, 10]],
  ['Tree_Japanese_Red_Pine', [8, 35]],
  ['Tree_Joshua_Tree', [3, 15]],
  ['Tree_Live_Oak', [5, 25]],
  ['Tree_Loblolly_Pine', [10, 35]],
  ['Tree_Lodgepole_Pine', [6, 35]],
  ['Tree_Mesquite', [3, 12]],
  ['Tree_Monterey_Cypress', [6, 30], meshes('01 ', 'ABCDEFG')],
  ['Tree_Monterey_Pine', [10, 40]],
  [
    'Tree_Norway_Maple',
    [8, 30],
    [...meshes('Forest 01 ', 'ABCD'), ...meshes('Sapling 01 ', 'ABCD')],
  ],
  ['Tree_Norway_Spruce', [10, 50]],
  ['Tree_Paper_Birch', [6, 25]],
  ['Tree_Ponderosa_Pine', [10, 50]],
  ['Tree_Pricklypear', [0.3, 2.5], meshes('01 ', 'AB')],
  ['Tree_Quaking_Aspen', [5, 25]],
  ['Tree_Rabbitbrush', [0.3, 2.5]],
  ['Tree_Red_Alder', [6, 30]],
  ['Tree_Red_Maple', [6, 30]],
  ['Tree_Red_Oak', [8, 35]],
  ['Tree_Rowan', [4, 15], meshes('Sapling 01 ', 'ABCD')],
  ['Tree_Royal_Palm', [10, 30]],
  ['Tree_Saguaro', [1.5, 8], meshes('01 ', 'ABC')],
  ['Tree_Saltbush', [0.3, 2]],
  ['Tree_Silver_Birch', [6, 30]],
  ['Tree_Silver_Maple', [8, 35]],
  ['Tree_Subalpine_Fir', [5, 30]],
  ['Tree_Sugar_Maple', [8, 35]],
  ['Tree_Sweetgum', [8, 35]],
  ['Tree_Sycamore', [8, 35]],
  ['Tree_Torrey_Pine', [5, 20]],
  ['Tree_Weeping_Willow', [5, 20]],
  ['Tree_Western_Hemlock', [10, 60]],
  ['Tree_Western_Red_Cedar', [10, 60], meshes('01 ', 'ABCDEFG')],
  ['Tree_White_Barbel_Palm', [5, 25]],
  ['Tree_White_Willow', [6, 30]],
  ['Tree_Windmill_Palm', [3, 12]],
  ['Tree_Yoshino_Cherry', [3, 12]],
  ['Tree_Yucca', [1, 7]],
]

const kinds: Record<string, { kind: VegetationKind; suffix: string }> = {
  Tree: { kind: 'tree', suffix: '' },
  Shrub: { kind: 'shrub', suffix: ' (shrub)' },
  Plant: { kind: 'plant', suffix: ' (plant)' },
}

export const vegetationCatalog: readonly VegetationSpecies[] = rows.map(
  ([id, heightsM, meshLabels = meshes('01 ', 'ABCD'), meshStem = id]) => {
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
      heightsM,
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
