import { expect, test } from 'vitest'
import { regionalPlantingMixes, treePresetMix } from './regional-planting-mixes'
import { familyOfTags } from './tree-families'
import { parseTreeMix } from './tree-mix'
import { treeSpeciesIds } from './tree-numbers'
import {
  allTreeEntries,
  chooseSpecies,
  isConifer,
  isDesertShrub,
  isPalm,
  lonLatSeed,
  mixHasSpecies,
  type SpeciesRequest,
  seedFraction,
  treeSpeciesOf,
} from './tree-species-choice'

/** Every species that some seed gives, sorted. */
function drawn(request: Omit<SpeciesRequest, 'seed'>, pool = treePresetMix('northeast')) {
  const seeds = Array.from({ length: 600 }, (_, index) => `tree ${index}`)
  return [...new Set(seeds.map(seed => chooseSpecies({ ...request, seed }, pool)))].sort()
}

test('seeds are hashed to the same fractions for ever', () => {
  expect(seedFraction('abc')).toBe(0.5813607128802687)
  expect(seedFraction('')).toBe(0.3660376670304686)
  expect([lonLatSeed(10.25, 47.04), lonLatSeed(-0.04, 1)]).toEqual(['10.3,47.0', '-0.0,1.0'])
})

test.each([
  'Tree_Red_Oak',
  ' exact: Tree_Red_Oak_01_B',
  'Tree_Red_Oak_01_B',
  'mix:Tree_Red_Oak=3',
  'mix:Tree_Red_Oak=0',
])('the choice %s leaves nothing to draw', choice => {
  expect(drawn({ choice, leafType: 'needleleaved', heightM: 0.2 })).toEqual(['Tree_Red_Oak'])
})

test('a mix is drawn by weight among the species that fit the tree', () => {
  const choice = 'mix:Tree_Red_Oak;Tree_Douglas_Fir;Tree_Elder'
  expect(drawn({ choice, heightM: 2 })).toEqual(['Tree_Elder'])
  expect(drawn({ choice, heightM: 20 })).toEqual(['Tree_Douglas_Fir', 'Tree_Red_Oak'])
  expect(drawn({ choice, heightM: 50 })).toEqual(['Tree_Douglas_Fir'])
  expect(drawn({ choice, heightM: 0, crownM: 5 })).toEqual(['Tree_Elder'])
  expect(drawn({ choice })).toHaveLength(3)
  // Nothing of the choice can be picked, so the course's mix decides.
  const weightless = 'mix:Tree_Red_Oak=0;Tree_Yucca=0'
  expect(drawn({ choice: weightless })).toEqual(drawn({}))
})

test('what is known of the tree narrows the mix, or reaches beyond it', () => {
  const tropical = treePresetMix('tropical')
  const conifers = drawn({ leafType: ' Needleleaved ' }, tropical)
  expect(conifers).toEqual(treeSpeciesIds.filter(isConifer))
  expect(conifers).toHaveLength(25)

  const desert = treePresetMix('desert')
  expect(drawn({ onTurf: true }, desert)).toEqual([
    'Shrub_Beach_Rose',
    'Shrub_Huckleberry_Oak',
    'Tree_Aleppo_Pine',
    'Tree_Date_Palm',
    'Tree_Mesquite',
    'Tree_Windmill_Palm',
  ])
  expect(drawn({ onTurf: true, family: 'yucca' }, desert)).toEqual(['Tree_Yucca'])
  expect(drawn({ choice: 'family:Aspen, ', family: 'agave' }, desert)).toEqual([
    'Tree_Agave',
    'Tree_European_Aspen',
    'Tree_Quaking_Aspen',
  ])
  const broadleaf = drawn({ broadleafForm: true }, desert)
  expect(broadleaf.some(id => isConifer(id!) || isPalm(id!))).toBe(false)
  expect(treeSpeciesIds.filter(isDesertShrub)).toHaveLength(12)
})

test('a family that no species has leaves the mix as it was', () => {
  expect(drawn({ family: 'magnolia' })).toEqual(drawn({}))
  expect(drawn({}, [])).toHaveLength(85)
  expect(drawn({}, [{ species: 'Tree_Unknown', weight: 1 }])).toEqual([undefined])
})

test('trees of one map element differ by their place in the tile', () => {
  const pool = treePresetMix('europe')
  const tree = { id: '5:6:700:800', osm: { type: 'way', id: 12 } as const, group: 'oak' }
  const seeded = (seed: string) => chooseSpecies({ seed, family: 'oak' }, pool)
  expect(treeSpeciesOf(tree, pool)).toBe(seeded('way/12:800:700'))
  expect(treeSpeciesOf({ ...tree, osm: null }, pool)).toBe(seeded('5:6:700:800'))
  expect(treeSpeciesOf({ ...tree, species: 'Tree_Yucca' }, pool)).toBe('Tree_Yucca')
})

test('a species of weight 0 is not in the mix', () => {
  const mix = parseTreeMix('mix:Tree_Yucca=0;Tree_Agave')
  const held = ['Tree_Yucca', 'Tree_Agave', ''].map(id => mixHasSpecies(id, mix))
  expect(held).toEqual([false, true, false])
})

test('every species named by a mix is known', () => {
  const named = regionalPlantingMixes.flatMap(({ mix }) => mix.map(entry => entry.species))
  expect(named.filter(id => !treeSpeciesIds.includes(id))).toEqual([])
  expect(new Set(named).size).toBe(82)
})

test.each([
  [{ genus: 'Quercus robur' }, 'family:oak'],
  [{ species: ' Populus   Nigra' }, 'family:poplar'],
  [{ genus: 'Populus', species: 'Populus nigra' }, 'family:poplar'],
  [{ 'species:en': 'Populus tremula' }, 'family:aspen'],
  [{ leaf_type: 'Needleleaved' }, 'family:pine'],
  [{ species: 'Quercus robur' }, undefined],
  [{ genus: 'constructor' }, undefined],
  [undefined, undefined],
])('tags %o name %s', (tags, family) => {
  expect(familyOfTags(tags)).toBe(family)
})

test('a draw from the whole catalog is the draw from a pool of all its trees', () => {
  const wishes = [{}, { family: 'oak' }, { leafType: 'needleleaved' }, { onTurf: true }]
  for (let index = 0; index < 2000; index++) {
    const request = {
      seed: `${index}`,
      heightM: index % 4 ? (index % 90) / 2 : null,
      crownM: index % 3 ? index % 17 : null,
      ...wishes[index % 4],
    }
    expect(chooseSpecies(request, [])).toBe(chooseSpecies(request, [...allTreeEntries]))
  }
})
