/**
 * An editor that runs without a window outlives a launcher that is killed, and goes on working in
 * the project. So each is noted while it runs, and the next start ends what is left.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { runPowerShell } from '../processes/powershell'
import { endLeftTree } from '../processes/process-tree'
import { runProgram } from '../processes/run-program'

/** Editors of this very process. */
const own = new Set<string>()

const notesOf = (userDataFolder: string) => join(userDataFolder, 'running-editors')

/** By an option that no other program is started with. Answers what to do once it has ended. */
export function noteEditor(userDataFolder: string, pid: number, option: string) {
  const note = join(notesOf(userDataFolder), String(pid))
  own.add(note)
  try {
    mkdirSync(notesOf(userDataFolder), { recursive: true })
    // At once: a note still on its way would be lost with the launcher.
    writeFileSync(note, option)
  } catch (error) {
    console.warn(`[ue5] the running editor can't be noted: ${error}`)
  }
  return async () => {
    own.delete(note)
    await rm(note, { force: true }).catch(() => {})
  }
}

/** Fails when an editor can't be ended: its project must then be left alone. */
export async function endLeftEditors(userDataFolder: string): Promise<void> {
  for (const name of await readdir(notesOf(userDataFolder)).catch(() => [])) {
    const note = join(notesOf(userDataFolder), name)
    if (own.has(note)) continue
    const pid = Number(name)
    const option = await readFile(note, 'utf8').catch(() => '')
    // Its number may long be another program's.
    const isLeft = async () => option !== '' && (await commandLineOf(pid)).includes(option)
    if (Number.isInteger(pid) && (await isLeft())) {
      console.warn(`[ue5] ending an editor (${pid}) that an earlier start has left at work`)
      endLeftTree(pid)
      for (let tries = 0; await isLeft(); tries++) {
        if (tries === 50) {
          throw new Error(
            `an Unreal editor of an earlier start is still at work in the project. Please end it (process ${pid}), then try again.`,
          )
        }
        await wait(100)
      }
    }
    await rm(note, { force: true })
  }
}

/** Nothing for a process that has ended. */
async function commandLineOf(pid: number): Promise<string> {
  if (process.platform === 'linux') {
    return (await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')).replaceAll('\0', ' ')
  }
  const { output } = await (process.platform === 'win32'
    ? runPowerShell(
        `[Console]::WriteLine([string](Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine)`,
      )
    : runProgram('ps', ['-ww', '-o', 'args=', '-p', String(pid)]))
  return output
}
