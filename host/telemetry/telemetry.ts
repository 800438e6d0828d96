/*
 * Collects usage events in memory, seals them into a batch each minute and posts the batches
 * oldest first. Two files in the user data folder carry state between runs: the outbox lists
 * unsent batches, and the state file names the open session and when it was last seen. At the
 * start, leftovers of earlier runs are queued before anything new. Each tick then seals, saves and
 * sends in that order, and endSession seals and saves without sending.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { apiHeaders } from '../../server/api-headers'
import { telemetryBatchAddress } from '../../server/telemetry'
import type { TelemetryEvent } from '../../server/types/telemetry'
import type { HandlerTable, HandlerWrap } from '../handlers'
import { apiAddress } from '../network/api-address'
import type { DeviceInfo } from './device-info'
import { readInstallId } from './install-id'
import { wrapTimedOperations } from './timed-operations'

const period = 60_000
const eventsPerBatch = 500
/**
 * Counted in batches, not events: at one a minute this covers 200 minutes without a server.
 */
const queueLength = 200
const sendTime = 30_000

interface SessionEnd {
  endedAt: string
  endReason: 'quit' | 'unknown'
}

interface TelemetryBatch {
  installId: string
  sessionId: string
  session?: DeviceInfo
  sessionEnd?: SessionEnd
  events?: TelemetryEvent[]
}

/** `carried`: taken over from an earlier run, whose player may have been another one. */
type QueueEntry = { batch: TelemetryBatch; carried: boolean }

export interface TelemetryOptions {
  userDataFolder: string
  /** Empty for the development server of this machine. */
  apiBaseUrl: string
  installId?: string
  collectDeviceInfo(): Promise<DeviceInfo>
}

export interface Telemetry {
  installId: string
  sessionId: string
  /** Goes around every handler as it is registered. */
  wrapHandler: HandlerWrap
  register(handlers: HandlerTable): void
  queueTelemetryEvent(event: { name: string; target?: string; value?: number }): void
  /** Keeps the last batch for the next run; sends nothing. Runs once, however often it is called. */
  endSession(): void
}

/**
 * How the launcher is used: events are cut into a batch each minute and sent to the
 * server; what is unsent when the program ends goes out with the next run.
 */
