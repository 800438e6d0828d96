import { useSyncExternalStore } from 'react'

/** One value outside React's rendering, for what changes many times a second. */
export interface ValueStore<T> {
  get(): T
  set(value: T): void
  /** Returns the removal of the listener. */
  subscribe(listener: (value: T) => void): () => void
}

export function createValueStore<T>(initial: T): ValueStore<T> {
  let value = initial
  const listeners = new Set<{ call: (value: T) => void }>()
  return {
    get: () => value,
    set: next => {
      value = next
      for (const { call } of listeners) call(next)
    },
    subscribe: call => {
      // A record of its own, so that one function may listen twice.
      const listener = { call }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

export function useStoreValue<T>({ subscribe, get }: ValueStore<T>): T {
  return useSyncExternalStore(subscribe, get)
}
