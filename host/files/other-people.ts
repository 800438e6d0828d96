import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readTable } from './read-table'
import { subfoldersOf } from './subfolders'

/** Whom this player shares the computer with. Where that isn't certain, there is somebody. */
export async function otherPeople(root = '/') {
  const listed = await readTable(join(root, 'etc/passwd'), ':')
  const users = [...listed, ...(await usersWithFolders(join(root, 'Users')))]
  const groups = await readTable(join(root, 'etc/group'), ':')
  const player = String(process.getuid?.())
  const firstPerson = process.platform === 'darwin' ? 501 : 1000
  // Who has no shell may still come over the network, to share files. Those from 60,000 on are services, too.
  const isPerson = (id: number) => id >= firstPerson && (id < 60_000 || id > 65_535)
  const others = users.filter(([, , id, , , home = '', shell = '']) => {
    // Snaps and build tools give services large numbers, but no home.
    const isAnybody = isPerson(Number(id)) && !['/nonexistent', '/var/empty'].includes(home)
    // Older systems gave people smaller numbers, which stay with them. Services there may have a home, but no shell.
    const isOlder = home.startsWith('/home/') && !/\/(nologin|false)$/.test(shell)
    return (isAnybody || isOlder) && id !== player
  })
  const known = users.filter(user => !others.includes(user)).map(([name]) => name)
  return {
    // A player who isn't listed has an account in a network, and so may others.
    areHere: others.length > 0 || !users.some(([, , id]) => id === player),
    /** Many systems give each user a group of their own, which may then write wherever the user may. */
    mayBeIn(group: number): boolean {
      const members = groups.find(([, , id]) => id === String(group))?.[3]
      const isFirstOfOthers = others.some(([, , , first]) => first === String(group))
      if (members === undefined || isFirstOfOthers) return true
      return members.split(',').some(name => name !== '' && !known.includes(name))
    },
  }
}

export type OtherPeople = Awaited<ReturnType<typeof otherPeople>>

/** Macs list services alone, and have a folder for each person. */
const usersWithFolders = async (homes: string) =>
  Promise.all(
    (await subfoldersOf(homes)).map(async name => {
      const { uid, gid } = await stat(join(homes, name))
      return [name, '', String(uid), String(gid)]
    }),
  )
