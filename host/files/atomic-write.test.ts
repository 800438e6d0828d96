import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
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
  await rm(folder, { recursive: true })
})
