import { expect, test } from 'vitest'
import { treePresetMix } from '../../../../course/catalogs/trees/regional-planting-mixes'
import { entryVariants, type TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import { vegetationCatalog } from '../../../../course/catalogs/trees/vegetation-catalog'
import { mixText, toggleVariant, weighVariant, withEntry } from './mix-entries'

test('meshes are taken out of a species and back in', () => {
  const species = vegetationCatalog.find(({ hasSaplings, hasMature }) => hasSaplings && hasMature)!
  const plain: TreeMixEntry = { species: species.id, weight: 2 }
  const [first, ...others] = entryVariants(species, plain)
  const without = toggleVariant(species, plain, first!.id)!
  expect(without).toMatchObject({ weight: 2, variants: others })
  expect(toggleVariant(species, without, first!.id), 'all that are usual').toEqual(plain)

  const heavier = weighVariant(species, plain, first!.id, 3)!
  expect(heavier.variants).toHaveLength(others.length + 1)
  const alone = toggleVariant(species, undefined, first!.id)!
  expect(alone).toEqual({ species: species.id, weight: 1, variants: [first] })
  expect(toggleVariant(species, alone, first!.id), 'the last one').toBeNull()
})

test('a mix that is edited back is the preset again', () => {
  const preset = treePresetMix('northeast')
  const [gone] = preset
  const edited = withEntry(preset, gone!.species, null)
  expect(mixText(edited)).not.toBe(mixText(preset))
  expect(mixText(withEntry(edited, gone!.species, gone!))).toBe(mixText(preset))
})
