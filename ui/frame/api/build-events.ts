/** Hears what the server has built for courses. Listeners for the same courses share one stream. */

import { buildEventsAddress } from '../../../server/directory'
import { buildConfig } from '../build-config'

type EventStream = {
  addEventListener(name: string, listener: () => void): void
  close(): void
}
export type StreamFactory = (url: string) => EventStream

const entries = new Map<string, { stream: EventStream; listeners: Set<() => void> }>()

export function buildEventsUrl(courseIds: (string | null | undefined)[]): string {
  const courses = courseIds.filter(id => !!id) as string[]
  return buildConfig.apiBaseUrl + buildEventsAddress(courses)
}

export function subscribeBuildEvents(
  url: string,
  listener: () => void,
  openStream: StreamFactory | undefined = defaultFactory(),
): () => void {
  if (!openStream) return () => {}
  const entry = entries.get(url) ?? open(url, openStream)
  // Wrapped, so that a function given twice counts as two listeners.
  const wake = () => listener()
  entry.listeners.add(wake)
  return () => {
    entry.listeners.delete(wake)
    if (entry.listeners.size > 0 || entries.get(url) !== entry) return
    entry.stream.close()
    entries.delete(url)
  }
}

function defaultFactory(): StreamFactory | undefined {
  return typeof EventSource === 'undefined' ? undefined : url => new EventSource(url)
}

function open(url: string, openStream: StreamFactory) {
  const listeners = new Set<() => void>()
  const stream = openStream(url)
  // A copy, because a listener may unsubscribe while it is called.
  const wake = () => {
    for (const listener of [...listeners]) listener()
  }
  let isReady = false
  stream.addEventListener('build', wake)
  stream.addEventListener('ready', () => {
    // A later one follows a broken connection, in which a build may have been missed.
    if (isReady) wake()
    isReady = true
  })
  const entry = { stream, listeners }
  entries.set(url, entry)
  return entry
}
