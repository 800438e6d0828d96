import type { GameFacts } from './game-keeper'

/** Why the game can't be started now. */
export function launchBlock({ syncing, launching, install, update }: GameFacts): string | null {
  if (launching) return 'The game is starting…'
  if (syncing) return 'The game is still downloading — you can play once it finishes.'
  if (!install?.installed) return 'Install the game to play this course.'
  return update?.hasUpdate ? 'Update the game to play this course.' : null
}
