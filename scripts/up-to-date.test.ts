import { mkdir, mkdtemp, rename, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { buildIfChanged } from './up-to-date.mjs'

test('a program is built again for every change of what it is made from, and only then', async () => {
  const checkout = await mkdtemp(join(tmpdir(), 'checkout-'))
  onTestFinished(() => rm(checkout, { recursive: true }))
  const at = (path: string) => join(checkout, path)
  for (const folder of ['ui/map', 'docs', 'dist', 'node_modules']) {
    await mkdir(at(folder), { recursive: true })
  }
  const old = new Date(0)
  const write = async (path: string, text: string) => {
    await writeFile(at(path), text)
    // As a switch of branches may leave it.
    if (!path.startsWith('dist')) await utimes(at(path), old, old)
  }
  await write('ui/map/a.ts', '1')
  await write('ui/b.ts', '1')
  let builds = 0
  const buildsAfter = async (change: () => Promise<unknown>) => {
    await change()
    const before = builds
    await buildIfChanged('program', /^host/, () => write('dist/host.js', `${++builds}`), checkout)
    return builds - before
  }
  const changes: [string, () => Promise<unknown>, number][] = [
    ['a first start', async () => {}, 1],
    ['nothing', async () => {}, 0],
    ['a source of the same size and time', () => write('ui/map/a.ts', '2'), 1],
    ['a renamed source', () => rename(at('ui/b.ts'), at('ui/c.ts')), 1],
    ['a deleted source', () => rm(at('ui/c.ts')), 1],
    ['other packages', () => write('node_modules/.package-lock.json', '{}'), 1],
    ['settings', () => write('.env', 'A=1'), 1],
    ['a page of the docs', () => write('docs/a.md', '1'), 0],
    ['what another program has built', () => write('dist/bench.js', '1'), 0],
    ['a result that was built over', () => write('dist/host.js', 'other'), 1],
    ['a deleted result', () => rm(at('dist/host.js')), 1],
  ]
  for (const [what, change, expected] of changes) {
    expect([what, await buildsAfter(change)]).toEqual([what, expected])
  }
  await write('ui/map/a.ts', '3')
  const broken = () => Promise.reject(new Error('no'))
  await expect(buildIfChanged('program', /^host/, broken, checkout)).rejects.toThrow('no')
  expect(await buildsAfter(async () => {})).toBe(1)
})
