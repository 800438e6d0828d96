/**
 * The names that stored trees keep as numbers. A name's number is its place in
 * the list, from 1; 0 stands for none. Names may only ever be added at the end.
 */
import { vegetationCatalog } from './vegetation-catalog'

export const treeSpeciesIds: readonly string[] = vegetationCatalog.map(species => species.id)

/** Family words; each is part of the ids of its species. */
export const treeGroups = [
  'pine',
  'spruce',
  'cypress',
  'oak',
  'beech',
  'hornbeam',
  'maple',
  'hazel',
  'birch',
  'aspen',
  'poplar',
  'alder',
  'willow',
  'rowan',
  'bamboo',
  'cherry',
  'medlar',
  'elder',
  'rose',
  'spindle',
  'huckleberry',
  'greasewood',
  'ginkgo',
  'fir',
  'palm',
  'hemlock',
  'cedar',
  'cryptomeria',
  'cottonwood',
  'mesquite',
  'joshua',
  'eucalyptus',
  'rabbitbrush',
  'saltbush',
  'deadshrub',
  'saguaro',
  'pricklypear',
  'yucca',
  'agave',
  'desertgrass',
  'calotropis',
  'aerva',
] as const

export type TreeGroup = (typeof treeGroups)[number]

const speciesNumbers = new Map(treeSpeciesIds.map((id, index) => [id, index + 1]))

export function speciesNumberOf(id: string | null | undefined): number {
  return (id && speciesNumbers.get(id)) || 0
}

export function speciesIdOf(number: number): string | null {
  return treeSpeciesIds[number - 1] ?? null
}
