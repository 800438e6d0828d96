// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { CourseLink } from '../../bridge/types/app'
import { openAt, testAccount } from '../frame/test-app'
import { answerServer, playedRound } from '../player/shared/player.fixture'
import { AppRoutes, PageRoutes } from './app-routes'

const admin = testAccount('a', 'admin')
const player = testAccount('p')

test.each([
  { platform: undefined, from: '/', to: '/app/play' },
  { platform: undefined, from: '/app/courses', to: '/app/play' },
  { platform: undefined, from: '/app/admin', to: '/app/admin/support' },
  { platform: 'linux', from: '/app/admin/upgrades', to: '/app/play' },
  { platform: 'linux', from: '/app/courses/c1/studio/terrain', to: '/app/play' },
  { platform: 'win32', from: '/app/courses', to: '/app/courses' },
  { platform: 'win32', from: '/app/admin', to: '/app/admin/upgrades' },
  { platform: 'linux', from: '/app/play/courses/c1/edit', to: '/app/play/courses/c1/guide/club' },
  { platform: 'linux', from: '/app/play/courses/c1/edit/map', to: '/app/play/courses/c1/guide' },
  { platform: 'linux', from: '/app/play/courses/new/edit', to: '/app/play/courses/new/guide/find' },
  {
    platform: 'linux',
    from: '/app/play/courses/new/guide',
    to: '/app/play/courses/new/guide/find',
  },
] as const)('$from leads to $to ($platform)', async ({ platform, from, to }) => {
  const app = await openAt(from, <PageRoutes />, { accounts: [admin], platform })
  await app.goesTo(to)
  await app.close()
})

test('only administrators enter the admin pages', async () => {
  const app = await openAt('/app/admin/logs', <PageRoutes />, { accounts: [player] })
  await app.goesTo('/app/play')
  await app.close()
})

test('a visitor signs in first and comes back; a signed-in player skips the sign-in page', async () => {
  const visitor = await openAt('/app/stats?year=2026', <PageRoutes />)
  await visitor.shows('Sign in to your Tesk Golf account.')
  expect(visitor.address()).toBe('/login')
  // The bar's own link must not make the sign-in page the place to return to.
  await visitor.click(visitor.link('Register'))
  await visitor.shows('Create your account')
  expect(visitor.state()).toEqual({ from: '/app/stats?year=2026' })
  await visitor.close()

  const state = { from: '/app/stats?year=2026' }
  const app = await openAt({ pathname: '/login', state }, <PageRoutes />, { accounts: [player] })
  await app.goesTo('/app/stats?year=2026')
  await app.close()
})

test('course links open once the update check is over, each once', async () => {
  const links: CourseLink[] = [{ kind: 'course', directoryCourseId: 'c/7' }]
  const app = await openAt('/', <AppRoutes />, {
    accounts: [player],
    platform: 'linux',
    answers: {
      getAppUpdateStatus: () => ({ state: 'idle', version: '1', supported: false }),
      takeOpenLink: () => links.pop() ?? null,
    },
  })
  await app.goesTo('/app/play/courses/c%2F7/guide')

  links.push({ kind: 'course', directoryCourseId: 'c8' })
  // What the event carries does not count.
  app.fake.emit('openLink', { kind: 'course', directoryCourseId: 'other' })
  await app.goesTo('/app/play/courses/c8/guide')
  await app.close()
})

test('a course link leaves the sign-in page as it is, and opens after signing in', async () => {
  const links: CourseLink[] = []
  const app = await openAt('/login', <AppRoutes />, {
    platform: 'linux',
    answers: { takeOpenLink: () => links.pop() ?? null },
  })
  await app.shows('Sign in to your')
  const email = app.find('[name=email]')
  links.push({ kind: 'course', directoryCourseId: 'c7' })
  app.fake.emit('openLink', links[0]!)
  await app.until(() => !!app.state(), 'the link to be taken')
  expect(app.state()).toEqual({ from: '/app/play/courses/c7/guide' })
  expect(app.find('[name=email]')).toBe(email)
  await app.close()
})

test('a course link costs nobody what they have typed', async () => {
  const links: CourseLink[] = []
  answerServer({
    'GET /api/profile/me': () => ({ user: { id: 'p', displayName: 'Pia', bagEntries: [] } }),
  })
  const app = await openAt('/app/profile', <AppRoutes />, {
    accounts: [player],
    platform: 'linux',
    answers: { takeOpenLink: () => links.pop() ?? null },
  })
  await app.until(() => !!document.querySelector('input[value=Pia]'), 'the profile')
  await app.type(app.find('input[value=Pia]'), 'Pia Putter')
  const follow = async (answer: string) => {
    links.push({ kind: 'course', directoryCourseId: 'c7' })
    app.fake.emit('openLink', links[0]!)
    await app.shows('Your profile has changes that are not saved yet.')
    await app.click(app.button(answer))
  }
  await follow('Cancel')
  expect(app.address()).toBe('/app/profile')
  await follow('Continue without Saving')
  await app.goesTo('/app/play/courses/c7/guide')
  await app.close()
})

test('a link to a course that is gone leads on to those there are', async () => {
  answerServer({})
  const app = await openAt('/app/play/courses/c9/guide/club', <PageRoutes />, {
    accounts: [player],
  })
  await app.shows("This course isn't in the directory")
  await app.click(app.link('Find a course'))
  await app.goesTo('/app/play')
  await app.close()
})

test('who comes back from a round finds Stats as they left it', async () => {
  const rounds = Array.from({ length: 25 }, (_, index) => ({
    id: `r${index + 1}`,
    startedAt: '2026-05-04T10:00:00Z',
    completedAt: '2026-05-04T14:00:00Z',
    courseName: `Course ${index + 1}`,
  }))
  answerServer({
    'GET /api/stats/overview': () => ({}),
    'GET /api/rounds/r25': () => ({ round: playedRound() }),
    'GET /api/stats/rounds-summary': (_: unknown, { searchParams }: URL) => {
      const first = Number(searchParams.get('offset'))
      return { items: rounds.slice(first, first + 20), total: rounds.length }
    },
  })
  const app = await openAt('/app/stats', <PageRoutes />, { accounts: [player] })
  await app.shows('Page 1 of 2')
  await app.click(app.button('Next'))
  await app.shows('Course 25')
  const area = app.find('main')
  area.scrollTop = 400
  await app.click(app.find('a[href="/app/rounds/r25"]'))
  await app.shows('Round Detail')
  expect(area.scrollTop).toBe(0)

  await app.click(app.link('Back to Stats'))
  await app.shows('Page 2 of 2')
  expect(area.scrollTop).toBe(400)
  await app.close()
})

test('after a switch of accounts nothing is read for the page that was left', async () => {
  const server = answerServer({ 'GET /api/rounds/r1': () => ({ round: playedRound() }) })
  const accounts = [player, testAccount('next')]
  const app = await openAt('/app/rounds/r1', <PageRoutes />, { accounts })
  await app.shows('Round Detail')
  const reads = server.asked('GET /api/rounds/r1').length
  await app.focus(app.find('[aria-haspopup=menu]'))
  await app.press('Enter')
  await app.click(app.find('[role=menuitem][title^=Switch]'))
  await app.goesTo('/app/play')
  expect(server.asked('GET /api/rounds/r1')).toHaveLength(reads)
  await app.close()
})
