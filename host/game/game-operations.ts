import type { DroppedGameEdit, GameAccount } from '../../bridge/types/game'
import type { Caller, HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { gameFolder } from '../state/folders'
import { editRefusal, untakenEdits } from './course-in-game'
import { takeEditsAside } from './edits-aside'
import { readGameApplied, takeGameEdits } from './game-edits'
import { createGameProcesses } from './game-processes'
import { readGameEditSession } from './game-session'
import { launchGame } from './launch-game'
import {
  requestRuntimeReload,
  stageRuntimeCourse,
  sweepRuntimeFolders,
  writeLiveLayout,
  writeLiveLook,
  writeLiveStudio,
  writeLiveSurfaces,
} from './live-files'
import { type GameSavedDir, resolveGameSavedDir } from './saved-folder'
import { serveSwingClipRequest } from './serve-swing-clip'
import { listSwingClips, readClipText, swingClipsFolder } from './swing-clips'
import {
  installExportToGame,
  listTestInstalls,
  settleTestInstalls,
  uninstallTestCourse,
} from './test-installs'

export function registerGame(handlers: HandlerTable, host: HostContext): void {
  const processes = createGameProcesses()
  // The current player's first. In memory only: they hold access tokens.
  let gameAccounts: GameAccount[] = []

  const findSavedDir = async () =>
    resolveGameSavedDir(gameFolder(await host.settings.getSettings(), host.userDataFolder), host)
  const inSavedDir =
    <Args extends unknown[], Answer>(
      work: (saved: GameSavedDir, ...args: Args) => Promise<Answer>,
    ) =>
    async (_caller: Caller, ...args: Args) =>
      work(await findSavedDir(), ...args)

  handlers.handle('launchGame', async (_caller, options) => {
    const result = await launchGame(host, options ?? {}, gameAccounts, processes)
    if (!result.launched) {
      console.warn(`[launch] game not started: ${result.error || 'no reason given'}`)
    }
    return result
  })
  handlers.handle('setGameAccounts', (_caller, given) => {
    gameAccounts = (Array.isArray(given) ? given : [])
      .filter(account => account?.userId && account.accessToken)
      .map(({ userId, accessToken, name }) => ({ userId, accessToken, name }))
    host.jobs.setAccount(gameAccounts[0]?.userId)
  })

  handlers.handle('stageRuntimeCourse', inSavedDir(stageRuntimeCourse))
  handlers.handle('writeRuntimeLiveLayout', inSavedDir(writeLiveLayout))
  handlers.handle('writeRuntimeLiveSurfaces', inSavedDir(writeLiveSurfaces))
  handlers.handle('writeRuntimeLiveLook', inSavedDir(writeLiveLook))
  handlers.handle('writeRuntimeLiveStudio', inSavedDir(writeLiveStudio))
  handlers.handle('requestRuntimeReload', inSavedDir(requestRuntimeReload))
  handlers.handle(
    'getGameEditSession',
    inSavedDir(async (saved, courseId: string) => {
      const reason = await editRefusal(saved, courseId, gameAccounts[0], processes)
      return reason
        ? { state: 'failed', reason, writtenAtMs: Date.now() }
        : readGameEditSession(saved, courseId, processes.gameProcessFor(courseId))
    }),
  )
  handlers.handle('getGameApplied', inSavedDir(readGameApplied))
  handlers.handle(
    'getGameEdits',
    inSavedDir((saved, courseId: string) =>
      untakenEdits(saved, courseId, gameAccounts[0], processes),
    ),
  )
  handlers.handle(
    'takeGameEdits',
    inSavedDir(
      (saved, courseId: string, seq: number, dropped?: DroppedGameEdit[], aside?: string) =>
        aside ? takeEditsAside(saved, aside, seq) : takeGameEdits(saved, courseId, seq, dropped),
    ),
  )

  handlers.handle('installExportToGame', inSavedDir(installExportToGame))
  const tidied = findSavedDir()
    .then(async saved => {
      await settleTestInstalls(saved)
      await sweepRuntimeFolders(saved)
    })
    .catch(error => console.warn('[startup] could not tidy the game’s folders:', error))
  handlers.handle(
    'listTestInstalls',
    inSavedDir(async saved => {
      await tidied
      return listTestInstalls(saved)
    }),
  )
  handlers.handle('uninstallTestCourse', inSavedDir(uninstallTestCourse))

  handlers.handle('swingClipsList', inSavedDir(listSwingClips))
  handlers.handle(
    'swingClipTrack',
    inSavedDir((saved, path: string) => readClipText(saved, path, 'track')),
  )
  handlers.handle(
    'swingClipDrawing',
    inSavedDir((saved, path: string) => readClipText(saved, path, 'drawing')),
  )
  host.shell.handleScheme('swing-clip', async request =>
    serveSwingClipRequest(request, swingClipsFolder(await findSavedDir())),
  )
}
