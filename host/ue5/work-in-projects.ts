/**
 * A launcher that is killed leaves half-made plugins in a project, and others out of their place. The next one
 * clears up just what is noted here: a copied project may come with the traces of somebody else's launcher.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { exists } from '../files/exists'
import { readJson } from '../files/read-json'
import type { HostContext } from '../host-context'

export type UserDataHost = Pick<HostContext, 'userDataFolder'>

/**
 * What may be left: a half-made plugin, a parked one by the name it has there, what a capture has changed, or the
 * folder of a download.
 */
type Kind = 'halfMade' | 'parked' | 'captured' | 'source'

interface Work {
  project: string
  kind: Kind
  name: string
}

const notesOf = ({ userDataFolder }: UserDataHost) => join(userDataFolder, 'work-in-projects')

/** Answers how to forget it once nothing is left. */
export async function noteWork(
  place: UserDataHost,
  project: string,
  kind: Kind,
  name: string,
): Promise<() => Promise<void>> {
  const note = join(notesOf(place), randomUUID())
  const work: Work = { project, kind, name }
  await mkdir(notesOf(place), { recursive: true })
  await writeFile(note, JSON.stringify(work))
  return () => rm(note, { force: true })
}

/** Clears up after noted work of the given kinds. What is being made since `startedAt` is left alone. */
export async function clearInterruptedWork(
  place: UserDataHost,
  startedAt: number,
  clearUp: Partial<Record<Kind, (project: string, name: string, since: number) => Promise<void>>>,
): Promise<void> {
  for (const file of await readdir(notesOf(place)).catch(() => [])) {
    const note = join(notesOf(place), file)
    const work = (await readJson(note)) as Work | undefined
    const since = (await stat(note).catch(() => undefined))?.mtimeMs
    if (!work || since === undefined) continue
    const { project, kind, name } = work
    // Its disk may be away for now.
    if (!(await exists(project))) continue
    const isEarlier = since < startedAt
    const clear = clearUp[kind]
    if (!clear || (['halfMade', 'source'].includes(kind) && !isEarlier)) continue
    await clear(project, name, since)
    if (isEarlier) await rm(note, { force: true })
  }
}
