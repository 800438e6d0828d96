import type { UpdateEvents, UpdateService } from './desktop-shell'
import { Emitter } from './emitter'

class NoUpdates extends Emitter<UpdateEvents> implements UpdateService {
  autoDownload = false
  installOnQuit = false

  async checkForUpdates(): Promise<void> {
    throw new Error('This launcher cannot update itself yet.')
  }

  async quitAndInstall(): Promise<void> {
    throw new Error('This launcher cannot update itself yet.')
  }
}

export const createUpdateService = (): UpdateService => new NoUpdates()
