import { GameStatusProvider } from '../../frame/game-status/game-status-provider'
import { UnsavedChangesProvider } from '../../frame/unsaved-changes'
import { DeepLinkListener } from '../deep-link-listener'
import { AppShell } from './app-shell'

export function ShellLayout() {
  return (
    <UnsavedChangesProvider>
      <DeepLinkListener />
      <GameStatusProvider>
        <AppShell />
      </GameStatusProvider>
    </UnsavedChangesProvider>
  )
}
