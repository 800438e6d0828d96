// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { UnsavedChangesProvider } from '../../frame/unsaved-changes'
import { TopBar } from './top-bar'

test('the account button answers a click that came before its menu was fetched', async () => {
  const bar = (
    <UnsavedChangesProvider>
      <TopBar />
    </UnsavedChangesProvider>
  )
  const app = await openAt('/app/play', bar, { accounts: [testAccount('a')] })
  expect(document.querySelector('[aria-haspopup=menu]')).toBeNull()
  await app.click(app.find('button'))
  await app.until(() => app.text().includes('Add account'), 'the menu')
  await app.close()
})
