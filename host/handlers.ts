import type {
  EventName,
  EventPayload,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from '../bridge/operations'

/** The page that made a request. Payloads for a page that is gone are dropped. */
export interface Caller {
  send<K extends EventName>(event: K, payload: EventPayload<K>): void
  /** Nobody hears an answer any more. */
  readonly isGone?: boolean
}

export type Handler<K extends RequestName> = (
  caller: Caller,
  ...args: RequestArgs<K>
) => RequestAnswer<K> | Promise<RequestAnswer<K>>

/** Each family of operations registers its handlers here once, at start-up. */
export interface HandlerTable {
  handle<K extends RequestName>(name: K, handler: Handler<K>): void
}

type AnyHandler = (caller: Caller, ...args: unknown[]) => unknown

/** Sees every registered handler and may put its own around it. */
export type HandlerWrap = (name: RequestName, handler: AnyHandler) => AnyHandler

export function createHandlers(wrap: HandlerWrap = (_name, handler) => handler) {
  const handlers = new Map<string, AnyHandler>()
  const table: HandlerTable = {
    handle(name, handler) {
      if (handlers.has(name)) throw new Error(`${name} is registered twice.`)
      handlers.set(name, wrap(name, handler as AnyHandler))
    },
  }
  return {
    table,
    async call(caller: Caller, name: string, args: unknown[]): Promise<unknown> {
      const handler = handlers.get(name)
      if (!handler) throw new Error(`This part of the launcher isn't built yet (${name}).`)
      return handler(caller, ...args)
    },
  }
}
