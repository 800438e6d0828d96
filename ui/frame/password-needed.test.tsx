// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { authedRequest } from './api/request'
import { withLogin } from './api-auth'
import { useAuth } from './auth-provider'
import { expiredLogin } from './password-needed'
import { openAt, testAccount } from './test-app'
import { useWrite } from './use-write'

const signedInAnew = { ...testAccount('a'), tokens: { accessToken: 'new' } }

function Form({ write }: { write: () => Promise<unknown> }) {
  const { setAuthState } = useAuth()
  const save = useWrite({ write, stale: [] })
  return (
    <>
      <button type="button" onClick={() => save.mutate()}>
        Save
      </button>
      <button type="button" onClick={() => setAuthState(signedInAnew)}>
        Sign in again
      </button>
      <button type="button" onClick={() => setAuthState(testAccount('b'))}>
        Sign in as another
      </button>
      <output>{save.status}</output>
    </>
  )
}

const good = new Set<string>()
const saved: string[] = []

function server(token: string) {
  if (!good.has(token)) return new Response('{}', { status: 401 })
  saved.push(token)
  return Response.json({})
}

test.each([
  ['the page', () => authedRequest('/name', { method: 'PUT' })],
  [
    'the host',
    () =>
      withLogin(async ({ accessToken }) => {
        const { status } = server(accessToken)
        if (status === 401) throw Object.assign(new Error('{"error":"expired"}'), { status })
      }),
  ],
])(
  'a press that %s is refused asks for the password once, and goes on for its player alone',
  async (_who, write) => {
    saved.length = 0
    good.clear()
    vi.stubGlobal('fetch', async (_: string, { headers }: RequestInit) =>
      server(new Headers(headers).get('Authorization')!.replace('Bearer ', '')),
    )
    let questions = 0
    const app = await openAt('/', <Form write={write} />, {
      accounts: [testAccount('a'), testAccount('b')],
      platform: 'linux',
    })
    let before = expiredLogin.get()
    const stop = expiredLogin.subscribe(expiry => {
      if (expiry === 'asking' && before !== 'asking') questions++
      before = expiry
    })
    const press = async () => {
      await app.click(app.button('Save'))
      await app.shows('pending')
      await app.until(() => expiredLogin.get() === 'asking', 'the question')
    }
    for (const time of [1, 2]) {
      await press()
      expiredLogin.set('put off')
      await app.shows('error')
      expect(questions).toBe(time)
    }

    await press()
    good.add('new')
    await app.click(app.button('Sign in again'))
    await app.shows('success')
    expect(saved).toEqual(['new'])

    good.clear()
    await press()
    good.add('token-b')
    await app.click(app.button('Sign in as another'))
    await app.shows('error')
    expect(saved).toEqual(['new'])
    expect(questions).toBe(4)
    stop()
    await app.close()
  },
)
