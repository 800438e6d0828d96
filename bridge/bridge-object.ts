import {
  type Bridge,
  type EventName,
  type EventPayload,
  eventNames,
  type RequestName,
  requestNames,
  type Unsubscribe,
} from './operations'
import type { PlatformName } from './platform'

/** What carries requests and events between the page and the host. */
export interface BridgeChannel {
  request(name: RequestName, args: unknown[]): Promise<unknown>
  subscribe(name: EventName, listener: (payload: never) => void): Unsubscribe
}

/** Builds the page's `qz` from the operation table, over any channel. */
export function createBridgeObject(platform: PlatformName, channel: BridgeChannel): Bridge {
  const members: Record<string, unknown> = { isDesktop: true, platform }
  for (const name of requestNames) {
    members[name] = (...args: unknown[]) => channel.request(name, args)
  }
  members.takeGameEdits = (
    courseId: unknown,
    seq: unknown,
    dropped: unknown = [],
    ...aside: unknown[]
  ) => channel.request('takeGameEdits', [courseId, seq, dropped, ...aside])
  for (const name of eventNames) {
    members[`on${name.charAt(0).toUpperCase()}${name.slice(1)}`] = (
      listener: (payload: EventPayload<typeof name>) => void,
    ) => channel.subscribe(name, listener as (payload: never) => void)
  }
  return Object.freeze(members) as Bridge
}

/** The listeners of one page: the same function may be subscribed twice. */
export function createListeners() {
  const byEvent = new Map<EventName, Set<{ listener: (payload: never) => void }>>()
  return {
    subscribe(name: EventName, listener: (payload: never) => void): Unsubscribe {
      const entry = { listener }
      const entries = byEvent.get(name) ?? new Set()
      byEvent.set(name, entries.add(entry))
      return () => {
        entries.delete(entry)
      }
    },
    emit(name: EventName, payload: unknown): void {
      for (const { listener } of [...(byEvent.get(name) ?? [])]) {
        try {
          listener(payload as never)
        } catch (error) {
          // One listener's fault must not keep the payload from the others.
          console.error(error)
        }
      }
    },
  }
}
