/*
 * Puts the app shell inside both providers, with the game status one nested in the one for unsaved
 * changes.
 */
import { GameStatusProvider } from '../game-status/game-status-provider'
import { AppShell } from './app-shell'
import { UnsavedChangesProvider } from './unsaved-changes'

export function ShellLayout() {
  return (
    <UnsavedChangesProvider>
      <GameStatusProvider>
        <AppShell />
      </GameStatusProvider>
    </UnsavedChangesProvider>
  )
}
