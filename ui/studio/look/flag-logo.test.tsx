// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { FlagLogo } from './flag-logo'

const { upload } = vi.hoisted(() => ({ upload: { end(_asset: object) {} } }))

vi.mock('../../assets/upload-picture', () => ({
  uploadPictureAsset: () => new Promise(resolve => (upload.end = resolve)),
}))

let shown: string

function Flag() {
  const [logo, setLogo] = useState('asset:old')
  shown = logo
  return <FlagLogo value={logo} size={1} onSet={setLogo} onSize={() => {}} />
}

test('a logo that is still being uploaded gives way to what was chosen since', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ items: [], usage: { count: 0, bytes: 0 } }))
  const page = await openAt('/', <Flag />, { accounts: [testAccount('a')] })
  const choose = async () => {
    const picker = page.find('[aria-label="Logo file"]') as HTMLInputElement
    Object.defineProperty(picker, 'files', {
      value: [new File([], 'logo.png')],
      configurable: true,
    })
    await act(async () => void picker.dispatchEvent(new Event('change', { bubbles: true })))
  }
  await choose()
  await page.click(page.button('Remove logo'))
  upload.end({ id: 'late' })
  await page.shows('Upload a new logo')
  expect(shown).toBe('')
  await choose()
  upload.end({ id: 'new' })
  await page.until(() => shown === 'asset:new', 'the new one')
  await page.close()
})
