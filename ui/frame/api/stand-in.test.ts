// @vitest-environment happy-dom
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { type StandIn, startStandIn } from '../../../dev/stand-in/start'
import { getSession } from '../session'

/** The real client against the stand-in server, so that their shapes cannot drift apart. */
const server: StandIn = await startStandIn({ port: 0 })
vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: server.address })
const { authApi } = await import('./auth')
const { profileApi } = await import('./profile')
const { announcementsApi } = await import('./announcements')
const { releaseNotesApi } = await import('./release-notes')
const { publicRequest } = await import('./request')

vi.spyOn(console, 'error').mockImplementation(() => {})
beforeEach(() => {
  server.reset()
  localStorage.clear()
})
afterAll(() => server.close())

const signIn = (who = 'player') => authApi.login(`${who}@tesk.test`, 'teskgolf')

test('a new player registers, confirms the address and signs in', async () => {
  const player = { displayName: 'Jo', email: 'Jo@tesk.test', password: 'long enough' }
  expect(await authApi.register(player)).toEqual({ emailVerification: { required: true } })
  const unconfirmed = { status: 403, code: 'email_not_verified' }
  await expect(authApi.login(player.email, player.password)).rejects.toMatchObject(unconfirmed)

  await authApi.requestEmailVerification(player.email)
  await authApi.login(player.email, player.password)
  expect((await profileApi.getMine()).user.displayName).toBe('Jo')
})

test('a wrong current password does not sign the player out', async () => {
  await signIn()
  await expect(authApi.changePassword('wrong', 'new password')).rejects.toMatchObject({
    status: 400,
  })
  expect(getSession()?.user.id).toBe('player-1')
})

test('administrators write the news that players read', async () => {
  await signIn()
  const news = {
    title: null,
    message: 'Hello',
    severity: 'info',
    targetApp: 'web',
    linkUrl: null,
    linkLabel: null,
    startsAt: null,
    endsAt: null,
    isActive: true,
  } as const
  await expect(announcementsApi.create(news)).rejects.toMatchObject({ status: 403 })

  await signIn('admin')
  await announcementsApi.create(news)
  expect((await announcementsApi.list('web')).items).toHaveLength(3)
  expect((await announcementsApi.list('desktop')).items).toHaveLength(2)
  const { releases } = await releaseNotesApi.list()
  expect(releases?.map(({ version, date }) => [version, !!date])).toEqual([
    ['1.4.0', false],
    ['1.3.0', true],
  ])
})

test('an unknown path fails loudly, and a server that is gone breaks the connection', async () => {
  await expect(publicRequest('/api/nothing')).rejects.toMatchObject({ status: 404 })
  server.setReachable(false)
  await expect(publicRequest('/api/announcements')).rejects.not.toHaveProperty('status')
  server.setReachable(true)
  await publicRequest('/api/announcements')
})
