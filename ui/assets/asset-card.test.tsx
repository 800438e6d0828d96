// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../frame/test-app'
import { AssetCard } from './asset-card'

test('a double click on "Delete" asks, and does not answer itself', async () => {
  const asked = vi.fn(async (_: unknown, { method }: RequestInit = {}) =>
    Response.json(method === 'DELETE' ? null : { items: [] }),
  )
  vi.stubGlobal('fetch', asked)
  const deletions = () => asked.mock.calls.filter(([, request]) => request?.method === 'DELETE')
  const asset = { id: 'a', kind: 'model', name: 'Bench', thumbnailUrl: 'data:,', bytes: 1 } as const
  const card = await openAt('/', <AssetCard asset={asset} />, { accounts: [testAccount('ann')] })

  await card.click(card.button('Delete'))
  const second = new MouseEvent('click', { bubbles: true, detail: 2 })
  await act(async () => card.button('Delete').dispatchEvent(second))
  expect(deletions()).toHaveLength(0)
  await card.click(card.button('Delete'))
  expect(deletions()).toHaveLength(1)
})
