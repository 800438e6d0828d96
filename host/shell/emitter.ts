type Listener<T extends unknown[]> = (...args: T) => void

/** Typed events for what lives as long as the program. */
export class Emitter<Events extends { [K in keyof Events]: unknown[] }> {
  #listeners: { [K in keyof Events]?: Listener<Events[K]>[] } = {}

  on<K extends keyof Events>(event: K, listener: Listener<Events[K]>): void {
    const listeners = (this.#listeners[event] ??= [])
    listeners.push(listener)
  }

  emit<K extends keyof Events>(event: K, ...args: Events[K]): void {
    for (const listener of this.#listeners[event] ?? []) listener(...args)
  }
}
