import { randomUUID } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import type {
  ApiAuth,
  InstallFolderState,
  SyncProgress,
  SyncResult,
  UpdateCheck,
} from '../../bridge/types/sync'
import { errorMessage, isLoginRefused } from '../error-message'
import { claimFolder } from '../files/claim-folder'
import { nameFolder } from '../files/folder-failure'
import { makeFolder } from '../files/make-folder'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { doubtIfOpen, isFilledHere } from '../state/filled-folders'
import { gameFolder } from '../state/folders'
import type { SettingsStore } from '../state/settings'
import { checkContentUpdate } from './check-content-update'
import {
  type ContentSource,
  gameFeedSource,
  gamePlatformName,
  projectToolingSource,
} from './content-source'
import { doubtFolder } from './doubt-folder'
import { addMark, readInstallState } from './install-folder'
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

  const stateOf = async (installDir: string): Promise<InstallFolderState> => {
    const isBelieved = await isFilledHere(settings, installDir)
    const nothing = { installed: false, installedVersion: null, fileCount: 0 }
    return { installDir, ...(isBelieved ? await readInstallState(installDir) : nothing) }
  }
  const check = async ({ source, installDir }: SyncTarget): Promise<UpdateCheck> => {
    const found = await checkContentUpdate(source, installDir, host.ending)
    const isBelieved = await isFilledHere(settings, installDir)
    return isBelieved ? found : { ...found, installedVersion: null, hasUpdate: true }
  }

  handlers.handle('getInstallState', async () => stateOf((await settings.getSettings()).installDir))
  handlers.handle('getGameInstallState', async () =>
    stateOf(gameFolder(await settings.getSettings(), userDataFolder)),
  )
  handlers.handle('checkForUpdate', async (_caller, auth) => check(await project(auth)))
  handlers.handle('checkGameUpdate', async () => check(await game()))

  handlers.handle('syncProject', (caller, auth) =>
    jobs.run(caller, { kind: 'projectSync' }, (signal, page) =>
      sync('Plotwright', settings, () => project(auth), {
        signal,
        onProgress: progress => page.send('syncProgress', progress),
      }),
    ),
  )
  handlers.handle('syncGame', caller =>
    jobs.run(caller, { kind: 'gameSync' }, (signal, page) => {
      const onProgress = (progress: SyncProgress) => page.send('gameSyncProgress', progress)
      return sync('game', settings, game, {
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

async function sync(
  what: string,
  settings: SettingsStore,
  findTarget: () => Promise<SyncTarget>,
  job: {
    signal: AbortSignal
    onProgress(progress: SyncProgress): void
    onFailure?(message: string): void
  },
): Promise<SyncResult> {
  const { installDir, source } = await findTarget()
  try {
    await takeOver(settings, installDir)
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

/** From here on, what the folder says of itself is this launcher's word. */
async function takeOver(settings: SettingsStore, installDir: string) {
  await makeFolder(installDir, 0o700).catch(error => {
    throw nameFolder(error, installDir)
  })
  await doubtIfOpen(settings, installDir)
  const { filledFolders } = await settings.getSettings()
  const isFilled = await isFilledHere(settings, installDir)
  if (isFilled && filledFolders[installDir]) return
  if (!isFilled) {
    if ((await lstat(installDir)).isSymbolicLink()) {
      throw new Error(
        `${installDir} is a link, and somebody else may have made it. Choose the disk that it leads to in Settings, or remove the link, then try again.`,
      )
    }
    await claimFolder(installDir)
    await doubtFolder(installDir)
  }
  const mark = randomUUID()
  await addMark(installDir, mark)
  await settings.saveSettings({ filledFolders: { [installDir]: mark } })
}
