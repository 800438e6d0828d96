/** What the game reports back while a course is edited: what it applied, and its own edits. */
import { readFile } from 'node:fs/promises'
import type {
  DroppedGameEdit,
  GameApplied,
  GameEditRecord,
  ShapeNameInGame,
} from '../../bridge/types/game'
import type { OpenPathResult } from '../../bridge/types/settings'
import { parseJson } from '../../course/catalogs/json-value'
import { type LiveFile, liveFilePath, writeLiveFile } from './live-files'
import type { GameSavedDir } from './saved-folder'

type Json = Record<string, unknown> | null

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

export async function readGameApplied(
  saved: GameSavedDir,
  courseId: string,
): Promise<GameApplied | null> {
  const applied = await readLiveRecord(saved, courseId, 'applied')
  return isRecord(applied) ? applied : null
}

/** The longest that the game writes is a shape's setting, of up to 4000 characters. */
const longestText = 5000

/** A page that is given a few hundred endless texts stands still for seconds, and it refuses them anyway. */
const withoutEndlessTexts = (edit: GameEditRecord): GameEditRecord =>
  Object.values(edit).some(value => typeof value === 'string' && value.length > longestText)
    ? { seq: edit.seq, kind: 'overlong' }
    : edit

/** The edits that the page has not taken yet. */
export async function readGameEdits(
  saved: GameSavedDir,
  courseId: string,
): Promise<{ edits: GameEditRecord[] } | null> {
  const edits = (await readLiveRecord(saved, courseId, 'edits'))?.edits
  if (!Array.isArray(edits)) return null

  let takenSeq = 0
  const mark = await readText(liveFilePath(saved, courseId, 'editsTaken'))
  if (mark !== undefined) {
    const taken = parseJson(mark) as Json | undefined
    // Without knowing what was taken, answering would apply edits twice.
    if (taken === null || taken === undefined) return null
    takenSeq = Number(taken.seq) || 0
  }
  return {
    edits: edits
      .filter(
        edit =>
          isRecord(edit) &&
          typeof edit.seq === 'number' &&
          edit.seq > takenSeq &&
          typeof edit.kind === 'string',
      )
      .map(withoutEndlessTexts),
  }
}

export async function takeGameEdits(
  saved: GameSavedDir,
  courseId: string,
  seq: number,
  dropped?: DroppedGameEdit[],
): Promise<OpenPathResult> {
  if (!Number.isInteger(seq) || seq < 0) {
    return { ok: false, error: 'takeGameEdits: a sequence number is required' }
  }
  const kept = (Array.isArray(dropped) ? dropped : [])
    .filter(edit => isRecord(edit) && Number.isInteger(edit.seq) && typeof edit.reason === 'string')
    .map(edit => ({ seq: edit.seq, reason: edit.reason }))
  const mark = { seq, at: Date.now(), ...(kept.length > 0 && { dropped: kept }) }
  const written = await writeLiveFile(saved, courseId, 'editsTaken', JSON.stringify(mark))
  return written.ok ? { ok: true } : written
}

export async function readLiveRecord(
  saved: GameSavedDir,
  courseId: string,
  file: LiveFile,
): Promise<Json | undefined> {
  const text = await readText(liveFilePath(saved, courseId, file))
  return text === undefined ? undefined : (parseJson(text) as Json)
}

export async function readShapeNames(
  saved: GameSavedDir,
  courseId: string,
): Promise<ShapeNameInGame[] | undefined> {
  const names: unknown = await readLiveRecord(saved, courseId, 'shapeNames')
  return Array.isArray(names) ? names : undefined
}

async function readText(path: string | undefined): Promise<string | undefined> {
  return path === undefined ? undefined : readFile(path, 'utf8').catch(() => undefined)
}
