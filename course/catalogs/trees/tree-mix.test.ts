import fc from 'fast-check'
import { expect, test } from 'vitest'
import { regionalPlantingMixes, treePresetMix } from './regional-planting-mixes'
import {
  entryVariants,
  formatMixWeight,
  formatTreeMix,
  parseTreeMix,
  pickWeighted,
  type TreeMixEntry,
} from './tree-mix'
import { speciesById, vegetationCatalog } from './vegetation-catalog'

const oak = (weight = 1): TreeMixEntry => ({ species: 'Tree_Red_Oak', weight })
const burOak = (weight = 1): TreeMixEntry => ({ species: 'Tree_Bur_Oak', weight })

test.each<[text: string | undefined, entries: TreeMixEntry[]]>([
  ['mix: Tree_Red_Oak = 2 ; Tree_Unknown ; Tree_Bur_Oak', [oak(2), burOak()]],
  ['mix:Tree_Red_Oak,Tree_Bur_Oak=2', [oak(), burOak(2)]],
  ['mix:Tree_Red_Oak=1.5.2;Tree_Bur_Oak=.', [oak(1.5), burOak()]],
  ['mix:Tree_Red_Oak=-1;;Tree_Bur_Oak=0', [burOak(0)]],
  ['mix:Tree_Red_Oak{Tree_Bur_Oak_01_A}', [oak()]],
  [
    'mix:Tree_Red_Oak=0.6{ Tree_Red_Oak_01_A = 2 , nonsense!, Tree_Red_Oak_01_B}',
    [
      {
        ...oak(0.6),
        variants: [
          { id: 'Tree_Red_Oak_01_A', weight: 2 },
          { id: 'Tree_Red_Oak_01_B', weight: 1 },
        ],
      },
    ],
  ],
  ['mix:constructor;__proto__', []],
  ['Mix:Tree_Red_Oak', []],
  ['Tree_Red_Oak', []],
  [undefined, []],
])('reads %s', (text, entries) => {
  expect(parseTreeMix(text)).toEqual(entries)
})

test('a family stands for every tree and shrub with the word in its id', () => {
  const ids = parseTreeMix('family: Pine , HUCKLEBERRY,').map(entry => entry.species)
  expect(ids).toHaveLength(14)
  expect(ids).toEqual(expect.arrayContaining(['Tree_Subalpine_Fir', 'Shrub_Huckleberry_Oak']))
})

test('a written mix reads back the same', () => {
  const weight = fc.integer({ min: 0, max: 2000 }).map(hundredths => hundredths / 100)
  const entry = fc.constantFrom(...vegetationCatalog).chain(species =>
    fc.record(
      {
        species: fc.constant(species.id),
        weight,
        variants: fc.array(
          fc.record({ id: fc.constantFrom(...species.variants.map(({ id }) => id)), weight }),
          { minLength: 1, maxLength: 4 },
        ),
      },
      { requiredKeys: ['species', 'weight'] },
    ),
  )
  fc.assert(
    fc.property(fc.array(entry, { minLength: 1, maxLength: 12 }), entries => {
      expect(parseTreeMix(formatTreeMix(entries))).toEqual(entries)
    }),
  )
  for (const { mix } of regionalPlantingMixes) expect(parseTreeMix(formatTreeMix(mix))).toEqual(mix)
  expect(formatTreeMix([])).toBeUndefined()
})

test.each([
  [0.333, '0.33'],
  [1.004, '1'],
  [2, '2'],
  [Number.NaN, '1'],
])('weight %s is written %s', (weight, text) => {
  expect(formatMixWeight(weight)).toBe(text)
})

test('a pick follows the weights in list order', () => {
  const mix = [burOak(0), oak(1), burOak(3)]
  expect([0, 0.24, 0.25, 0.99, 1].map(fraction => pickWeighted(mix, fraction))).toEqual([
    'Tree_Red_Oak',
    'Tree_Red_Oak',
    'Tree_Bur_Oak',
    'Tree_Bur_Oak',
    'Tree_Bur_Oak',
  ])
  expect(pickWeighted([oak(0)], 0.5)).toBeUndefined()
})

test('saplings are used only by choice, or where a species has nothing else', () => {
  const meshes = (species: string) =>
    entryVariants(speciesById.get(species)!, { species, weight: 1 }).map(({ id }) => id)
  expect(meshes('Tree_Baltic_Pine')).toEqual([
    'Tree_Baltic_Pine_01_A',
    'Tree_Baltic_Pine_01_B',
    'Tree_Baltic_Pine_01_C',
    'Tree_Baltic_Pine_01_D',
  ])
  expect(meshes('Tree_Rowan')).toHaveLength(4)
})

test('a preset is copied; an unknown one is the northeast', () => {
  const mix = treePresetMix('sonoran')
  expect(mix[0]).toEqual({ species: 'Shrub_Greasewood', weight: 1.6 })
  mix[0]!.weight = 9
  expect(treePresetMix('sonoran')[0]!.weight).toBe(1.6)
  expect(treePresetMix('constructor')).toEqual(treePresetMix('northeast'))
})
