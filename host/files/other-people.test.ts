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
const ben = 'ben:x:4000:80::/home/ben:/bin/sh'

test.skipIf(process.platform === 'win32')(
  'a player is alone only where the computer lists this player and no other person',
  async () => {
    const lists = [[own, sync, machines], [own, ben], [sync], []]
    const computers = await Promise.all(lists.map(users => computer(users)))
    expect(computers.map(({ areHere }) => areHere)).toEqual([false, true, true, true])
  },
)

test.skipIf(process.platform === 'win32')(
  'a group is a player’s own only while it certainly has no other person',
  async () => {
    const groups = {
      own: 'own:x:70:',
      services: 'services:x:60:sync,ann',
      'first group of another': 'ben:x:80:',
      family: 'family:x:90:ann,ben',
      'with somebody from the network': 'team:x:91:ann,eve',
    }
    const people = await computer([own, sync, machines, ben], Object.values(groups))
    expect([70, 60, 80, 90, 91, 92].map(people.mayBeIn)).toEqual([
      false,
      false,
      true,
      true,
      true,
      true,
    ])
  },
)
