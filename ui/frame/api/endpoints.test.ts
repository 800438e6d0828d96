// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { getSession, saveSession } from '../session'
import { authApi } from './auth'
import { coursesApi, directoryApi, editsApi, osmApi, roundsApi, tournamentsApi } from './server'

const session = {
  user: { id: 'ann', email: 'ann@example.org', displayName: 'Ann', role: 'player' },
  tokens: { accessToken: 'token-ann' },
}

const fetchMock = vi.fn<typeof fetch>()

beforeEach(() => {
  localStorage.clear()
  // Stored before each test, since the signed-in calls need a login to send anything.
  saveSession(session)
  vi.stubGlobal('fetch', fetchMock)
  // The reset also drops replies a previous test queued but did not use. Each call gets a new
  // `Response`, because a body can be read only once.
  fetchMock.mockReset().mockImplementation(async () => Response.json({}))
})

/** What the call sent: verb, address and body. */
async function sent(call: Promise<unknown>) {
  await call
  const [address, init] = fetchMock.mock.lastCall!
  // Leaves out an absent body, so a plain read comes out as just verb and address.
  return [init?.method, address, init?.body].filter(Boolean).join(' ')
}

test('outside text cannot change an address, and commas between ids stay plain', async () => {
  expect(await sent(directoryApi.getCourse('a/b?c', 'd&e'))).toBe(
    'GET /api/directory/a%2Fb%3Fc/course?back=d%26e',
  )
  // The comma inside an id becomes %2C, so it cannot be taken for the one that separates the ids.
  expect(await sent(directoryApi.previewMerge(['a b', 'c,d']))).toBe(
    'GET /api/directory/merges/preview?ids=a%20b,c%2Cd',
  )
})

test('each query keeps exactly the values its endpoint wants', async () => {
  // A search of blanks is left out, while the default page of 20 from 0 is sent.
  expect(await sent(coursesApi.listMine({ search: '  ' }))).toBe(
    'GET /api/courses?limit=20&offset=0',
  )
  // Zero is a real coordinate and radius and must stay; only the empty name goes.
  expect(await sent(osmApi.searchGolfCourses({ lat: 0, lon: 9, radiusKm: 0, name: '' }))).toBe(
    'GET /api/osm/golf-courses?lat=0&lon=9&radiusKm=0',
  )
  expect(await sent(roundsApi.list(20, 0, false))).toBe(
    'GET /api/rounds?limit=20&offset=0&completed=false',
  )
  // The same filters go to two endpoints: the directory search drops the empty city, the edits
  // list sends it as `city=`. Both drop null and keep false and 0.
  const filters = { city: '', nine: false, holes: 0, state: null }
  expect(await sent(directoryApi.search('x', 5, filters))).toBe(
    'GET /api/directory/search?name=x&limit=5&nine=false&holes=0',
  )
  expect(await sent(editsApi.listForCourse('c', filters))).toBe(
    'GET /api/edits/courses/c?city=&nine=false&holes=0',
  )
  // Even without content this post carries an empty object as its body.
  expect(await sent(directoryApi.ue5Join('c'))).toBe('POST /api/directory/c/ue5-join {}')
  expect(await sent(directoryApi.setFavourite('c', false))).toBe(
    'DELETE /api/directory/c/favourite',
  )
})

test('a login is stored before it resolves, and signing out works without the server', async () => {
  const bob = { user: { ...session.user, id: 'bob' }, tokens: { accessToken: 'token-bob' } }
  // The extra field must reach neither the result nor the stored session.
  fetchMock.mockResolvedValueOnce(Response.json({ ...bob, extra: 1 }))
  expect(await authApi.login('bob', 'x')).toEqual(bob)
  expect(getSession()).toEqual(bob)

  // The failed sign-out request would otherwise be logged to the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fetchMock.mockRejectedValueOnce(new TypeError('no network'))
  // Not awaited: the session has to be gone as soon as the call returns, whatever becomes of the
  // request.
  authApi.logout()
  expect(getSession()).toBeNull()
  await expect(tournamentsApi.current()).resolves.toEqual({})
})

test('a build map comes from its signed address, without our headers', async () => {
  const first = Response.json({ downloadUrl: 'https://store/map', canvasSizeMeters: 900 })
  fetchMock
    .mockResolvedValueOnce(first)
    .mockResolvedValueOnce(Response.json({ features: [], canvasSizeMeters: 1 }))
  // The size comes from the first reply, 900, and overrides the 1 in the downloaded map.
  expect(await coursesApi.getBuildMap('b')).toEqual({ features: [], canvasSizeMeters: 900 })
  // A single argument means that no options went along, and so no Authorization header.
  expect(fetchMock.mock.lastCall).toEqual(['https://store/map'])
  // The default reply `{}` has no download address, which gives null.
  expect(await coursesApi.getBuildMap('b')).toBeNull()
})
