import { mkdir, mkdtemp, open, readdir, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeFileAtomically } from './atomic-write'

test('a write that cannot finish leaves the old content and no temporary file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'atomic-'))
  const path = join(folder, 'new', 'settings.json')
  await writeFileAtomically(path, 'old', `${path}.tmp-1`)

  await mkdir(join(folder, 'new', 'taken'))
  await mkdir(join(folder, 'new', 'taken', 'x'))
  await expect(
    writeFileAtomically(join(folder, 'new', 'taken'), 'x', `${path}.tmp-1`),
  ).rejects.toThrow()
  await expect(writeFileAtomically(path, 'x', join(folder, 'none', 'x'))).rejects.toThrow()

  expect(await readFile(path, 'utf8')).toBe('old')
  expect(await readdir(join(folder, 'new'))).toEqual(['settings.json', 'taken'])
  // Nobody else may look into a folder that was made for it.
  if (process.platform !== 'win32') expect((await stat(join(folder, 'new'))).mode & 0o77).toBe(0)
  await rm(folder, { recursive: true })
})

test('a reader only delays a write, and the last write is what stays', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'atomic-'))
  const path = join(folder, 'course.json')
  await writeFileAtomically(path, 'old', `${path}.0`)

  // Windows replaces no file that is open.
  const reader = await open(path)
  setTimeout(() => reader.close(), 200)
  const long = new Uint8Array(20_000_000)
  await Promise.all([
    writeFileAtomically(path, long, `${path}.1`),
    writeFileAtomically(path, 'new', `${path}.2`),
  ])
  expect(await readFile(path)).toHaveLength('new'.length)
  expect(await readdir(folder)).toEqual(['course.json'])
  await rm(folder, { recursive: true })
})
