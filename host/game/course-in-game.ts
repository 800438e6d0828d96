/**
 * What the game still has of a course. It was given one player's draft, and its edits belong into that: no
 * other player may take them, or open the course over them.
 */
import type { GameAccount } from '../../bridge/types/game'
import { readGameEdits, readLiveRecord } from './game-edits'
import type { GameProcesses } from './game-processes'
import { readGameEditSession } from './game-session'
import { writeLiveFile } from './live-files'
import type { GameSavedDir } from './saved-folder'

type Player = Pick<GameAccount, 'userId' | 'name'>

export const notePlayer = (saved: GameSavedDir, courseId: string, { userId, name }: Player) =>
  writeLiveFile(saved, courseId, 'player', JSON.stringify({ userId, name }))

/** Whose draft the game was given, when it is not this player's. Older files don't say. */
export async function otherPlayerOf(
  saved: GameSavedDir,
  courseId: string,
  player: Player | undefined,
): Promise<Player | null> {
  const noted = (await readLiveRecord(saved, courseId, 'player')) as Player | null | undefined
  return noted && noted.userId !== player?.userId ? noted : null
}

/** `edits` when the game has closed, and no page has taken its last ones into a draft yet. */
export async function leftInGame(
  saved: GameSavedDir,
  courseId: string,
  processes: GameProcesses,
): Promise<'open' | 'edits' | null> {
  const { state, process } = await readGameEditSession(
    saved,
    courseId,
    processes.gameProcessFor(courseId),
  )
  if (state !== null || process?.running) return 'open'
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
  const left = other && (await leftInGame(saved, courseId, processes))
  if (!left) return null
  const { name } = other
  return left === 'open'
    ? `${name} has this course open in the game. Close the game, then try again.`
    : `${name}'s last edits in the game aren't in a draft yet. Open this course as ${name} first, then try again.`
}
