import { vi } from 'vitest'

/** The real worker, in the test's own thread. It works when told to, so that a test decides what is still under way. */
export async function startedWorkers() {
  vi.resetModules()
  const workers: SlowWorker[] = []

  class SlowWorker extends EventTarget {
    readonly inbox: unknown[] = []
    readonly terminate = vi.fn()

    constructor() {
      super()
      workers.push(this)
    }

    postMessage(message: unknown) {
      this.inbox.push(structuredClone(message))
    }

    reply = (data: unknown) => this.dispatchEvent(new MessageEvent('message', { data }))

    async work() {
      const asked = this.inbox.splice(0) as { isKept?: boolean }[]
      let awaited = asked.filter(({ isKept }) => !isKept).length
      await new Promise<void>(resolve => {
        scope.postMessage = data => {
          this.reply(structuredClone(data))
          if (--awaited === 0) resolve()
        }
        for (const data of asked) scope.onmessage({ data })
        if (awaited === 0) resolve()
      })
      await settled()
    }
  }

  const scope = {
    onmessage: (_: { data: unknown }) => {},
    postMessage: (_: unknown) => {},
    reportError(error: unknown) {
      throw error
    },
  }
  vi.stubGlobal('self', scope)
  vi.stubGlobal('Worker', SlowWorker)
  await import('../../workers/course-map')
  return workers
}

/** Whoever asks the worker has looked first for what was kept. */
export const settled = () => new Promise(resolve => setImmediate(resolve))
