// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { UnsavedChangesProvider } from '../../frame/unsaved-changes'
import { TopBar } from './top-bar'

const code = vi.hoisted(() => {
  let arrive = () => {}
  const arrival = new Promise<void>(resolve => {
    arrive = resolve
  })
  return { arrive, arrival }
})
vi.mock('./account-menu', async importOriginal => {
  await code.arrival
  return importOriginal()
})

test('the account button keeps the focus when its menu arrives', async () => {
  const bar = (
    <UnsavedChangesProvider>
      <TopBar />
    </UnsavedChangesProvider>
  )
  const app = await openAt('/app/play', bar, { accounts: [testAccount('a')] })
  await app.focus(app.find('button'))
  code.arrive()
  await app.until(() => document.querySelector('[aria-haspopup=menu]') !== null, 'the menu')
  expect(document.activeElement).toBe(app.find('[aria-haspopup=menu]'))
  await app.close()
})
