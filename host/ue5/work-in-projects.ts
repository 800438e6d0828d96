/**
 * A launcher that is killed leaves half-made plugins in a project, and others out of their place. The next one
 * clears up there, but only where its own notes tell of such work: somebody else's project may come with the
 * same traces, and they could lead to any file.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { exists } from '../files/exists'
import type { HostContext } from '../host-context'

type Place = Pick<HostContext, 'userDataFolder'>

const notesOf = ({ userDataFolder }: Place) => join(userDataFolder, 'work-in-projects')

/** What fails may leave something, too: its note stays. */
export async function withProjectNoted<T>(
  place: Place,
  project: string,
  work: () => Promise<T>,
): Promise<T> {
  const note = join(notesOf(place), randomUUID())
  await mkdir(notesOf(place), { recursive: true })
  await writeFile(note, project)
  const result = await work()
  await rm(note, { force: true })
  return result
}

/** Clears up in each noted project. Work that was begun since `startedAt` may still go on. */
export async function clearInterruptedWork(
  place: Place,
  startedAt: number,
  clearUp: (project: string) => Promise<void>,
): Promise<void> {
  for (const name of await readdir(notesOf(place)).catch(() => [])) {
    const note = join(notesOf(place), name)
    const project = await readFile(note, 'utf8').catch(() => '')
    // Its disk may be away for now.
    if (!(await exists(project))) continue
    await clearUp(project)
    const since = (await stat(note).catch(() => undefined))?.mtimeMs
    if (since !== undefined && since < startedAt) await rm(note, { force: true })
  }
}
