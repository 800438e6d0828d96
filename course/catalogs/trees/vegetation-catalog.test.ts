import { expect, test } from 'vitest'
import { speciesIdOf, speciesNumberOf, treeSpeciesIds } from './tree-numbers'
import { speciesById, speciesLabel, speciesOptions, vegetationCatalog } from './vegetation-catalog'

const meshIds = (species: string) => speciesById.get(species)!.variants.map(({ id }) => id)

// Stored trees name their species by its place in this list.
test('species keep their stored numbers', () => {
  expect(treeSpeciesIds.join(' ').replace(/Tree_/g, '')).toBe(
    [
      'Plant_Bilberry Plant_Bulrush Plant_Dry_Common_Reeds Plant_Stinging_Nettle Shrub_Beach_Rose',
      'Shrub_European_Spindle Shrub_Greasewood Shrub_Heather Shrub_Huckleberry_Oak Aerva',
      'Agave Aleppo_Pine American_Beech American_Elm Bald_Cypress',
      'Balsam_Poplar Baltic_Pine Bigleaf_Maple Black_Alder Black_Poplar',
      'Bur_Oak Calotropis Coast_Live_Oak Coconut_Palm Common_Hazel',
      'Cork_Oak Cryptomeria Date_Palm Dead_Pine Deadshrub',
      'Desertgrass Douglas_Fir Eastern_Cottonwood Eastern_Hemlock Eastern_Red_Cedar',
      'Eastern_White_Pine Elder Engelmann_Spruce English_Oak Eucalyptus',
      'European_Aspen European_Beech Giant_Bamboo Ginkgo Goat_Willow',
      'Hornbeam Horse_Chestnut Italian_Cypress Italian_Stone_Pine Japanese_Black_Pine',
      'Japanese_Cypress Japanese_Medlar Japanese_Red_Pine Joshua_Tree Live_Oak',
      'Loblolly_Pine Lodgepole_Pine Mesquite Monterey_Cypress Monterey_Pine',
      'Norway_Maple Norway_Spruce Paper_Birch Ponderosa_Pine Pricklypear',
      'Quaking_Aspen Rabbitbrush Red_Alder Red_Maple Red_Oak',
      'Rowan Royal_Palm Saguaro Saltbush Silver_Birch',
      'Silver_Maple Subalpine_Fir Sugar_Maple Sweetgum Sycamore',
      'Torrey_Pine Weeping_Willow Western_Hemlock Western_Red_Cedar White_Barbel_Palm',
      'White_Willow Windmill_Palm Yoshino_Cherry Yucca',
    ].join(' '),
  )
  expect(speciesNumberOf('Plant_Bilberry')).toBe(1)
  expect(speciesIdOf(89)).toBe('Tree_Yucca')
  expect([speciesNumberOf('constructor'), speciesNumberOf(null)]).toEqual([0, 0])
  expect([speciesIdOf(0), speciesIdOf(90)]).toEqual([null, null])
})

test('meshes carry the names that the game knows', () => {
  expect(vegetationCatalog.flatMap(species => species.variants)).toHaveLength(387)
  expect(vegetationCatalog.flatMap(s => s.variants).filter(v => v.sapling)).toHaveLength(20)
  expect(meshIds('Tree_Aleppo_Pine').at(-1)).toBe('Tree_Aleppo_Pine_01_D')
  expect(meshIds('Plant_Bulrush')[0]).toBe('Plant_Common_Bulrush_01_A')
  expect(meshIds('Plant_Dry_Common_Reeds')[0]).toBe('Plant_Dry_Common_Reed_A')
  expect(meshIds('Tree_Eastern_Cottonwood')[0]).toBe('Tree_Eastern_Cottonwood_01_B')
  expect(meshIds('Tree_English_Oak')[0]).toBe('Tree_English_Oak_Forest_01_A')
  expect(meshIds('Tree_Norway_Maple').at(-1)).toBe('Tree_Norway_Maple_Sapling_01_D')
  expect(speciesById.get('Tree_Rowan')).toMatchObject({ hasMature: false, hasSaplings: true })
})

test('pickers list trees and shrubs by their plain names', () => {
  expect(speciesLabel('Shrub_Beach_Rose')).toBe('Beach Rose')
  expect(speciesLabel('Tree_Unheard_Of')).toBe('Tree_Unheard_Of')
  const labels = speciesOptions.map(option => option.label)
  expect(labels).toHaveLength(85)
  expect(labels.slice(0, 4)).toEqual(['Aerva', 'Agave', 'Aleppo Pine', 'American Beech'])
  expect(labels.indexOf('Beach Rose (shrub)')).toBe(labels.indexOf('Baltic Pine') + 1)
  expect(labels.indexOf('Dead Pine')).toBe(labels.indexOf('Deadshrub') - 1)
})
