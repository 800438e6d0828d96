import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isSharedGroup } from './shared-group'

test('a group is shared once another person is in it', async () => {
  const lists = await mkdtemp(join(tmpdir(), 'groups-'))
  onTestFinished(() => rm(lists, { recursive: true }))
  const [ann, ben] = [process.getuid?.() ?? 1000, 4000]
  const users = ['sync:x:5:60::/:', `ann:x:${ann}:70::/:`, `ben:x:${ben}:80::/:`]
  const groups = ['own:x:70:', 'services:x:60:sync,ann', 'family:x:90:ann,ben']
  await writeFile(join(lists, 'passwd'), users.join('\n'))
  await writeFile(join(lists, 'group'), groups.join('\n'))
  const found = await Promise.all([60, 70, 80, 90].map(group => isSharedGroup(group, lists)))
  expect(found).toEqual([false, false, true, true])
  expect(await isSharedGroup(90, join(lists, 'none'))).toBe(false)
})
