// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { startStandIn } from '../../dev/stand-in/start'
import { openScreen } from '../kit/test-screen'

/** The library's hooks against the stand-in server. */
const server = await startStandIn({ port: 0 })
// This has to be set before the imports below, which is why they are awaited here: static imports
// would run before the server has an address.
vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: server.address })
const { authApi } = await import('../frame/api/auth')
const { AuthProvider } = await import('../frame/auth-provider')
const library = await import('./asset-queries')
const { checkPicture, uploadPictureAsset } = await import('./upload-picture')

// This document cannot decode pictures.
vi.stubGlobal('createImageBitmap', async () => ({ width: 8, height: 4, close() {} }))

afterAll(() => server.close())
// The login comes last, so that neither the reset nor the clearing of storage can undo it.
beforeEach(async () => {
  server.reset()
  localStorage.clear()
  await authApi.login('player2@tesk.test', 'teskgolf')
})

/**
 * Calls the hook during a render, as React demands, and hands out its result at each render.
 */
function Probe({ useValue, tell }: { useValue: () => unknown; tell: (value: never) => void }) {
  tell(useValue() as never)
  return null
}

/** Runs a hook, and gives what it last said. */
async function run<Value>(useValue: () => Value) {
  // Overwritten at each render of the probe, so get() gives the latest result and not that of the
  // first render. Read it anew after each change.
  let value: Value | undefined
  await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <AuthProvider>
        <Probe useValue={useValue} tell={(next: Value) => (value = next)} />
      </AuthProvider>
    </QueryClientProvider>,
  )
  return {
    get: () => value!,
    until: (isDone: (value: Value) => boolean) =>
      act(() => vi.waitUntil(() => isDone(value!), { timeout: 10_000 })),
  }
}

/**
 * Makes 40 bytes with a width of 8 and a height of 4 where a PNG header keeps them, high byte
 * first. Two files with the same fill have the same bytes whatever their names, and another fill
 * makes another picture.
 */
function png(name: string, fill: number): File {
  const bytes = new Uint8Array(40).fill(fill)
  bytes.set([0x89, 0x50, 0x4e, 0x47])
  new DataView(bytes.buffer).setUint32(16, 8)
  new DataView(bytes.buffer).setUint32(20, 4)
  return new File([bytes], name, { type: 'image/png' })
}

/**
 * Matches by the start of method and path, so a request with further parameters counts too.
 */
const requestsOf = (start: string) =>
  server.requests.filter(({ method, path }) => `${method} ${path}`.startsWith(start)).length

test('pictures are added, renamed and deleted without fetching the list again', async () => {
  const before = await uploadPictureAsset(png('Club logo.png', 1))
  expect(before).toMatchObject({ name: 'Club logo', outcome: 'created', bytes: 40 })
  expect(before.imageSize).toEqual({ width: 8, height: 4 })
  // The same bytes under another name are recognised, and no second picture is made.
  expect((await uploadPictureAsset(png('again.png', 1))).outcome).toBe('existing')

  const hooks = await run(() => ({
    pictures: library.useImageAssets().data,
    upload: library.useUploadImageAsset(),
    rename: library.useRenameAsset(),
    remove: library.useDeleteAsset(),
  }))
  await hooks.until(({ pictures }) => pictures?.usage.count === 1)
  // Nothing is left of '.png' without its ending, so the name is expected to be 'Picture'. The
  // fill of 2 makes it a new picture rather than the existing one.
  const added = await act(() => hooks.get().upload.mutateAsync(png('.png', 2)))
  await hooks.until(({ pictures }) => pictures?.usage.count === 2)
  expect(hooks.get().pictures?.items.map(({ name }) => name)).toEqual(['Picture', 'Club logo'])
  // Two pictures of 40 bytes each. The sum comes from the cached list, to which the upload added
  // its own 40.
  expect(hooks.get().pictures?.usage.bytes).toBe(80)

  await act(() => hooks.get().rename.mutateAsync({ id: added.id, name: 'Crest' }))
  await hooks.until(({ pictures }) => pictures?.items[0]?.name === 'Crest')
  await act(() => hooks.get().remove.mutateAsync(before.id))
  await hooks.until(({ pictures }) => pictures?.items.length === 1)
  expect(hooks.get().pictures?.usage).toMatchObject({ count: 1, bytes: 40 })
  // The one request is the first read: adding, renaming and deleting each edited the cached list
  // instead.
  expect(requestsOf('GET /api/assets?kind=image')).toBe(1)
})

test('what was changed shows also when the answer was lost', async () => {
  const { id } = await uploadPictureAsset(png('Club logo.png', 1))
  const hooks = await run(() => ({
    names: library.useImageAssets().data?.items.map(({ name }) => name),
    rename: library.useRenameAsset(),
    remove: library.useDeleteAsset(),
  }))
  await hooks.until(({ names }) => names?.[0] === 'Club logo')
  // From here the server makes the change but the call rejects, hence the empty catches. The new
  // name can only show because the failed mutation reads the lists again.
  server.loseAnswers(/assets/)
  await act(() =>
    hooks
      .get()
      .rename.mutateAsync({ id, name: 'Crest' })
      .catch(() => {}),
  )
  await hooks.until(({ names }) => names?.[0] === 'Crest')
  await act(() =>
    hooks
      .get()
      .remove.mutateAsync(id)
      .catch(() => {}),
  )
  await hooks.until(({ names }) => names?.length === 0)
  // Browsers send it again by themselves.
  server.loseAnswers(null)
  // The picture is gone by now, so this checks that deleting it a second time resolves instead of
  // rejecting.
  await act(() => hooks.get().remove.mutateAsync(id))
})

test('the same ids in any order and case are looked up once', async () => {
  const { id } = await uploadPictureAsset(png('a.png', 1))
  // The first two calls come down to the same lower-case, sorted ids without duplicates, and so to
  // one cache entry. The third has no ids, so its query is never enabled and stays undefined.
  const hooks = await run(() => [
    library.useResolvedAssets([id.toUpperCase(), 'other', id]).data,
    library.useResolvedAssets(['OTHER', id]).data,
    library.useResolvedAssets([]).data,
  ])
  await hooks.until(([first]) => first !== undefined)
  const [first, second, none] = hooks.get()
  expect(first!.get(id)?.name).toBe('a')
  // Compared by identity: both hooks must hand out the very same Map.
  expect(second).toBe(first)
  expect(none).toBeUndefined()
  expect(requestsOf('GET /api/assets/resolve')).toBe(1)
})

// The limits themselves are allowed: 2 ** 21 bytes and 1024 pixels pass, while one byte or one
// pixel more is refused.
test.each([
  { type: 'image/jpeg', size: 1, width: 1, refusal: 'A picture is a PNG' },
  { type: 'image/png', size: 2 ** 21 + 1, width: 1, refusal: 'A picture is at most 2 MB' },
  {
    type: 'image/png',
    size: 1,
    width: 1025,
    refusal: 'A picture is at most 1024 pixels on a side',
  },
  { type: 'image/png', size: 2 ** 21, width: 1024, refusal: undefined },
])('a picture $width pixels wide, $size bytes, $type', async ({ type, size, width, refusal }) => {
  // The measuring function is passed in, so a width can be tried without a real picture of that
  // size.
  expect(await checkPicture({ type, size }, async () => ({ width, height: 10 }))).toBe(refusal)
})
