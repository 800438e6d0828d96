import { expect, test } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { DirectoryHit } from '../../../server/types/directory'
import type { EditableCard } from '../../../server/types/directory-course'
import { playerAtStandIn } from '../player.fixture'

const { call, submit, putBack } = await playerAtStandIn()

const { items }: { items: DirectoryHit[] } = await call('/api/directory/search?name=millbrook')
const [one, other, away] = items.map(({ id }) => id!) as [string, string, string]

const clubOf = async (id: string) => {
  const { club }: EditableCard = await call(`/api/directory/${id}/editable-card`)
  return club!
}

const moveTo = async (id: string, clubId: string): Promise<DraftChange> => {
  const from = (await clubOf(id)).id
  return { op: 'field', table: 'courses', rowId: id, field: 'clubId', value: clubId, from }
}

test('a club is renamed for all its courses, and two who do so from two of them clash', async () => {
  const { id: rowId, name: from } = await clubOf(one)
  await submit(other, [await moveTo(other, rowId)])
  const rename = (value: string): DraftChange => {
    return { op: 'field', table: 'clubs', rowId, field: 'name', value, from }
  }
  await submit(one, [rename('Old Mill')])
  expect((await clubOf(other)).name).toBe('Old Mill')
  await expect(submit(other, [rename('New Mill')])).rejects.toThrow('"current":"Old Mill"')
  await putBack(one)
  expect((await clubOf(other)).name).toBe(from)
})

test('a new club that its course has left since is not what a revert brings back', async () => {
  const before = await clubOf(away)
  await submit(away, [{ op: 'addClub', name: 'Dune Club', address: null, cityId: null }])
  const { id } = await clubOf(one)
  await submit(away, [await moveTo(away, id)])
  expect(await putBack(away, 1)).toMatchObject({ reverted: 0, refused: [{}] })
  expect((await clubOf(away)).id).toBe(id)
  await putBack(away)
  expect((await clubOf(away)).name).toBe('Dune Club')
  await putBack(away, 2)
  expect(await clubOf(away)).toEqual(before)
})
