import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { errorMessage } from '../error-message'
import { tellsOfFullDisk, withFolderInMessage } from './folder-failure'
import { sweepUnfinishedWrites } from './sweep-unfinished-writes'

test("the system's own words for a failed write are explained, with what helps", async () => {
  const failure = (code: string, text: string) => Object.assign(new Error(text), { code })
  const full = errorMessage(failure('ENOSPC', 'ENOSPC: no space left on device, write'))
  expect(full).toBe(
    "Couldn't save: the disk is full (ENOSPC). Free some space on it, then try again.",
  )
  expect(errorMessage(failure('EBUSY', 'EBUSY: resource busy or locked, open'))).toMatch(
    /^Couldn't save: another program is using it/,
  )
  expect(errorMessage(failure('ENOSPC', "Couldn't save."))).toBe("Couldn't save.")
})

test.each([
  ['/media/ann/Disk', "the folder isn't there and can't be made"],
  ['/media/ann/Disk/TeskGolf/Content', "the launcher isn't allowed to"],
])('a disk may be away where no folder %s can be made: %s', (path, cause) => {
  const error = Object.assign(new Error('EACCES'), { code: 'EACCES', syscall: 'mkdir', path })
  const named = withFolderInMessage(error, '/media/ann/Disk/TeskGolf') as Error
  expect(named.message).toContain(cause)
})

test.each([
  ['OSError: 66049 requested and 20480 written', true],
  ['ERROR 3: TIFFAppendToStrip: No space left on device', true],
  ['ERROR 4: no such file', false],
])('a child program that said "%s" ended for want of space: %s', (text, expected) => {
  expect(tellsOfFullDisk(text)).toBe(expected)
})

test('only what ended processes have left unfinished is swept away', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'unfinished-'))
  const gone = 2 ** 31 - 1
  const kept = ['a.json', `b.${process.pid}.1.tmp`, 'notes.tmp']
  for (const name of [...kept, `a.${gone}.tmp`, `b.${gone}.2.tmp`, `c.${gone}-3.part`]) {
    await writeFile(join(folder, name), '')
  }
  await sweepUnfinishedWrites(folder)
  expect((await readdir(folder)).sort()).toEqual(kept)
  await rm(folder, { recursive: true })
})
