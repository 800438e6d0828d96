import { expect, test } from 'vitest'
import { playerAtStandIn } from './player.fixture'

const { server, call, headers } = await playerAtStandIn()

const statusOf = async (method: string, path: string, login: string, body?: object) => {
  const init = {
    method,
    headers: { Authorization: `Bearer ${login}` },
    ...(body && { body: JSON.stringify(body) }),
  }
  return (await fetch(server.address + path, init)).status
}

test('a saved bag comes back with the ids that it was given, and the clubs that left it as removed', async () => {
  const { user } = await call('/api/profile/me')
  const [club, left, ...others] = user.bagEntries
  const bagEntries = [{ ...club, id: '8a0f6a5e-0000-4000-8000-000000000001' }, ...others]
  const save = { method: 'PATCH', headers, body: JSON.stringify({ bagEntries }) }
  await call('/api/profile/me', undefined, save)
  const removed = [club, left].map(entry => ({ ...entry, deletedAt: expect.any(String) }))
  const clubBuilds = [...user.clubBuilds, ...removed]
  expect((await call('/api/profile/me')).user).toEqual({ ...user, bagEntries, clubBuilds })
})

test('only a login that is no longer good is answered with 401, and logins end one by one', async () => {
  const signIn = async (email: string): Promise<string> =>
    (await call('/api/auth/login', { email, password: 'teskgolf' })).tokens.accessToken
  const [player, other] = [await signIn('player@tesk.test'), await signIn('player2@tesk.test')]
  const password = { currentPassword: 'wrong', newPassword: 'long enough' }
  expect(await statusOf('POST', '/api/auth/password/change', player, password)).toBe(400)
  expect(await statusOf('GET', '/api/support/admin/summary', player)).toBe(403)

  server.expireLogin('player@tesk.test')
  const anew = await signIn('player@tesk.test')
  const logins = [player, other, anew]
  const profiles = logins.map(login => statusOf('GET', '/api/profile/me', login))
  expect(await Promise.all(profiles)).toEqual([401, 200, 200])
  expect(await statusOf('POST', '/api/auth/game-handoff', player)).toBe(401)
  // A list that is open to everyone must not be a stranger's where a player asks.
  expect(await statusOf('GET', '/api/tournaments/current', player)).toBe(401)
  const codes = [other, anew].map(login =>
    call('/api/auth/game-handoff', {}, { headers: { Authorization: `Bearer ${login}` } }),
  )
  const [first, second] = await Promise.all(codes)
  expect(first.code).toMatch(/^[\w-]+$/)
  expect(second.code).not.toBe(first.code)
})
