// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { CrsDialog } from './crs-dialog'

test('an Enter right after the typing does not pick what was found for the text before', async () => {
  // Switches the stubbed server from answering at once to not answering, so the second search
  // stays open for the rest of the test.
  let isLate = false
  vi.stubGlobal('fetch', async (address: string) => {
    if (isLate) await new Promise(() => {})
    // The answer repeats the number in the request, so typing 6344 finds 'EPSG:6344 found'.
    const [code] = /\d+/.exec(address)!
    return Response.json({ results: [{ id: { authority: 'EPSG', code }, name: 'found' }] })
  })
  const page = await openAt(
    '/',
    <CrsDialog open crs={null} onChoose={() => {}} onClose={() => {}} />,
    {
      accounts: [testAccount('p')],
    },
  )
  const search = page.find('#crs-search')
  await page.type(search, '6344')
  await page.shows('EPSG:6344 found')
  isLate = true
  await page.type(search, '2263')
  await page.press('Enter')
  // The button is enabled by a pick, so its being disabled shows that Enter did not take the old
  // 6344 option.
  expect(page.button('Set CRS').disabled).toBe(true)
  await page.close()
})
