// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { BagEntry } from '../../../server/types/profile'
import { TopBar } from '../../app/shell/top-bar'
import { getSession, saveSession } from '../../frame/session'
import { openAt, testAccount } from '../../frame/test-app'
import { UnsavedChangesProvider } from '../../frame/unsaved-changes'
import { answerServer, bagEntry } from '../shared/player.fixture'
import { ProfilePage } from './profile-page'

const profile = (id: string, bagEntries: BagEntry[]) => ({
  user: {
    id,
    email: null,
    displayName: `Player ${id}`,
    handedness: 'right',
    heightCm: 180,
    ratingGender: null,
    bagEntries,
    clubBuilds: [],
    hasPassword: true,
  },
})
const bag = [bagEntry('driver'), bagEntry('putter')]

async function openProfile() {
  const server = answerServer({
    'GET /api/profile/me': profile('a', bag),
    'GET /api/stats/club-distances': { items: [] },
    'PATCH /api/profile/me': (body: { bagEntries: BagEntry[] }) => ({
      user: { ...profile('a', body.bagEntries).user, displayName: 'Saved name' },
    }),
  })
  const app = await openAt(
    '/app/profile',
    <UnsavedChangesProvider>
      <TopBar />
      <ProfilePage />
    </UnsavedChangesProvider>,
    { accounts: [testAccount('a', 'admin')] },
  )
  await app.shows('2 clubs')
  return { app, server }
}

test('a save keeps the club that was put on trial a moment ago, and the role of the player', async () => {
  const { app, server } = await openProfile()
  const trial = bagEntry('driver', { id: 'demo', role: 'trial', label: 'Demo' })
  server.answers['GET /api/profile/me'] = profile('a', [...bag, trial])
  await app.click(app.button('Save Profile'))
  await app.shows('Profile updated')
  const [save] = server.asked('PATCH /api/profile/me')
  expect((save!.body as { bagEntries: BagEntry[] }).bagEntries).toContainEqual(trial)
  expect(getSession()!.user).toMatchObject({ displayName: 'Saved name', role: 'admin' })
})

test('a save undoes nothing that another machine has saved meanwhile', async () => {
  const { app, server } = await openProfile()
  const named = [bagEntry('driver', { label: 'Big one' }), bagEntry('putter')]
  const { user } = profile('a', named)
  server.answers['GET /api/profile/me'] = { user: { ...user, displayName: 'New name' } }
  await app.type(app.find('[type=number][min="100"]'), '181')
  await app.click(app.button('Save Profile'))
  await app.shows('Profile updated')
  const [save] = server.asked('PATCH /api/profile/me')
  expect(save!.body).toMatchObject({
    displayName: 'New name',
    heightCm: 181,
    bagEntries: [{ label: 'Big one' }, {}],
  })
})

test('a club that was put in the bag shows its own carry once it is saved', async () => {
  const { app, server } = await openProfile()
  const carry = (averageRawCarry: number) => ({
    items: [{ club: 'DR', averageRawCarry, averageBallSpeed: null, shotCount: 9 }],
  })
  await app.shows('No shots yet')
  server.answers['GET /api/stats/club-distances'] = carry(271)
  await app.click(app.button('Save Profile'))
  await app.shows('271 yds (9)')
})

test('a save leaves the player in the field of the bag from which it was sent', async () => {
  const { app } = await openProfile()
  const name = app.find('[aria-label="Name of your Driver"]')
  await app.focus(name)
  await app.type(name, 'Big one')
  await app.click(app.button('Save Profile'))
  await app.shows('Profile updated')
  expect(document.activeElement === name).toBe(true)
})

test('a save that another account overtakes changes nothing of theirs', async () => {
  const { app, server } = await openProfile()
  const other = testAccount('b')
  server.answers['GET /api/profile/me'] = () => {
    saveSession(other)
    return profile('a', bag)
  }
  await app.click(app.button('Save Profile'))
  await app.until(() => server.asked('GET /api/profile/me').length > 1, 'the profile to be read')
  await app.shows('Save Profile')
  expect(server.asked('PATCH /api/profile/me')).toEqual([])
  expect(getSession()).toEqual(other)
})

