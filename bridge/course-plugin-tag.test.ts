import { expect, test } from 'vitest'
import { exportPluginOf } from './course-plugin-tag'

test.each([
  ['Pine_Hill_3f2a9c1b.zip', 'Pine_Hill_3f2a9c1b'],
  ['Pine_Hill_3f2a9c1b_2.ZIP', 'Pine_Hill_3f2a9c1b'],
  ['pine_hill_3F2A9C1B_V3_12.zip', 'pine_hill_3F2A9C1B_V3'],
  ['Pine_Hill_00000000.zip', undefined],
  ['Pine_Hill_3f2a9c1b_new.zip', undefined],
])('%s was cooked from %s', (fileName, plugin) => {
  expect(exportPluginOf(fileName, '3F2A9C1B-0000-4000-8000-000000000000')).toBe(plugin)
  // An id may begin with digits alone, as the number of a repeated export does.
  const digits = (text = '') => text.replace(/3f2a9c1b/i, '12345678') || undefined
  expect(exportPluginOf(digits(fileName)!, '12345678-77aa-4000-8000-000000000001')).toBe(
    digits(plugin),
  )
})
