import { createBridgeObject, createListeners } from './bridge-object'
import type {
  Bridge,
  EventName,
  EventPayload,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from './operations'
import type { PlatformName } from './platform'

export type FakeAnswers = {
  [K in RequestName]?: (...args: RequestArgs<K>) => RequestAnswer<K> | Promise<RequestAnswer<K>>
}

/**
 * A bridge in memory, for tests and for looking at pages without a host.
 * Values are copied as on the real one; an operation without an answer rejects.
 */
export function createFakeBridge(given: FakeAnswers = {}, platform: PlatformName = 'linux') {
  const answers: FakeAnswers = { listHostJobs: () => [], ...given }
  const listeners = createListeners()
  const calls: { name: RequestName; args: unknown[] }[] = []
  const bridge: Bridge = createBridgeObject(platform, {
    subscribe: listeners.subscribe,
    async request(name, args) {
      const sent = structuredClone(args)
      calls.push({ name, args: sent })
      const answer = answers[name] as ((...args: unknown[]) => unknown) | undefined
      if (!answer) throw new Error(`The fake bridge has no answer for ${name}.`)
      return structuredClone(await answer(...sent))
    },
  })
  return {
    bridge,
    answers,
    calls,
    emit: <K extends EventName>(name: K, payload: EventPayload<K>) =>
      listeners.emit(name, structuredClone(payload)),
  }
}
