import type { Stats } from 'node:fs'
import { runProgram } from '../processes/run-program'
import type { OtherPeople } from './other-people'

export const mayEnter = 1
export const mayChange = 2

/** What other people may do in a folder, as a digit of its mode says it. */
export async function rightsOfOthers(
  people: OtherPeople,
  folder: string,
  { mode, gid }: Stats,
): Promise<number> {
  const ofAll = mode & 7
  const ofGroup = (mode >> 3) & 7
  if (process.platform === 'darwin') {
    const { output } = await runProgram('ls', ['-lde', folder])
    if (/ allow /.test(output)) return 7
  }
  if ((ofGroup & ~ofAll & (mayEnter | mayChange)) === 0) return ofAll
  return people.mayBeIn(gid) || (await areListed(folder)) ? ofAll | ofGroup : ofAll
}

/** Whether a folder's access list names other people, whom the group's digit then stands for as well. */
async function areListed(folder: string): Promise<boolean> {
  const { code, output } = await runProgram('ls', ['-ld', folder])
  if (code === 0 && !/^\S{10}\+/.test(output)) return false
  // The disks that a player plugs in appear in a folder with such a list, of this player alone.
  const list = await runProgram('getfacl', ['-cnp', folder])
  const others = list.output.replace(`user:${process.getuid?.()}:`, '')
  return list.code !== 0 || /^(user|group):\d/m.test(others)
}
