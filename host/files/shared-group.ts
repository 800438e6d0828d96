import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Whether other people of this computer are in a group. Many systems give each user a group of their own, which may
 * then write wherever the user may.
 */
export async function isSharedGroup(group: number, lists = '/etc'): Promise<boolean> {
  const [users, groups] = await Promise.all([
    readTable(join(lists, 'passwd')),
    readTable(join(lists, 'group')),
  ])
  const members = groups.find(([, , id]) => Number(id) === group)?.[3]?.split(',') ?? []
  return users.some(([name = '', , id, ownGroup]) => {
    const user = Number(id)
    // The others are services, and "nobody".
    const isPerson = user >= 1000 && user < 65_534 && user !== process.getuid?.()
    return isPerson && (Number(ownGroup) === group || members.includes(name))
  })
}

const readTable = async (path: string) => {
  const text = await readFile(path, 'utf8').catch(() => '')
  return text.split('\n').map(line => line.split(':'))
}
