/**
 * A player's last edits in a game that has closed. They are put aside before the course is opened in the
 * game again, and wait until that player has it open in the studio.
 */
import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { UntakenGameEdits } from '../../bridge/types/game'
import { writeFileAtomically } from '../files/atomic-write'
import { isFileNameComponent } from '../files/file-name-component'
import { movePatiently } from '../files/move-patiently'
import { privateFolderOptions } from '../files/private-folder'
import { readJson } from '../files/read-json'
import { resolveInside } from '../files/resolve-inside'
import { readGameEdits, readShapeNames } from './game-edits'
import { editsAsideFolder, liveFilePath, writeLiveFile } from './live-files'
import type { GameSavedDir } from './saved-folder'

export async function putEditsAside(saved: GameSavedDir, courseId: string, userId: string) {
  const livePath = liveFilePath(saved, courseId, 'edits')
  const edits = (await readGameEdits(saved, courseId))?.edits
  if (!saved.ok || !livePath || !edits?.length) return
  if (!isFileNameComponent(userId)) throw new Error(`"${userId}" is not a player's id`)
  const folder = join(editsAsideFolder(saved.savedDir), userId)
  await mkdir(folder, privateFolderOptions)
  const aside = { edits, shapeNames: await readShapeNames(saved, courseId) }
  await writeLiveFile(saved, courseId, 'edits', JSON.stringify(aside))
  // Moved, not copied: whatever ends the launcher, each edit is in one place.
  await movePatiently(livePath, join(folder, `${courseId.toLowerCase()}.${Date.now()}.json`))
}

/** Those that were put aside first. */
export async function readEditsAside(
  saved: GameSavedDir,
  courseId: string,
  userId: string,
): Promise<UntakenGameEdits | null> {
  if (!saved.ok || !isFileNameComponent(userId)) return null
  const folder = editsAsideFolder(saved.savedDir)
  const start = `${courseId.toLowerCase()}.`
  const names = await readdir(join(folder, userId)).catch(() => [])
  for (const name of names.sort()) {
    if (!name.startsWith(start) || !/^\d+\.json$/.test(name.slice(start.length))) continue
    const aside = join(userId, name)
    const found = await readAside(join(folder, aside))
    if (found) return { ...found, aside }
  }
  return null
}

export async function takeEditsAside(saved: GameSavedDir, aside: string, seq: number) {
  const path = saved.ok && resolveInside(editsAsideFolder(saved.savedDir), aside)
  const found = path && (await readAside(path))
  if (found) {
    const edits = found.edits.filter(edit => !(edit.seq <= seq))
    if (edits.length === 0) await rm(path)
    else {
      const content = JSON.stringify({ ...found, edits })
      await writeFileAtomically(path, content, `${path}.${process.pid}.tmp`)
    }
  }
  return { ok: true }
}

const readAside = (path: string) => readJson(path) as Promise<UntakenGameEdits | null | undefined>
