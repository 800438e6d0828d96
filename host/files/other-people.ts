import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'

interface User {
  name: string
  id: number
  group: number
  /** The others are services, and "nobody". */
  isPerson: boolean
}

/** Whom this player shares the computer with. Where that isn't certain, there is somebody. */
export async function otherPeople(root = '/') {
  const users = [...(await listedUsers(root)), ...(await usersWithFolders(root))]
  const groups = await readTable(join(root, 'etc/group'))
  const player = process.getuid?.()
  const others = users.filter(({ id, isPerson }) => isPerson && id !== player)
  return {
    // Players who are listed nowhere have their account in a network, and so may others.
    areHere: others.length > 0 || !users.some(({ id }) => id === player),
    /** Many systems give each user a group of their own, which may then write wherever the user may. */
    mayBeIn(group: number): boolean {
      const members = groups.find(([, , id]) => Number(id) === group)?.[3]
      if (members === undefined || others.some(other => other.group === group)) return true
      const isStranger = (name: string) =>
        others.some(other => other.name === name) || !users.some(user => user.name === name)
      return members !== '' && members.split(',').some(isStranger)
    },
  }
}

export type OtherPeople = Awaited<ReturnType<typeof otherPeople>>

const listedUsers = async (root: string): Promise<User[]> =>
  (await readTable(join(root, 'etc/passwd'))).map(([name = '', , id, group, , , shell = '']) => ({
    name,
    id: Number(id),
    group: Number(group),
    isPerson: Number(id) >= 1000 && !/(nologin|false)$/.test(shell),
  }))

/** Macs list services alone, and have a folder for each person. */
async function usersWithFolders(root: string): Promise<User[]> {
  const homes = join(root, 'Users')
  const names = await readdir(homes).catch(() => [])
  const found = await Promise.all(names.map(name => stat(join(homes, name))))
  return found.map(({ uid, gid }, index) => ({
    name: names[index]!,
    id: uid,
    group: gid,
    isPerson: uid > 500,
  }))
}

const readTable = async (path: string) => {
  const text = await readFile(path, 'utf8').catch(() => '')
  return text.split('\n').map(line => line.split(':'))
}
