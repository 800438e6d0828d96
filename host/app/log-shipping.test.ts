import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readBuildConfig } from '../../bridge/build-config'
import { startLogShipping } from './log-shipping'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function ship(token = 'token') {
  const printed: unknown[][] = []
  const write = (...args: unknown[]) => void printed.push(args)
  const target = { log: write, info: write, warn: write, error: write }
  const shipper = startLogShipping(
    readBuildConfig({ TESKGOLF_LOG_URL: 'https://logs/', TESKGOLF_LOG_TOKEN: token }),
    { appVersion: '1.0.0', channel: 'local' },
    target,
  )
  return { shipper, target, printed }
}

test('lines are still printed, and shipped with their level and the session', async () => {
  const send = vi.fn(async (_url: string, _request: RequestInit) => new Response())
  vi.stubGlobal('fetch', send)
  const { shipper, target, printed } = ship()
  target.warn('%d holes: https://store/18.png?signature=secret', 18)
  shipper.setSession('', 'session')
  await vi.advanceTimersByTimeAsync(5000)
  expect(printed).toEqual([['%d holes: https://store/18.png?signature=secret', 18]])
  const [url, request] = send.mock.calls[0]!
  expect(url).toBe('https://logs/v1/datasets/tesk-golf-sim/ingest')
  const [line] = JSON.parse(String(request.body))
  expect(line).toMatchObject({
    message: '18 holes: https://store/18.png',
    verbosity: 'Warning',
    launcher_session_id: 'session',
  })
  expect(line).not.toHaveProperty('install_id')
})

test('a failed flush puts its lines before the newer ones and keeps the newest 5000', async () => {
  let answer = (_response: Response) => {}
  const bodies: string[] = []
  vi.stubGlobal('fetch', (_url: string, { body }: { body: string }) => {
    bodies.push(body)
    return new Promise<Response>(resolve => {
      answer = resolve
    })
  })
  const { shipper, target } = ship()
  for (let line = 0; line < 3000; line++) target.log(line)
  const failing = shipper.flushShippedLog()
  for (let line = 3000; line < 7000; line++) target.log(line)
  answer(new Response(null, { status: 503 }))
  await failing
  shipper.flushShippedLog()
  const kept = JSON.parse(bodies[1]!) as { message: string }[]
  expect([kept.length, kept[0]?.message, kept.at(-1)?.message]).toEqual([5000, '2000', '6999'])
})
