import { afterAll, expect, test } from 'vitest'
import { startStandIn } from './start'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

test('the page may read how long to wait, foreign pages nothing', async () => {
  const ask = async (origin: string) =>
    (await fetch(`${server.address}/api/profile/me`, { method: 'OPTIONS', headers: { origin } }))
      .headers
  const ours = await ask('https://launcher.localhost')
  expect(ours.get('access-control-allow-origin')).toBe('https://launcher.localhost')
  expect(ours.get('access-control-allow-headers')).toContain('X-Course-Publish')
  expect(ours.get('access-control-expose-headers')).toBe('Retry-After')
  expect((await ask('http://localhost.example')).get('access-control-allow-origin')).toBeNull()
})

test('everyone who follows a course hears that its package was built', async () => {
  const login = { email: 'player@tesk.test', password: 'teskgolf' }
  const post = { method: 'POST', body: JSON.stringify(login) }
  const { tokens } = await (await fetch(`${server.address}/api/auth/login`, post)).json()
  const headers = { Authorization: `Bearer ${tokens.accessToken}` }
  const found = await fetch(`${server.address}/api/directory/search?name=links`, { headers })
  const { id } = (await found.json()).items[0]

  const events = await fetch(`${server.address}/api/directory/builds/events?courses=x,${id}`)
  const reader = events.body!.pipeThrough(new TextDecoderStream()).getReader()
  expect((await reader.read()).value).toContain('event: ready')
  await fetch(`${server.address}/api/directory/${id}/runtime-package`, { headers })
  expect((await reader.read()).value).toContain('event: build')
  await reader.cancel()
})