test('a bag that was edited is not left behind unasked, nor when it cannot be saved', async () => {
  const { app, server } = await openProfile()
  const leave = async (answer: string) => {
    await app.click(app.link('Play'))
    await app.shows('Unsaved Changes')
    await app.click(app.button(answer))
  }
  await app.click(app.button('Add club'))
  await leave('Cancel')
  await app.shows('3 clubs')
  const height = app.find('[type=number][min="100"]')
  await app.type(height, '300')
  await leave('Save and Continue')
  await app.shows('Height must be a whole number')
  expect(app.address()).toBe('/app/profile')

  await app.type(height, '181')
  await leave('Save and Continue')
  await app.goesTo('/app/play')
  const [save] = server.asked('PATCH /api/profile/me')
  expect(save!.body).toMatchObject({ heightCm: 181, bagEntries: { length: 3 } })
  // What is saved may be left.
  await app.click(app.link('Challenges'))
  await app.goesTo('/app/challenges')
})

test('what was edited during a slow save is saved last', async () => {
  const { app, server } = await openProfile()
  const name = app.find('[placeholder="Creator name"]')
  let letGo = () => {}
  const late = new Promise<void>(resolve => {
    letGo = resolve
  })
  server.answers['GET /api/profile/me'] = () => late.then(() => profile('a', bag))
  await app.type(name, 'First')
  await app.click(app.button('Save Profile'))
  server.answers['GET /api/profile/me'] = profile('a', bag)
  await app.type(name, 'Second')
  await app.click(app.link('Play'))
  await app.click(app.button('Save and Continue'))
  await app.shows('Saving')
  letGo()
  await app.goesTo('/app/play')
  const saves = () => server.asked('PATCH /api/profile/me').map(({ body }) => body)
  await app.until(() => saves().length === 2, 'both saves')
  expect(saves()).toMatchObject([{ displayName: 'First' }, { displayName: 'Second' }])
})

test('a profile whose edits were taken back is left unasked', async () => {
  const { app } = await openProfile()
  const name = app.find('[placeholder="Creator name"]')
  await app.type(name, 'Somebody')
  await app.type(name, 'Player a')
  await app.click(app.link('Play'))
  await app.goesTo('/app/play')
})

test('new passwords that differ are not sent; the server says what else is wrong', async () => {
  const { app, server } = await openProfile()
  const type = (id: string, text: string) => app.type(app.find(`#${id}`), text)
  await type('currentPassword', 'old password')
  await type('newPassword', 'new password')
  await type('confirmNewPassword', 'new Password')
  await app.click(app.button('Change Password'))
  await app.shows('New passwords do not match.')
  expect(server.asked('POST /api/auth/password/change')).toEqual([])

  await type('confirmNewPassword', 'new password')
  await app.click(app.button('Change Password'))
  await app.shows('Nothing at POST')
  expect(app.text()).not.toContain('do not match')
  server.answers['POST /api/auth/password/change'] = {}
  await app.click(app.button('Change Password'))
  await app.shows('Password changed')
  expect(app.find('#newPassword')).toHaveProperty('value', '')
})

test('a password that was changed unheard is not called wrong', async () => {
  const { app, server } = await openProfile()
  for (const id of ['currentPassword', 'newPassword', 'confirmNewPassword']) {
    await app.type(app.find(`#${id}`), id === 'currentPassword' ? 'old password' : 'new password')
  }
  server.answers['POST /api/auth/password/change'] = () => Promise.reject(new TypeError('lost'))
  server.answers['POST /api/auth/login'] = {}
  await app.click(app.button('Change Password'))
  await app.shows('Password changed')
})
