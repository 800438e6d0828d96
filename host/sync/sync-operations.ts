import { loginRefusedCode } from '../../bridge/server-unreachable'
import type { ApiAuth, InstallFolderState, SyncProgress, SyncResult } from '../../bridge/types/sync'
import { errorMessage, isLoginRefused } from '../error-message'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { gameFolder } from '../state/folders'
import { checkContentUpdate } from './check-content-update'
import {
  type ContentSource,
  gameFeedSource,
  gamePlatformName,
  projectToolingSource,
} from './content-source'
import { readInstallState } from './install-folder'
import { syncContent } from './sync-content'

interface SyncTarget {
  installDir: string
  source: ContentSource
}

/** Installs, updates and checks the game and the editor project. */
export function registerSync(handlers: HandlerTable, host: HostContext): void {
  const { buildConfig, identity, jobs, settings, userDataFolder } = host

  const game = async (): Promise<SyncTarget> => {
    const current = await settings.getSettings()
    return {
      installDir: gameFolder(current, userDataFolder),
      source: gameFeedSource({
        feedUrl: current.gameFeedUrl || buildConfig.gameFeedUrl,
        platform: gamePlatformName(),
        channel: identity.packaged ? buildConfig.releaseChannel : 'dev',
      }),
    }
  }
  const project = async (auth: ApiAuth | undefined): Promise<SyncTarget> => {
    if (typeof auth?.apiBaseUrl !== 'string' || typeof auth.accessToken !== 'string') {
      throw new Error('Sign in to install or update the Plotwright project.')
    }
    return {
      installDir: (await settings.getSettings()).installDir,
      source: projectToolingSource(auth),
    }
  }

  handlers.handle('getInstallState', async () =>
    folderState((await settings.getSettings()).installDir),
  )
  handlers.handle('getGameInstallState', async () =>
    folderState(gameFolder(await settings.getSettings(), userDataFolder)),
  )
  handlers.handle('checkForUpdate', async (_caller, auth) => {
    const { source, installDir } = await project(auth)
    return checkContentUpdate(source, installDir, host.ending)
  })
  handlers.handle('checkGameUpdate', async () => {
    const { source, installDir } = await game()
    return checkContentUpdate(source, installDir, host.ending)
  })

  handlers.handle('syncProject', (caller, auth) =>
    jobs.run(caller, { kind: 'projectSync' }, (signal, page) =>
      sync('Plotwright', () => project(auth), {
        signal,
        onProgress: progress => page.send('syncProgress', progress),
      }),
    ),
  )
  handlers.handle('syncGame', caller =>
    jobs.run(caller, { kind: 'gameSync' }, (signal, page) => {
      const onProgress = (progress: SyncProgress) => page.send('gameSyncProgress', progress)
      return sync('game', game, {
        signal,
        onProgress,
        onFailure: message => {
          const nothing = { filesDone: 0, filesTotal: 0, bytesDone: 0, bytesTotal: 0 }
          onProgress({ phase: 'error', ...nothing, message })
        },
      })
    }),
  )
  handlers.handle('cancelSync', () => jobs.cancel('projectSyncJob'))
  handlers.handle('cancelGameSync', () => jobs.cancel('gameSyncJob'))
}

async function folderState(installDir: string): Promise<InstallFolderState> {
  return { installDir, ...(await readInstallState(installDir)) }
}

async function sync(
  what: string,
  findTarget: () => Promise<SyncTarget>,
  job: {
    signal: AbortSignal
    onProgress(progress: SyncProgress): void
    onFailure?(message: string): void
  },
): Promise<SyncResult> {
  const { installDir, source } = await findTarget()
  try {
    return await syncContent(source, { installDir, ...job })
  } catch (error) {
    console.error(`[sync] ${what} sync into ${installDir} failed:`, error)
    const message = errorMessage(error)
    job.onFailure?.(message)
    return {
      ok: false,
      version: '',
      filesWritten: 0,
      filesDeleted: 0,
      bytesDownloaded: 0,
      cancelled: false,
      error: message,
      ...(isLoginRefused(error) && { code: loginRefusedCode }),
    }
  }
}
