/**
 * An editor that runs without a window outlives a launcher that is killed, and goes on working in
 * the project. So each is noted before it starts, and the next launcher ends what is left.
 */
import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { runPowerShell } from '../processes/powershell'
import { endOrphanedTree } from '../processes/process-tree'
import { runProgram } from '../processes/run-program'

/** Editors of this very process. */
const own = new Set<string>()

const notesOf = (userDataFolder: string) => join(userDataFolder, 'running-editors')

/** Notes an editor, by an option that no other program is started with, for as long as it works. */
export async function withEditorNoted<T>(
  userDataFolder: string,
  option: string,
  work: () => Promise<T>,
): Promise<T> {
  const name = createHash('sha256').update(option).digest('hex').slice(0, 16)
  const note = join(notesOf(userDataFolder), name)
  own.add(note)
  try {
    await mkdir(notesOf(userDataFolder), { recursive: true })
    await writeFile(note, option)
    return await work()
  } finally {
    await rm(note, { force: true }).catch(() => {})
    own.delete(note)
  }
}

/** Fails when an editor can't be ended: its project must then be left alone. */
export async function endOrphanedEditors(userDataFolder: string): Promise<void> {
  for (const name of await readdir(notesOf(userDataFolder)).catch(() => [])) {
    const note = join(notesOf(userDataFolder), name)
    if (own.has(note)) continue
    const option = await readFile(note, 'utf8').catch(() => '')
    for (let tries = 0; option; tries++) {
      const left = await programsWith(option)
      // One of ours may have been started in the meantime.
      if (left.length === 0 || own.has(note)) break
      if (tries === 50) {
        throw new Error(
          `an Unreal editor of an earlier start is still at work in the project. Please end it (process ${left[0]}), then try again.`,
        )
      }
      if (tries === 0) {
        console.warn(`[ue5] ending an editor (${left}) that an earlier start has left at work`)
      }
      for (const pid of left) endOrphanedTree(pid)
      await wait(100)
    }
    if (!own.has(note)) await rm(note, { force: true })
  }
}

/** The numbers of this user's processes that were started with an option. */
async function programsWith(option: string): Promise<number[]> {
  // The option is not in the script, which would find itself.
  const { output } = await (process.platform === 'win32'
    ? runPowerShell(
        "Get-CimInstance Win32_Process | ForEach-Object { [Console]::WriteLine('{0} {1}', $_.ProcessId, $_.CommandLine) }",
      )
    : runProgram('ps', ['xww', '-o', 'pid=', '-o', 'args=']))
  return output
    .split('\n')
    .filter(line => line.includes(option))
    .map(line => Number.parseInt(line, 10))
}
