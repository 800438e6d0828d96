// @vitest-environment happy-dom
import { useNavigate } from 'react-router'
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { LogsViewer } from './logs-viewer'

function BackButton() {
  const navigate = useNavigate()
  return (
    <button type="button" onClick={() => navigate(-1)}>
      Back
    </button>
  )
}

test('the search fields say what the lines were searched by, also after "Back"', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ lines: [], start: 0, end: 0 }))
  const viewer = (
    <>
      <BackButton />
      <LogsViewer />
    </>
  )
  const page = await openAt('/?text=first', viewer, { accounts: [testAccount('a', 'admin')] })
  const message = page.find('[aria-label=Message]') as HTMLInputElement
  await page.type(message, 'second')
  await page.click(page.button('Search'))
  await page.goesTo('/?text=second')
  expect(message.value).toBe('second')
  await page.click(page.button('Back'))
  await page.goesTo('/?text=first')
  expect(message.value).toBe('first')
  await page.close()
})

test('the kind of id stays when a search goes without one', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ lines: [], start: 0, end: 0 }))
  const page = await openAt('/?app=game&sessionId=a', <LogsViewer />, {
    accounts: [testAccount('a', 'admin')],
  })
  const id = page.find('[aria-label=Id]') as HTMLInputElement
  await page.type(id, '')
  await page.click(page.button('Search'))
  await page.goesTo('/?app=game')
  await page.type(id, 'b')
  await page.click(page.button('Search'))
  await page.goesTo('/?app=game&sessionId=b')
  await page.close()
})
