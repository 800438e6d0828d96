import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { errorMessage } from '../../error-message'
import { runProgram } from '../../processes/run-program'
import { windowsProgram } from '../../processes/windows-program'
import { startDetached } from './start-detached'

/**
 * Explorer splits its arguments itself, at "=" and "," too, unless they are quoted its way. It
 * answers 1 even when it has opened the window, so only a failed start counts.
 */
const explore = (argument: string) =>
  startDetached(windowsProgram('explorer.exe'), [argument], {
    windowsVerbatimArguments: true,
  }).then(() => '', errorMessage)

/** Starts the system's own opener for a folder or a web address; answers its error text. */
async function open(target: string): Promise<string> {
  if (process.platform === 'win32') return explore(`"${target}"`)
  const opener = process.platform === 'darwin' ? 'open' : 'xdg-open'
  const shown = await runProgram(opener, [target])
  return shown.code === 0 ? '' : shown.errors.trim() || `${opener} could not open ${target}.`
}

export async function openFolder(path: string): Promise<string> {
  const error = await open(path)
  if (!error || process.platform !== 'linux') return error
  // xdg-open repeats what every program it tried had to say: for the log, not for a player.
  console.warn(`[app] could not open a folder: ${error}`)
  return `No file manager could open ${path}`
}

export async function openExternal(url: string): Promise<void> {
  if (!/^https?:\/\//i.test(url)) return
  // The browser may stay in the foreground of its opener: nobody waits for it.
  // A host's name may hold quotes, which would end Windows' own.
  open(new URL(url).href.replaceAll('"', '%22')).then(error => {
    if (error) console.warn(`[app] could not open the browser: ${error}`)
  })
}

/** Shows a file or folder selected; where the system can't, its folder. */
export async function revealFile(path: string): Promise<void> {
  if (process.platform === 'win32') {
    await explore(`/select,"${path}"`)
    return
  }
  if (process.platform === 'darwin') {
    await runProgram('open', ['-R', path])
    return
  }
  const asked = await runProgram('dbus-send', [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    // A comma would end the item in the list that dbus-send reads.
    `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
    'string:',
  ])
  if (asked.code === 0) return
  const found = await stat(path).catch(() => undefined)
  await open(found?.isDirectory() ? path : dirname(path))
}
