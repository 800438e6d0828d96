import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { otherPeople } from './other-people'

const ann = process.getuid?.() ?? 1000

async function computer(users: string[], groups: string[] = []) {
  const root = await mkdtemp(join(tmpdir(), 'people-'))
  onTestFinished(() => rm(root, { recursive: true }))
  await mkdir(join(root, 'etc'))
  await writeFile(join(root, 'etc/passwd'), users.join('\n'))
  await writeFile(join(root, 'etc/group'), groups.join('\n'))
  return otherPeople(root)
}

const own = `ann:x:${ann}:70::/home/ann:/bin/sh`
const sync = 'sync:x:5:60::/:/bin/sync'
const machines = 'machines:x:64055:60::/var/lib:/usr/sbin/nologin'
const guest = 'guest:x:4001:81::/srv:/usr/sbin/nologin'
const ben = 'ben:x:4000:80::/home/ben:/bin/sh'

const eve = 'eve:x:512:82::/home/eve:/bin/sh'

const services = [
  'syslog:x:104:111::/home/syslog:/usr/sbin/nologin',
  'snap_daemon:x:584788:584788::/nonexistent:/usr/bin/false',
  'nixbld1:x:30001:30000:Nix build user 1:/var/empty:/run/current-system/sw/bin/nologin',
]

const isWindows = process.platform === 'win32'

test.skipIf(isWindows)('a player is alone only where that is certain', async () => {
  const lists = [
    [own, sync, machines, ...services],
    [own, ben],
    [own, guest],
    [own, eve],
    [sync],
    [],
  ]
  const computers = await Promise.all(lists.map(users => computer(users)))
  expect(computers.map(({ areHere }) => areHere)).toEqual([false, true, true, true, true, true])
})

test.skipIf(isWindows).each([
  { whose: "the player's own", entry: 'ann:x:70:', isShared: false },
  { whose: "services'", entry: 'media:x:60:sync,ann', isShared: false },
  { whose: "another person's own", entry: 'ben:x:80:', isShared: true },
  { whose: "a family's", entry: 'family:x:90:ann,ben', isShared: true },
  { whose: 'one with somebody from the network', entry: 'team:x:91:ann,eve', isShared: true },
])('whether other people may be in a group: $whose', async ({ entry, isShared }) => {
  const people = await computer([own, sync, machines, ben], [entry])
  expect(people.mayBeIn(Number(entry.split(':')[2]))).toBe(isShared)
  expect(people.mayBeIn(5555)).toBe(true)
})

test.skipIf(isWindows)("on a Mac, people's folders tell who is there", async () => {
  const root = await mkdtemp(join(tmpdir(), 'people-'))
  onTestFinished(() => rm(root, { recursive: true }))
  await mkdir(join(root, 'Users/ann'), { recursive: true })
  await mkdir(join(root, 'etc'))
  await writeFile(join(root, 'etc/passwd'), '##\n# User Database\nroot:*:0:0:Admin:/:/bin/sh\n')
  expect((await otherPeople(root)).areHere).toBe(false)
})
