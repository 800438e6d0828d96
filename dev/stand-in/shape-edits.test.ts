import { afterAll, expect, test } from 'vitest'
import { withLiveRows } from '../../course/draft/changeset'
import type { SourceEdit } from '../../course/draft/draft-change'
import type { Point } from '../../course/geometry/point'
import { pointsIdOf } from '../../course/sources/document/source-refs'
import { sourcesFromRows } from '../../course/sources/trace/sources-from-rows'
import { startStandIn } from './start'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

const courseId = '00000000-0000-4000-8000-000100000001'

let login = ''
const call = async (path: string, body?: object) => {
  const init = body && { method: 'POST', body: JSON.stringify(body) }
  const headers = { Authorization: `Bearer ${login}` }
  return (await fetch(server.address + path, { ...init, headers })).json()
}
const account = { email: 'player@tesk.test', password: 'teskgolf' }
login = (await call('/api/auth/login', account)).tokens.accessToken

async function readCourse() {
  const { input, revision } = await call(`/api/directory/${courseId}/editor`)
  const live = await sourcesFromRows(
    courseId,
    input,
    await call(`/api/directory/${courseId}/shapes`),
  )
  const { units, pointLists } = live.sources
  const outlines = (slot: string) =>
    units
      .filter(unit => unit.slot === slot)
      .map(({ value }) => pointLists.find(({ id }) => id === pointsIdOf(value))!.points)
  return { live, revision, units, pointLists, outlines }
}

test('edited shapes are read as they were sent, and as before once they are put back', async () => {
  const before = await readCourse()
  const [bunker, other] = before.units.filter(({ slot }) => slot === 'osmGolf.bunkers')
  const pointsId = pointsIdOf(bunker!.value)!
  const { points, curve } = before.pointLists.find(({ id }) => id === pointsId)!
  const moved = points.map(([x, y], node): Point => (node === 1 ? [x + 2, y] : [x, y]))
  const edits: SourceEdit[] = [
    { op: 'points', pointsId, points: moved, curve },
    { op: 'add', unitId: 'new', slot: 'osmGolf.greens', value: other!.value, pointLists: [] },
    { op: 'remove', unitId: other!.id },
  ]
  const changeset = { baseRevision: before.revision, ...withLiveRows(edits, before.live) }
  await call(`/api/directory/${courseId}/changesets`, changeset)

  const after = await readCourse()
  const [now] = after.outlines('osmGolf.bunkers')
  expect(now![1]![0]).toBeCloseTo(moved[1]![0], 3)
  // Its neighbours share these nodes only while they are exactly the same.
  expect(now!.toSpliced(1, 1)).toEqual(points.toSpliced(1, 1))
  expect(after.outlines('osmGolf.greens')).toContainEqual(before.outlines('osmGolf.bunkers')[1])

  const { items } = await call(`/api/course-history/${courseId}`)
  await call(`/api/course-history/${courseId}/versions/${items[0].changesetId}/put-back`, {})
  const { live } = await readCourse()
  expect(live.sources).toEqual(before.live.sources)
})
