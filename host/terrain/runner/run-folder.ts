/** The temporary folder of a terrain program, with the processes that still need it. */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export async function makeRunFolder(prefix: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), prefix))
  await nameOwners(folder, [process.pid]).catch(async error => {
    await rm(folder, { recursive: true, force: true })
    throw error
  })
  return folder
}

export function nameOwners(folder: string, pids: number[]): Promise<void> {
  return writeFile(join(folder, 'owner.json'), JSON.stringify({ pids }))
}
