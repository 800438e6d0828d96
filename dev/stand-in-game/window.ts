import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { appWindowArguments } from '../../host/shell/chromium/app-window-arguments'
import { findBrowser } from '../../host/shell/chromium/find-browser'

/** Shows a page in a window of its own, and ends this program with it. The answer closes it. */
export function openWindow(page: string) {
  const profile = mkdtempSync(join(tmpdir(), 'stand-in-game-'))
  const args = appWindowArguments({ page, profile, width: 1200, height: 700 })
  const browser = spawn(findBrowser(), args, { stdio: 'ignore' })
  browser.once('exit', () => {
    rmSync(profile, { recursive: true, force: true, maxRetries: 10 })
    process.exit()
  })
  return (exitCode: number) => {
    process.exitCode = exitCode
    browser.kill()
  }
}
