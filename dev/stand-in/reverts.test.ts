import { afterAll, expect, test } from 'vitest'
import type { LayoutOp } from '../../course/draft/draft-change'
import type { DirectoryHoleLayout } from '../../server/types/directory-course'
import { startStandIn } from './start'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

const course = '00000000-0000-4000-8000-000100000001'

test('what stood on a hole stands there again after its version was reverted', async () => {
  let login = ''
  const call = async (path: string, body?: object) => {
    const init = body && { method: 'POST', body: JSON.stringify(body) }
    const headers = { Authorization: `Bearer ${login}` }
    return (await fetch(server.address + path, { ...init, headers })).json()
  }
  const account = { email: 'player@tesk.test', password: 'teskgolf' }
  login = (await call('/api/auth/login', account)).tokens.accessToken
  const elements = async () => {
    const layout: DirectoryHoleLayout = await call(`/api/directory/${course}/hole-layout`)
    return layout.holes[0]!.elements.toSorted((a, b) => (a.key! < b.key! ? -1 : 1)).map(
      element => ({
        ...element,
        lon: element.lon.toFixed(7),
        lat: element.lat.toFixed(7),
      }),
    )
  }
  const before = await elements()
  const white = before.find(({ key }) => key === 'tee-1-White')!
  const from = { lon: Number(white.lon), lat: Number(white.lat) }
  const to = { ...from, lat: from.lat + 0.001 }
  const at = { kind: 'teeBox', label: 'White', holeNumber: 1 } as const
  const changes: LayoutOp[] = [
    { op: 'layoutRemove', key: 'tee-1-Red' },
    { op: 'layoutMove', key: 'tee-1-White', ...at, to, from },
    { op: 'layoutAdd', ...at, label: 'Gold', at: to },
  ]
  await call(`/api/directory/${course}/changesets`, { baseRevision: '1', changes })
  expect(await elements()).not.toEqual(before)

  const { items } = await call(`/api/course-history/${course}`)
  const version = `/api/course-history/${course}/versions/${items[0].changesetId}`
  expect(await call(`${version}/put-back`, {})).toMatchObject({ reverted: 3, refused: [] })
  expect(await elements()).toEqual(before)
})
