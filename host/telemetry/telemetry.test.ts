/*
 * Checks telemetry from tracked event to posted batch, with a faked clock and a faked fetch. Each
 * test starts runs through run in a folder of its own, and a second run in the same folder plays
 * the next launch, which finds the outbox and state files of the one before. The variable status
 * decides how the server answers, and sent collects the batches it accepted. The last tests cover
 * the install id file and the card names.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHandlers } from '../handlers'
import { type DeviceInfo, gpuNameOf } from './device-info'
import { readInstallId } from './install-id'
import { startTelemetry } from './telemetry'
import { operationOutcome } from './timed-operations'

type Sent = {
  sessionId: string
  token: string | undefined
  session?: unknown
  sessionEnd?: { endReason: string; endedAt: string }
  events?: { name: string; target?: string }[]
}

let status = 200
let sent: Sent[] = []
beforeEach(() => {
  status = 200
  sent = []
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('fetch', async (_url: string, request: { body: string; headers: object }) => {
    const { Authorization: token } = request.headers as { Authorization?: string }
    // Refused batches are not recorded, so a retried batch shows up once, when it is finally
    // accepted.
    if (status === 200) sent.push({ ...JSON.parse(request.body), token })
    return new Response('reason', { status })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const newFolder = () => mkdtempSync(join(tmpdir(), 'telemetry-'))
const minute = () => vi.advanceTimersByTimeAsync(60_000)

async function run(userDataFolder: string) {
  const telemetry = startTelemetry({
    userDataFolder,
    apiBaseUrl: 'https://api',
    installId: 'install',
    collectDeviceInfo: async () => ({ app: 'launcher' }) as DeviceInfo,
  })
  const handlers = createHandlers(telemetry.wrapHandler)
  telemetry.register(handlers.table)
  const call = (name: string, ...args: unknown[]) => handlers.call({ send() {} }, name, args)
  // Lets the pending promises settle, so the batch with the device has already been tried when run
  // returns.
  await vi.advanceTimersByTimeAsync(0)
  return { telemetry, handlers, call }
}

test('events go out in batches of 500 a minute, the device with the first batch only', async () => {
  const { call } = await run(newFolder())
  await call('telemetrySetAuth', 'player')
  for (let event = 0; event < 1200; event++) await call('telemetryTrack', { name: 'x' })
  await call('telemetryTrack', { name: 7 })
  for (let period = 0; period < 4; period++) await minute()
  // The first batch left during run and has no events. The 1200 events then take three minutes,
  // and the fourth minute sends a batch without events. The event whose name is 7 is ignored, or
  // the third count would be 201.
  expect(sent.map(batch => batch.events?.length)).toEqual([undefined, 500, 500, 200, undefined])
  expect(sent.map(batch => 'session' in batch)).toEqual([true, false, false, false, false])
  expect(sent[1]?.token).toBe('Bearer player')
})

test('a killed run is closed by the next one, a clean end is sent by it; both without a login', async () => {
  const folder = newFolder()
  const killed = await run(folder)
  const { lastSeenAt } = JSON.parse(readFileSync(join(folder, 'telemetry-state.json'), 'utf8'))
  // Plays the kill: without its timer the first run writes nothing more, and its state file still
  // names an open session.
  vi.clearAllTimers()

  sent = []
  const second = await run(folder)
  const closed = sent.find(batch => batch.sessionEnd)
  expect(closed).toMatchObject({
    sessionId: killed.telemetry.sessionId,
    sessionEnd: { endReason: 'unknown', endedAt: lastSeenAt },
  })

  await second.call('telemetrySetAuth', 'player')
  await second.call('telemetryTrack', { name: 'last' })
  sent = []
  second.telemetry.endSession()
  second.telemetry.endSession()
  await minute()
  // Ending only stores the last batch, and the second call returns at once. The timer is cleared,
  // so the minute that passes sends nothing either.
  expect(sent).toEqual([])

  await run(folder)
  const ends = sent.filter(batch => batch.sessionEnd)
  // Exactly one end is expected: the clean end emptied the state file, so the third run adds no
  // "unknown" end for the same session.
  expect(ends).toMatchObject([
    { sessionId: second.telemetry.sessionId, sessionEnd: { endReason: 'quit' } },
  ])
  // The event was tracked under a login, yet its batch goes out without a token because a later
  // run carries it.
  expect(ends[0]).toMatchObject({ events: [{ name: 'last' }], token: undefined })
})

test('an unreachable server keeps at most 200 batches; a rejected batch is dropped', async () => {
  const folder = newFolder()
  status = 500
  await run(folder)
  for (let period = 0; period < 205; period++) await minute()
  const stored = () => JSON.parse(readFileSync(join(folder, 'telemetry-outbox.json'), 'utf8'))
  // The run itself seals one batch and the 205 minutes one each, 206 in all, of which the oldest
  // six are dropped.
  expect(stored()).toHaveLength(200)
  status = 400
  await minute()
  await minute()
  // The outbox is saved before sending. The first minute with status 400 empties the queue in
  // memory, but the file shows it only after the second minute, when it holds just the newly
  // sealed batch.
  expect(stored()).toHaveLength(1)
})

test('timed operations report their outcome and pass answers and failures on', async () => {
  const { handlers, call } = await run(newFolder())
  handlers.table.handle('syncGame', async () => {
    throw new Error('A game sync is already in progress')
  })
  handlers.table.handle('launchGame', () => ({ launched: false }) as never)
  handlers.table.handle('getSettings', () => ({}) as never)
  await expect(call('syncGame')).rejects.toThrow('already in progress')
  expect(await call('launchGame')).toEqual({ launched: false })
  await call('getSettings')
  await minute()
  // The list must match in length, which also proves that getSettings, not a timed operation, was
  // not reported.
  expect(sent.at(-1)?.events).toMatchObject([
    { name: 'launcher.syncGame', target: 'error' },
    { name: 'launcher.launchGame', target: 'failed' },
  ])
  // An empty error text is no failure, and a cancelled result stays cancelled even with ok set to
  // false.
  const results = [undefined, { ok: true, error: '' }, { cancelled: true, ok: false }]
  expect(results.map(operationOutcome)).toEqual(['ok', 'ok', 'cancelled'])
})

test('the install id is shared, kept whatever its case, and written beside other fields', () => {
  const path = join(newFolder(), 'TeskGolf', 'telemetry.json')
  const made = readInstallId(path)
  expect(readInstallId(path)).toBe(made)
  const upper = JSON.stringify({ installId: made.toUpperCase() })
  writeFileSync(path, upper)
  expect(readInstallId(path)).toBe(made)
  // An id in capitals is valid: it is answered in lower case and the file is left untouched.
  expect(readFileSync(path, 'utf8')).toBe(upper)
  writeFileSync(path, '{"installId":"none","game":1}')
  const renewed = readInstallId(path)
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ installId: renewed, game: 1 })
})

// The rows take different ways through gpuNameOf: an id in brackets, a renderer prefix, brackets
// without a comma, a text without the ANGLE wrapper, and nothing at all.
test.each([
  [
    'ANGLE (NVIDIA, NVIDIA GeForce RTX 3080 (0x00002206) Direct3D11 vs_5_0 ps_5_0, D3D11)',
    'NVIDIA GeForce RTX 3080',
  ],
  ['ANGLE (Apple, ANGLE Metal Renderer: Apple M1 Pro, Unspecified Version)', 'Apple M1 Pro'],
  ['ANGLE (AMD Radeon RX 580 Direct3D vs_3_0)', 'AMD Radeon RX 580'],
  ['Mesa Intel(R) UHD Graphics OpenGL 4.6', 'Mesa Intel(R) UHD Graphics'],
  ['', ''],
])('the card in %j is %j', (renderer, name) => {
  expect(gpuNameOf(renderer)).toBe(name)
})
