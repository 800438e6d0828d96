import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { noise, syncBench, textTree } from './sync.fixture'

const disks: string[] = []
afterEach(() => {
  for (const disk of disks.splice(0)) execFileSync('umount', [disk])
})

/** A disk of the given size in memory, where this process may make one. */
function mountSmallDisk(folder: string, size: string): boolean {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return false
  mkdirSync(folder, { recursive: true })
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size}`, 'tmpfs', folder], {
      stdio: 'ignore',
    })
  } catch {
    return false
  }
  disks.push(folder)
  return true
}

test('an update that fills the disk says so, loses nothing, and goes on with more room', async ({
  skip,
}) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const bench = await syncBench()
  if (!mountSmallDisk(bench.installDir, '1200k')) skip('needs the right to mount a disk')
  const parts = (...seeds: number[]) => Buffer.concat(seeds.map(seed => noise(seed, 100_000)))
  const own = { 'Saved/player.sav': 'my round' }
  await bench.write('Saved/player.sav', own['Saved/player.sav'])
  const one = { 'a.pak': parts(1, 2, 3, 4, 5), b: 'one' }
  await bench.feed.publish({ version: '1', content: one, chunkSize: 100_000 })
  await bench.sync()

  const two = { 'a.pak': parts(1, 6, 3, 7, 8), b: 'two', 'c.pak': parts(10, 11, 12, 13, 14, 15) }
  await bench.feed.publish({ version: '2', content: two, chunkSize: 100_000 })
  await expect(bench.sync()).rejects.toThrow(
    `Couldn't write to ${bench.installDir}: the disk is full (ENOSPC: no space left on device`,
  )
  const left = await bench.files()
  expect([one['a.pak'], two['a.pak']].map(bytes => bytes.toString('latin1'))).toContain(
    left['a.pak'],
  )
  expect(left).toMatchObject(own)
  expect(Object.keys(left).filter(path => path.includes('.qztmp'))).toEqual([])

  execFileSync('mount', ['-o', 'remount,size=5m', bench.installDir])
  expect(await bench.sync()).toMatchObject({ ok: true, version: '2' })
  expect(await bench.files()).toEqual({ ...textTree(two), ...own })
})
