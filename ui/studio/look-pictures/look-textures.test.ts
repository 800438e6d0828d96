import { expect, test } from 'vitest'
import { bunkerSands, desertSoils, rockStyles } from '../../../course/catalogs/look/look-choices'
import { lookTexture } from './look-textures'

test('every sand, soil and rock that can be chosen has its picture', () => {
  const tables = [
    ['sand', bunkerSands],
    ['desert', desertSoils],
    ['rocks', rockStyles],
  ] as const
  const missing = tables.flatMap(([group, { choices }]) =>
    choices.filter(({ id }) => !lookTexture(group, id)).map(({ id }) => `${group}/${id}`),
  )
  expect(missing).toEqual([])
})
