import { beforeEach, expect, test, vi } from 'vitest'
import { AssetConvertError } from './asset-convert-error'
import type { ConvertJob, ConvertReply } from './convert-types'

const started: FakeWorker[] = []

class FakeWorker {
  jobs: ConvertJob[] = []
  isEnded = false
  onmessage?: (event: { data: ConvertReply }) => void
  onerror?: (event: { message?: string }) => void
  constructor() {
    started.push(this)
  }
  postMessage(message: ConvertJob | null | 'encoders') {
    // The other two messages only hand over ports, so the list holds nothing but conversions.
    if (message && message !== 'encoders') this.jobs.push(message)
  }
  terminate() {
    this.isEnded = true
  }
  reply(data: object) {
    this.onmessage!({ data: data as ConvertReply })
  }
}

// Four cores give two packers, so the list has a second worker to crash.
vi.stubGlobal('navigator', { hardwareConcurrency: 4 })
vi.stubGlobal('Worker', FakeWorker)
beforeEach(() => {
  started.length = 0
  vi.resetModules()
})

test('each job hears only of itself, and of nothing after its end', async () => {
  const { convertModel } = await import('./convert-model')
  const steps: string[] = []
  const jobs = ['a', 'b'].map(name => convertModel([], {}, step => steps.push(`${name} ${step}`)))
  const [worker] = started as [FakeWorker]
  expect(worker.jobs.map(({ id }) => id)).toEqual([1, 2])

  worker.reply({ id: 2, type: 'progress', step: 'Reading', fraction: 0 })
  worker.reply({ id: 2, type: 'done', result: 'of b' })
  // The job ended with the reply before, so this step must not reach its callback.
  worker.reply({ id: 2, type: 'progress', step: 'late', fraction: 1 })
  worker.reply({ id: 1, type: 'error', reasons: ['Too long', 'Too wide'] })
  expect(await jobs[1]).toBe('of b')
  await expect(jobs[0]).rejects.toMatchObject({ reasons: ['Too long', 'Too wide'] })
  expect(steps).toEqual(['b Reading'])
})

test('a worker that dies fails all its jobs, and the next job gets a new one', async () => {
  const { convertModel } = await import('./convert-model')
  const jobs = [1, 2, 3].map(() => convertModel([], {}).catch((error: Error) => error.message))
  // Any of them: here one that packs pictures.
  started[1]!.onerror!({})
  const reason = 'The converter stopped: it ran out of memory or crashed'
  expect(await Promise.all(jobs)).toEqual([reason, reason, reason])
  const before = started.splice(0)
  expect(before.every(({ isEnded }) => isEnded)).toBe(true)

  void convertModel([], {})
  // The count of ids goes on across workers: three jobs died, so this one is the fourth.
  expect(started[0]!.jobs.map(({ id }) => id)).toEqual([4])
})

test('a refusal without reasons still says something', () => {
  expect(new AssetConvertError([])).toMatchObject({
    name: 'AssetConvertError',
    reasons: [],
    message: "The asset couldn't be converted.",
  })
})
