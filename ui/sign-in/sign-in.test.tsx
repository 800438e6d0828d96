// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { PageRoutes } from '../app/app-routes'
import { getSession } from '../frame/session'
import { openAt, testAccount } from '../frame/test-app'

const replies: Record<string, () => Response> = {
  '/api/announcements?app=desktop': () => Response.json({ items: [] }),
  '/api/auth/password/request': () => Response.json({}),
  '/api/auth/email/verification/request': () => Response.json({}),
}
const sent: { path: string; body: unknown }[] = []
const fetched = vi.fn(async (input: string, init?: RequestInit) => {
  const path = input.replace(/^https?:\/\/[^/]+/, '')
  sent.push({ path, body: init?.body && JSON.parse(String(init.body)) })
  return replies[path]?.() ?? Response.json({ error: { message: 'no such path' } }, { status: 404 })
})
vi.stubGlobal('fetch', fetched)

const failure = (code: string, message: string) =>
  Response.json({ error: { code, message } }, { status: 400 })

test('an unconfirmed address can have its link sent again', async () => {
  replies['/api/auth/login'] = () => failure('email_not_verified', '')
  const app = await openAt('/login', <PageRoutes />)
  await app.shows('Sign in to your')
  await app.type(app.find('[name=email]'), 'new@tesk.test')
  await app.type(app.find('[name=password]'), ' secret ')
  await app.click(app.find('form button'))
  await app.shows('confirm')
  expect(sent.at(-1)?.body).toEqual({ email: 'new@tesk.test', password: ' secret ' })

  await app.type(app.find('[name=email]'), 'other@tesk.test')
  expect(app.text()).not.toContain('Resend')
  await app.type(app.find('[name=email]'), 'new@tesk.test')
  await app.click(app.button('Resend confirmation email'))
  await app.shows('A new confirmation email is on its way.')
  await app.close()
})

test('a further account joins the first, and the reset link leads back to it', async () => {
  const second = testAccount('b')
  replies['/api/auth/login'] = () => Response.json(second)
  const app = await openAt('/accounts/add', <PageRoutes />, { accounts: [testAccount('a')] })
  await app.shows('Add an account')
  await app.type(app.find('[name=email]'), 'b@tesk.test')
  await app.click(app.link('Forgot password?'))
  await app.shows('Send reset link')
  expect(app.find('[name=email]').getAttribute('value')).toBe('b@tesk.test')
  await app.click(app.button('Send reset link'))
  await app.shows('Check your inbox')
  await app.click(app.link('Back to sign in'))
  await app.shows('Add an account')

  await app.type(app.find('[name=email]'), 'b@tesk.test')
  await app.type(app.find('[name=password]'), 'secret')
  await app.click(app.find('form button'))
  await app.shows('Player b')
  expect(app.address()).toBe('/app/play')
  expect(getSession()).toEqual(second)
  await app.close()
})

test('who has no account yet can register beside the players who are signed in', async () => {
  const app = await openAt('/accounts/add', <PageRoutes />, { accounts: [testAccount('a')] })
  await app.shows('Add an account')
  await app.click(app.link('Create one'))
  await app.shows('Create your account')
  await app.click(app.link('Sign in'))
  await app.shows('Add an account')
  await app.close()
})

test('an answer that comes after the page was left signs nobody in', async () => {
  const first = testAccount('a')
  const app = await openAt('/accounts/add', <PageRoutes />, { accounts: [first] })
  await app.shows('Add an account')
  let answer = () => {}
  fetched.mockImplementationOnce(
    (_, init) =>
      new Promise((resolve, reject) => {
        answer = () => resolve(Response.json(testAccount('b')))
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      }),
  )
  await app.type(app.find('[name=email]'), 'b@tesk.test')
  await app.type(app.find('[name=password]'), 'secret')
  await app.click(app.find('form button'))
  await app.click(app.link('Forgot password?'))
  await app.shows('Send reset link')
  answer()
  await app.type(app.find('[name=email]'), 'typed meanwhile')
  expect(app.address()).toBe('/forgot-password')
  expect(getSession()).toEqual(first)
  await app.close()
})

test('registering asks to confirm the address and goes on to sign in', async () => {
  replies['/api/auth/register'] = () => Response.json({ emailVerification: { required: true } })
  const state = { from: '/app/stats' }
  const app = await openAt({ pathname: '/register', state }, <PageRoutes />)
  await app.shows('Create your account')
  await app.type(app.find('[name=displayName]'), 'Nia')
  await app.type(app.find('[name=email]'), 'nia@tesk.test')
  await app.type(app.find('[name=password]'), 'secret')
  await app.click(app.button('Create account'))
  await app.shows('Account created. Check your inbox')
  expect(app.text()).toContain('No email at nia@tesk.test?')
  await app.click(app.link('Go to sign in'))
  await app.shows('Sign in to your')
  expect(app.state()).toEqual(state)
  await app.close()
})

test('an account whose answer was lost is found, not called taken', async () => {
  const lost = () => Response.json({}, { status: 502 })
  replies['/api/auth/register'] = lost
  replies['/api/auth/login'] = lost
  const app = await openAt('/register', <PageRoutes />)
  await app.shows('Create your account')
  await app.type(app.find('[name=displayName]'), 'Nia')
  await app.type(app.find('[name=email]'), 'nia@tesk.test')
  await app.type(app.find('[name=password]'), 'secret')
  await app.click(app.button('Create account'))
  await app.until(() => sent.at(-1)?.path === '/api/auth/login', 'it to be looked for')
  replies['/api/auth/register'] = () => failure('email_taken', 'It exists already')
  replies['/api/auth/login'] = () => failure('email_not_verified', '')
  await app.click(app.button('Create account'))
  await app.shows('Account created. Check your inbox')
  await app.close()
})
