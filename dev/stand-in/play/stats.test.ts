import { expect, test } from 'vitest'
import type { BagEntry } from '../../../server/types/profile'
import { playerAtStandIn } from '../player.fixture'

const { call, headers } = await playerAtStandIn()

test('the numbers of a club are those of the one in the bag, not of another on trial', async () => {
  const { bagEntries }: { bagEntries: BagEntry[] } = (await call('/api/profile/me')).user
  const drivers = bagEntries.filter(({ club }) => club === 'driver')
  const counts = await Promise.all(
    drivers.map(async ({ id }) => (await call(`/api/stats/club-builds/${id}`)).distance.shotCount),
  )
  const counted = async () => (await call('/api/stats/club-distances')).items[0].shotCount
  expect(drivers.map(({ role }) => role)).toEqual(['bag', 'trial'])
  expect(await counted()).toBe(counts[0])

  for (const driver of drivers) driver.role = driver.role === 'bag' ? 'trial' : 'bag'
  const save = { method: 'PATCH', headers, body: JSON.stringify({ bagEntries }) }
  await call('/api/profile/me', undefined, save)
  expect(await counted()).toBe(counts[1])
})
