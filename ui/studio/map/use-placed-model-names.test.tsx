// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { customAssetTags } from '../../../course/sources/map/placed-objects'
import { shape } from '../../editor/shapes.fixture'
import { openAt, testAccount } from '../../frame/test-app'
import { usePlacedModelNames } from './use-placed-model-names'

const placed = { key: 'k', yawDeg: 0, scale: 1, contentHash: 'h' }
const features = [
  shape('statue', { osmTags: customAssetTags({ ...placed, assetId: 'AB' }) }),
  shape('of somebody who left', { osmTags: customAssetTags({ ...placed, assetId: 'cd' }) }),
  shape('green'),
]
const Names = () => JSON.stringify([...usePlacedModelNames({ features })])

test('placed models are called as their owners call them', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ items: [{ id: 'ab', name: 'Old Tom' }] }))
  const page = await openAt('/', <Names />, { accounts: [testAccount('a')] })
  await vi.waitFor(() => expect(page.text()).toBe('[["statue","Old Tom"]]'))
})
