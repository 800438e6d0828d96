// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { expiredLogin } from '../../frame/password-needed'
import { saveSession } from '../../frame/session'
import { openAt, testAccount } from '../../frame/test-app'
import { useHeadList } from '../../play/directory/use-head-list'
import { DeleteBuildButton } from './delete-build-button'
import { useCourseVersions } from './use-course-versions'

async function deleteBuild(status: number) {
  vi.stubGlobal('fetch', async () =>
    status === 204
      ? new Response(null, { status })
      : Response.json({ error: { message: 'No' } }, { status }),
  )
  const page = await openAt('/guide', <DeleteBuildButton projectId="b1" title="Pine Hill" />, {
    accounts: [testAccount('p')],
    platform: 'win32',
    answers: {
      removeCourseLocalFiles() {
        throw new Error('a file is open')
      },
    },
  })
  await page.click(page.button('Delete'))
  expect(page.text()).toContain(
    'Pine Hill is deleted, with its local UE5 plugin and export files, and its published paks stop being played.',
  )
  await page.click(page.button('Delete build'))
  return page
}

// The server knows it no more once the answer to a first press got lost.
test.each([204, 404])(
  'a build deleted with %i is gone, also when some of its files could not be removed',
  async status => {
    const page = await deleteBuild(status)
    await page.goesTo('/app/courses')
    await page.shows("The build is deleted, but its local files couldn't all be removed")
    await page.close()
  },
)

test('a build that the server keeps loses none of its files', async () => {
  const page = await deleteBuild(403)
  await page.until(() => !page.button('Delete build').disabled, 'the refusal')
  expect(page.address()).toBe('/guide')
  expect(page.fake.calls.map(({ name }) => name)).not.toContain('removeCourseLocalFiles')
  await page.close()
})

test('a build whose deletion asks for the password is deleted once it is given', async () => {
  const page = await deleteBuild(401)
  await page.until(() => expiredLogin.get() === 'asking', 'the question')
  vi.stubGlobal('fetch', async () => new Response(null, { status: 204 }))
  saveSession({ ...testAccount('p'), tokens: { accessToken: 'new' } })
  await act(async () => expiredLogin.set(null))
  await page.goesTo('/app/courses')
  await page.close()
})

function OwnCourses() {
  const { data } = useHeadList(true)
  return data && <p>{`${data.total} of your courses`}</p>
}

test("a deleted build leaves the list of the player's courses", async () => {
  let total = 1
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit = {}) => {
    if (method === 'DELETE') total = 0
    return Response.json({ items: [], total })
  })
  const page = await openAt(
    '/guide',
    <>
      <DeleteBuildButton projectId="b1" title="Pine Hill" />
      <OwnCourses />
    </>,
    { accounts: [testAccount('p')] },
  )
  await page.shows('1 of your courses')
  await page.click(page.button('Delete'))
  await page.click(page.button('Delete build'))
  await page.shows('0 of your courses')
  await page.close()
})

function PublishStep() {
  const { published } = useCourseVersions('b1')
  return published.data && <p>Published versions</p>
}

test('the page of a deleted build asks for it no more', async () => {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string, { method = 'GET' }: RequestInit = {}) => {
    asked.push(`${method} ${new URL(address, location.href).pathname}`)
    return Response.json({ items: [] })
  })
  const page = await openAt(
    '/guide',
    <>
      <DeleteBuildButton projectId="b1" title="Pine Hill" />
      <PublishStep />
    </>,
    { accounts: [testAccount('p')] },
  )
  await page.shows('Published versions')
  await page.click(page.button('Delete'))
  await page.click(page.button('Delete build'))
  await page.goesTo('/app/courses')
  expect(asked).toEqual(['GET /api/courses/b1/versions', 'DELETE /api/courses/b1'])
  await page.close()
})

function Guide() {
  const [isOpen, setOpen] = useState(true)
  return isOpen ? (
    <>
      <DeleteBuildButton projectId="b1" title="Pine Hill" />
      <button type="button" onClick={() => setOpen(false)}>
        My Assets
      </button>
    </>
  ) : null
}

test('a deletion that ends late leaves the player on the page they went to', async () => {
  let answer = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise(resolve => (answer = resolve)))
  const removeCourseLocalFiles = vi.fn()
  const page = await openAt('/guide', <Guide />, {
    accounts: [testAccount('p')],
    platform: 'win32',
    answers: { removeCourseLocalFiles },
  })
  await page.click(page.button('Delete'))
  await page.click(page.button('Delete build'))
  await page.click(page.button('My Assets'))
  answer(new Response(null, { status: 204 }))
  await page.until(() => removeCourseLocalFiles.mock.calls.length > 0, 'the removal')
  await act(() => new Promise(resolve => setTimeout(resolve, 20)))
  expect(page.address()).toBe('/guide')
  await page.close()
})
