import { expect, test } from 'vitest'
import type { TournamentEvent } from '../../../server/types/tournaments'
import { playerAtStandIn } from '../player.fixture'

const { call } = await playerAtStandIn()

const adminCall = (method: string, path: string) =>
  call(path, undefined, { method, headers: { Authorization: 'Bearer stand-in-admin-1' } })

test('what is published is neither deleted nor published again', async () => {
  const { events }: { events: TournamentEvent[] } = await call('/api/tournaments/current')
  const { challenges } = await adminCall('GET', '/api/challenges/admin')
  const challenge = challenges.find(({ status }: { status: string }) => status === 'published')
  for (const path of [
    `/api/tournaments/admin/events/${events[0]!.id}`,
    `/api/challenges/admin/${challenge.id}`,
  ]) {
    await expect(adminCall('DELETE', path)).rejects.toThrow('no_draft')
    await expect(adminCall('POST', `${path}/publish`)).rejects.toThrow('no_draft')
  }
})

test('the next round of a tournament waits until the last one is judged', async () => {
  const { events }: { events: TournamentEvent[] } = await call('/api/tournaments/current')
  const open = events
    .flatMap(({ divisions }) => divisions)
    .find(({ entry, eligibility }) => !entry && eligibility.eligible)!
  const { id } = await call(`/api/tournaments/event-divisions/${open.eventDivisionId}/entries`, {})
  const begin = () => call(`/api/tournaments/entries/${id}/rounds`, {})
  await begin()
  await expect(begin()).rejects.toThrow('round_open')
})
