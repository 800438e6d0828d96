/** The family word that a tree's map tags name. */
import type { OsmTags } from '../osm-element'
import type { TreeGroup } from './tree-numbers'

const genusCommonNames: ReadonlyMap<string, TreeGroup> = new Map<string, TreeGroup>([
  ['pinus', 'pine'],
  ['picea', 'spruce'],
  ['chamaecyparis', 'cypress'],
  ['cupressus', 'cypress'],
  ['thuja', 'cedar'],
  ['cedrus', 'cedar'],
  ['tsuga', 'hemlock'],
  ['cryptomeria', 'cryptomeria'],
  ['sambucus', 'elder'],
  ['quercus', 'oak'],
  ['fagus', 'beech'],
  ['carpinus', 'hornbeam'],
  ['acer', 'maple'],
  ['corylus', 'hazel'],
  ['betula', 'birch'],
  ['populus', 'aspen'],
  ['alnus', 'alder'],
  ['salix', 'willow'],
  ['sorbus', 'rowan'],
  ['bambusa', 'bamboo'],
  ['phyllostachys', 'bamboo'],
  ['prunus', 'cherry'],
  ['eriobotrya', 'medlar'],
  ['rosa', 'rose'],
  ['euonymus', 'spindle'],
  ['ginkgo', 'ginkgo'],
  ['abies', 'fir'],
  ['pseudotsuga', 'fir'],
  ['phoenix', 'palm'],
  ['washingtonia', 'palm'],
  ['sabal', 'palm'],
  ['roystonea', 'palm'],
  ['cocos', 'palm'],
  ['syagrus', 'palm'],
  ['trachycarpus', 'palm'],
  ['prosopis', 'mesquite'],
  ['eucalyptus', 'eucalyptus'],
  ['corymbia', 'eucalyptus'],
])

/** Species that are named apart from the rest of their genus. */
const speciesCommonNames: ReadonlyMap<string, TreeGroup> = new Map<string, TreeGroup>([
  ['populus nigra', 'poplar'],
  ['populus alba', 'poplar'],
  ['populus x canadensis', 'poplar'],
  ['populus tremula', 'aspen'],
  ['populus tremuloides', 'aspen'],
  ['populus balsamifera', 'poplar'],
  ['populus trichocarpa', 'poplar'],
  ['populus deltoides', 'cottonwood'],
  ['populus fremontii', 'cottonwood'],
  ['juniperus virginiana', 'cedar'],
  ['quercus vacciniifolia', 'huckleberry'],
  ['yucca brevifolia', 'joshua'],
])

/** "family:" and a word. A species tag alone does not lead to its genus. */
export function familyOfTags(tags: OsmTags | null | undefined): `family:${TreeGroup}` | undefined {
  if (!tags) return undefined
  const species = (tags.species ?? tags['species:en'] ?? '').trim().toLowerCase()
  const genus = (tags.genus ?? tags['genus:en'] ?? '').trim().toLowerCase()
  const word =
    speciesCommonNames.get(species.replace(/\s+/g, ' ')) ??
    genusCommonNames.get(genus.split(/\s/, 1)[0]!)
  if (word) return `family:${word}`
  return tags.leaf_type?.trim().toLowerCase() === 'needleleaved' ? 'family:pine' : undefined
}
