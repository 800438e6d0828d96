import { GameStatusProvider } from '../../frame/game-status/game-status-provider'
import { UnsavedChangesProvider } from '../../frame/unsaved-changes'
import { AppShell } from './app-shell'

export function ShellLayout() {
  return (
    <UnsavedChangesProvider>
      <GameStatusProvider>
        <AppShell />
      </GameStatusProvider>
    </UnsavedChangesProvider>
  )
}
