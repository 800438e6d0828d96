/** The web app has no host, so it sends its usage events and console lines itself. */
import { apiHeaders } from '../../../server/api-headers'
import { clientLogsAddress, telemetryBatchAddress } from '../../../server/telemetry'
import type { TelemetryEvent } from '../../../server/types/telemetry'
import { buildConfig } from '../build-config'
import { getSession } from '../session'
import { type ClientLogLine, captureConsole } from './console-capture'
import { setPageCrashReportUser } from './crash-reports'
import { onFirstInput } from './first-input'
import { lastReportedRoute, takeNewRoute, watchRouteChanges } from './route'
import { browserLabel, getInstallId, readAttribution } from './visitor'

const flushIntervalMs = 60_000
const mostEvents = 500
const mostLines = 50

// Browsers refuse a request that outlives its page when all such bodies together pass
// 64 KiB. A little is left for what browsers count beside the bodies.
const partingBytes = 63 * 1024

export function startWebTelemetry(): void {
  const ids = { installId: getInstallId(), sessionId: crypto.randomUUID() }
  const session = describeSession()
  const lines = captureConsole()
  const events: TelemetryEvent[] = []
  let isSessionSent = false
  let isOver = false

  function track(event: Pick<TelemetryEvent, 'name' | 'target' | 'value'>) {
    events.push({ id: crypto.randomUUID(), ...event, at: new Date().toISOString() })
  }

  function reportRoute() {
    const target = takeNewRoute(false)
    if (target === null) return
    setPageCrashReportUser()
    track({ name: 'page.view', target })
  }

  async function flush(isFinal: boolean) {
    if (isOver) return
    isOver = isFinal
    const carriesSession = !isSessionSent
    isSessionSent = true

    const endedAt = new Date().toISOString()
    const frame = {
      ...ids,
      ...(carriesSession && { session }),
      ...(isFinal && { sessionEnd: { endedAt, endReason: 'quit' } }),
    }
    // The end of the session matters most, then the events, then the console lines.
    let room = isFinal ? partingBytes - bytesOf(frame) : Number.POSITIVE_INFINITY
    const taken = events.splice(0, countFitting(events.slice(0, mostEvents), room))
    room -= bytesOf(taken)
    sendLines(isFinal, room)

    const batch = taken.length > 0 ? { ...frame, events: taken } : frame
    const isDelivered = await post(telemetryBatchAddress, batch, isFinal)
    if (isDelivered || isFinal) return
    events.unshift(...taken)
    if (carriesSession) isSessionSent = false
  }

  function sendLines(isFinal: boolean, room: number) {
    const frame = { ...ids, ...(lastReportedRoute && { route: lastReportedRoute }) }
    const candidates = lines.slice(0, mostLines).map(asSent)
    const taken = candidates.slice(0, countFitting(candidates, room - bytesOf(frame)))
    if (taken.length === 0) return
    lines.splice(0, taken.length)
    void post(clientLogsAddress, { ...frame, lines: taken }, isFinal)
  }

  reportRoute()
  watchRouteChanges(reportRoute)
  onFirstInput(value => track({ name: 'ui.firstInput', value }))
  void flush(false)
  setInterval(() => {
    if (document.visibilityState === 'visible') void flush(false)
  }, flushIntervalMs)
  window.addEventListener('pagehide', () => void flush(true))
}

function describeSession() {
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number }
  const onScreen = (length: number) => Math.round(length * window.devicePixelRatio)
  return {
    app: 'web',
    os: 'web',
    osVersion: browserLabel(),
    ...(hardwareConcurrency && { cpuCores: hardwareConcurrency }),
    ...(deviceMemory && { ramMb: Math.round(deviceMemory * 1024) }),
    resX: onScreen(screen.width),
    resY: onScreen(screen.height),
    ...readAttribution(location.search, document.referrer, location.hostname),
    startedAt: new Date().toISOString(),
  }
}

function asSent({ at, level, message, repeats }: ClientLogLine) {
  return { at, level, message: repeats > 1 ? `${message} (×${repeats})` : message }
}

/** How many leading items fit into the room, each written as JSON with its comma. */
function countFitting(items: object[], room: number): number {
  // The name and the brackets of the list itself.
  let used = 16
  const tooMany = items.findIndex(item => (used += bytesOf(item) + 1) > room)
  return tooMany < 0 ? items.length : tooMany
}

function bytesOf(value: object): number {
  return new TextEncoder().encode(JSON.stringify(value)).length
}

/** True when the server took the batch, or refused it in a way that sending again won't mend. */
async function post(path: string, body: object, keepalive: boolean): Promise<boolean> {
  const token = getSession()?.tokens.accessToken
  try {
    // Not through the API client: a rejected token must not end the session here.
    const response = await fetch(buildConfig.apiBaseUrl + path, {
      method: 'POST',
      headers: apiHeaders({ apiBaseUrl: buildConfig.apiBaseUrl, accessToken: token }),
      body: JSON.stringify(body),
      keepalive,
    })
    return response.ok || response.status === 400
  } catch {
    return false
  }
}
