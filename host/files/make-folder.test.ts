import { chmod, mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeFolder } from './make-folder'

test.skipIf(process.platform === 'win32')(
  'folders that are made at once, one in the other, are all shared like the one around them',
  async () => {
    const around = await mkdtemp(join(tmpdir(), 'shared-'))
    await chmod(around, 0o777)
    const folders = Array.from({ length: 50 }, (_, n) => [
      join(around, `${n}`),
      join(around, `${n}/in`),
    ])
    await Promise.all(folders.flat().map(makeFolder))
    const modes = await Promise.all(
      folders.flat().map(async path => (await stat(path)).mode & 0o022),
    )
    expect(new Set(modes)).toEqual(new Set([0o022]))
    await rm(around, { recursive: true })
  },
)
