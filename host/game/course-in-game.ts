/**
 * Knows whose draft the game has of a course. Only that player takes the edits made there, and nobody else
 * opens the course while it is open there.
 */
import type { GameAccount, UntakenGameEdits } from '../../bridge/types/game'
import { putEditsAside, readEditsAside } from './edits-aside'
import { readGameEdits, readLiveRecord, readShapeNames } from './game-edits'
import type { GameProcesses } from './game-processes'
import { readGameEditSession } from './game-session'
import { writeLiveFile } from './live-files'
import type { GameSavedDir } from './saved-folder'

type Player = Pick<GameAccount, 'userId' | 'name'>

export const notePlayer = (saved: GameSavedDir, courseId: string, { userId, name }: Player) =>
  writeLiveFile(saved, courseId, 'player', JSON.stringify({ userId, name }))

/** Whose draft the game was given. Older files don't say. */
const readPlayer = async (saved: GameSavedDir, courseId: string) =>
  (await readLiveRecord(saved, courseId, 'player')) as Player | null | undefined

async function otherPlayerOf(saved: GameSavedDir, courseId: string, player: Player | undefined) {
  const noted = await readPlayer(saved, courseId)
  return noted && noted.userId !== player?.userId ? noted : null
}

async function isOpenInGame(saved: GameSavedDir, courseId: string, processes: GameProcesses) {
  const { state, process } = await readGameEditSession(
    saved,
    courseId,
    processes.gameProcessFor(courseId),
  )
  return state !== null || process?.running === true
}

/** `edits` when the game has closed, and no page has taken its last ones into a draft yet. */
export async function courseStateInGame(
  saved: GameSavedDir,
  courseId: string,
  processes: GameProcesses,
): Promise<'open' | 'edits' | null> {
  if (await isOpenInGame(saved, courseId, processes)) return 'open'
  return (await readGameEdits(saved, courseId))?.edits.length ? 'edits' : null
}

/** Why this player can't edit the course in the game now; null when they can. */
export async function editRefusal(
  saved: GameSavedDir,
  courseId: string,
  player: Player | undefined,
  processes: GameProcesses,
): Promise<string | null> {
  const other = await otherPlayerOf(saved, courseId, player)
  return other && (await isOpenInGame(saved, courseId, processes))
    ? `${other.name} has this course open in the game. Close the game, then try again.`
    : null
}

/** Before the course's files are cleared: whoever made the last edits gets them later. */
export async function keepLastEdits(
  saved: GameSavedDir,
  courseId: string,
  player: Player | undefined,
) {
  const owner = (await readPlayer(saved, courseId)) ?? player
  if (owner) await putEditsAside(saved, courseId, owner.userId)
}

/** What this player's draft has yet to take. */
export async function untakenEdits(
  saved: GameSavedDir,
  courseId: string,
  player: Player | undefined,
  processes: GameProcesses,
): Promise<UntakenGameEdits | null> {
  const latest = (await otherPlayerOf(saved, courseId, player))
    ? null
    : await readGameEdits(saved, courseId)
  const aside = player && (await readEditsAside(saved, courseId, player.userId))
  // An open game counts its edits from 1, as those before it did, and may want some of them undone.
  if (await isOpenInGame(saved, courseId, processes)) {
    return aside ? { edits: [], ...latest, moreLater: true } : latest
  }
  return aside ?? (latest && { ...latest, shapeNames: await readShapeNames(saved, courseId) })
}