export function startTelemetry(options: TelemetryOptions): Telemetry {
  const outboxFile = join(options.userDataFolder, 'telemetry-outbox.json')
  const stateFile = join(options.userDataFolder, 'telemetry-state.json')
  const apiBase = apiAddress(options.apiBaseUrl)
  const installId = options.installId ?? readInstallId()
  const sessionId = randomUUID()

  let events: TelemetryEvent[] = []
  let queue: QueueEntry[] = []
  let token: string | undefined
  let unsentDevice: DeviceInfo | undefined
  let sending = false
  let ended = false
  const sessionOver = new AbortController()

  function enqueue(entry: QueueEntry): void {
    queue.push(entry)
    // Keeps the newest entries and drops from the front.
    if (queue.length > queueLength) queue = queue.slice(-queueLength)
  }

  function loadCarriedBatches(): void {
    const outbox = readJson(outboxFile)
    // The stored batches are queued before the end of the session that left them, so the server
    // gets that end last.
    for (const batch of Array.isArray(outbox) ? outbox : []) enqueue({ batch, carried: true })
    const state = readJson(stateFile) as { openSessionId?: unknown; lastSeenAt?: unknown } | null
    const { openSessionId, lastSeenAt } = state ?? {}
    // A clean end leaves an empty object in the state file, so without an id there is no session
    // to close.
    if (typeof openSessionId !== 'string' || typeof lastSeenAt !== 'string') return
    // The killed run could not note its end, so the time of its last tick is used.
    const sessionEnd: SessionEnd = { endedAt: lastSeenAt, endReason: 'unknown' }
    enqueue({ batch: { installId, sessionId: openSessionId, sessionEnd }, carried: true })
  }

  function queueTelemetryEvent(event: { name: string; target?: string; value?: number }): void {
    if (!ended) events.push({ id: randomUUID(), at: new Date().toISOString(), ...event })
  }

  // Takes up to 500 events and leaves the rest for the next call. Without events a batch is still
  // queued, with only the ids and whatever else is due.
  function sealTelemetryBatch(sessionEnd?: SessionEnd): void {
    const sealed = events.slice(0, eventsPerBatch)
    events = events.slice(eventsPerBatch)
    enqueue({
      batch: {
        installId,
        sessionId,
        ...(unsentDevice && { session: unsentDevice }),
        ...(sessionEnd && { sessionEnd }),
        ...(sealed.length > 0 && { events: sealed }),
      },
      carried: false,
    })
    // The queued batch holds the device now and is retried until it is delivered or dropped, so
    // later batches need not repeat it.
    unsentDevice = undefined
  }

  const saveTelemetryOutbox = () =>
    writeJson(
      outboxFile,
      queue.map(({ batch }) => batch),
    )

  async function post({ batch, carried }: QueueEntry): Promise<'done' | 'later'> {
    const response = await fetch(apiBase + telemetryBatchAddress, {
      method: 'POST',
      headers: apiHeaders({ apiBaseUrl: apiBase, accessToken: carried ? null : token }),
      body: JSON.stringify(batch),
      signal: AbortSignal.any([sessionOver.signal, AbortSignal.timeout(sendTime)]),
    })
    // Counts as done, so that a batch the server refuses does not block those behind it. Other
    // failures keep the batch for a later tick.
    if (response.status === 400) {
      const reason = await response.text().catch(() => '')
      console.warn('[telemetry] batch rejected:', reason.slice(0, 500))
      return 'done'
    }
    await response.body?.cancel()
    return response.ok ? 'done' : 'later'
  }

  async function sendTelemetryBatch(): Promise<void> {
    // A slow pass may still be running when the next tick comes; a second one would post the same
    // batch twice.
    if (sending) return
    sending = true
    // Looks up the head anew each round because the queue is replaced, not changed in place. The
    // first failure ends the pass, which keeps the order.
    for (let entry = queue[0]; entry && !ended; entry = queue[0]) {
      const sent = entry
      if ((await post(sent).catch(() => 'later')) === 'later') break
      // Not simply the first: a full queue may have dropped it meanwhile.
      queue = queue.filter(queued => queued !== sent)
    }
    sending = false
  }

  function telemetryTick(): void {
    // The device description may arrive after endSession; a tick then would mark the session as
    // open again.
    if (ended) return
    sealTelemetryBatch()
    // Saved before sending, so a program killed during a request still has the batch on disk.
    saveTelemetryOutbox()
    writeJson(stateFile, { openSessionId: sessionId, lastSeenAt: new Date().toISOString() })
    sendTelemetryBatch()
  }

  loadCarriedBatches()
  options
    .collectDeviceInfo()
    .then(device => {
      // Set before the first tick, so the device goes out with the batch sealed there. If the
      // description fails, the timer still ticks and the batches go without it.
      unsentDevice = device
      telemetryTick()
    })
    .catch(error => console.warn('[telemetry] this machine could not be described:', error))
  const timer = setInterval(telemetryTick, period)
  // The timer alone must not keep the process alive.
  timer.unref()
  console.log(`[telemetry] session ${sessionId}, install ${installId}`)

  return {
    installId,
    sessionId,
    wrapHandler: wrapTimedOperations(queueTelemetryEvent),
    queueTelemetryEvent,
    register(handlers) {
      handlers.handle('telemetryTrack', (_caller, event) => {
        if (typeof event?.name === 'string') queueTelemetryEvent(event)
      })
      handlers.handle('telemetrySetAuth', (_caller, given) => {
        // Anything but a filled string logs out. The token is read when a batch is posted, so
        // events tracked before a login in the same run may go out under it.
        token = typeof given === 'string' && given !== '' ? given : undefined
      })
    },
    endSession() {
      if (ended) return
      clearInterval(timer)
      // Leaves at most 500 events for the batch that carries the end: 1200 events make two full
      // batches here and one of 200 below.
      while (events.length > eventsPerBatch) sealTelemetryBatch()
      sealTelemetryBatch({ endedAt: new Date().toISOString(), endReason: 'quit' })
      saveTelemetryOutbox()
      // Without this the next run would close the session a second time, as "unknown".
      writeJson(stateFile, {})
      ended = true
      // The outbox holds the batch: a silent server must not keep the program from ending.
      sessionOver.abort()
    },
  }
}

/**
 * A missing or broken file reads as null, so a first run simply starts with nothing carried over.
 */
function readJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}

/** Written at once, so that nothing older can land after a session's end. */
function writeJson(path: string, content: unknown): void {
  try {
    writeFileSync(path, JSON.stringify(content))
  } catch (error) {
    console.warn(`[telemetry] could not write ${path}`, error)
  }
}
