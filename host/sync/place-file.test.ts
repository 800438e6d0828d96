import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renameWithLockRetry } from './place-file'

vi.mock('node:fs/promises', async original => {
  const actual = await original<typeof import('node:fs/promises')>()
  return { ...actual, rename: vi.fn(actual.rename) }
})

let folder: string
beforeEach(async () => {
  vi.mocked(rename).mockReset()
  folder = await mkdtemp(join(tmpdir(), 'place-'))
  await writeFile(join(folder, 'game.pak'), 'old')
  await writeFile(join(folder, 'new'), 'new')
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
})
afterEach(async () => {
  vi.useRealTimers()
  await rm(folder, { recursive: true })
})

const locked = Object.assign(new Error('busy'), { code: 'EBUSY' })
const place = async () => {
  const started = Date.now()
  const result = renameWithLockRetry(join(folder, 'new'), join(folder, 'game.pak')).then(
    () => undefined,
    error => error,
  )
  let ended = false
  result.then(() => {
    ended = true
  })
  while (!ended) {
    await vi.advanceTimersByTimeAsync(10)
    await new Promise(resolve => setImmediate(resolve))
  }
  return { error: await result, ms: Date.now() - started }
}

test('waits until another program lets go of the file', async () => {
  vi.mocked(rename).mockRejectedValueOnce(locked).mockRejectedValueOnce(locked)
  expect((await place()).error).toBeUndefined()
  expect(await readFile(join(folder, 'game.pak'), 'utf8')).toBe('new')
})

test('gives up on a file that stays locked, names it, and leaves the new one', async () => {
  vi.mocked(rename).mockRejectedValue(locked)
  const { error, ms } = await place()
  expect(error.code).toBe('ELOCKED')
  expect(error.message).toContain(`Couldn't replace "game.pak" — it's locked by another program.`)
  expect(rename).toHaveBeenCalledTimes(9)
  expect(ms).toBeGreaterThanOrEqual(3490)
  expect(await readdir(folder)).toEqual(['game.pak', 'new'])
  expect(await readFile(join(folder, 'game.pak'), 'utf8')).toBe('old')
})
