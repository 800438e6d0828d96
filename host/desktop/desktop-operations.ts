import { rm, stat } from 'node:fs/promises'
import { dirname, normalize, parse, resolve } from 'node:path'
import type { DownloadFileResult, OpenPathResult } from '../../bridge/types/settings'
import { errorMessage } from '../error-message'
import { withFolderInMessage } from '../files/folder-failure'
import { replaceFile } from '../files/replace-file'
import { resolveInside } from '../files/resolve-inside'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import type { DesktopShell } from '../shell/desktop-shell'
import { exportsDir } from '../state/folders'
import { whyInUse } from '../ue5/files-in-use'
import { fetchBytes, isWebAddress } from './fetch-bytes'

/** File dialogs, the file manager and downloads. */
export function registerDesktop(handlers: HandlerTable, host: HostContext): void {
  const { settings, shell } = host
  handlers.handle('pickInstallDir', () =>
    shell.chooseFolder({ title: 'Choose Plotwright install folder' }),
  )
  handlers.handle('pickPlotwrightProject', () =>
    shell.chooseFolder({ title: 'Select an older Plotwright project folder' }),
  )
  handlers.handle('pickExportZip', async () => {
    const [path] = await shell.chooseFiles({
      title: 'Choose a cooked course export (.zip)',
      startIn: exportsDir(await settings.getSettings()),
      filter: { name: 'Course export', extensions: ['zip'] },
    })
    return path ?? null
  })

  handlers.handle('openPath', (_caller, path) => openPath(path, shell))
  handlers.handle('revealExportFolder', async (_caller, path) => {
    if (typeof path !== 'string') return
    const file = resolveInside(exportsDir(await settings.getSettings()), path)
    if (file) await shell.revealFile(file)
  })
  handlers.handle('deleteExport', async (_caller, path) => {
    const error = whyInUse(host, [String(path)])
    return error
      ? { ok: false, error }
      : deleteExportZip(path, exportsDir(await settings.getSettings()))
  })
  handlers.handle('downloadFileToDisk', (_caller, url, defaultName) =>
    downloadFileToDisk(url, defaultName, shell),
  )
  handlers.handle('fetchBytes', (_caller, url) => fetchBytes(url))
}

export async function openPath(path: unknown, shell: DesktopShell): Promise<OpenPathResult> {
  if (typeof path !== 'string' || path === '') return { ok: false, error: 'No path' }
  const folder = normalize(path)
  const found = await stat(folder).catch(() => undefined)
  // Only folders: opening a file could start a program.
  if (!found?.isDirectory()) return { ok: false, error: `There is no folder ${folder}` }
  const error = await shell.openFolder(folder)
  return error ? { ok: false, error } : { ok: true }
}

export async function deleteExportZip(path: unknown, folder: string): Promise<OpenPathResult> {
  if (typeof path !== 'string' || !/\.zip$/i.test(path)) {
    return { ok: false, error: 'Refusing to delete a non-zip file.' }
  }
  const file = resolveInside(folder, path)
  if (!file || dirname(file) !== resolve(folder)) {
    return { ok: false, error: `Refusing to delete a file that is not directly in ${folder}.` }
  }
  try {
    await rm(file, { force: true })
    return { ok: true }
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
}

/**
 * The name may be a stranger's, and the dialog opens in the player's home or wherever the name leads: as a program or
 * as settings of the system, what is saved would soon run.
 */
const packageName = (name: string) => `${parse(name).name.replace(/^\.+/, '') || 'course'}.zip`

export async function downloadFileToDisk(
  url: unknown,
  defaultName: unknown,
  shell: DesktopShell,
): Promise<DownloadFileResult> {
  const filePath = await shell.chooseSavePath({
    title: 'Save download',
    defaultName: packageName(String(defaultName)),
  })
  if (!filePath) return { ok: false, canceled: true }
  if (!isWebAddress(url)) {
    return { ok: false, error: 'Only http and https addresses can be downloaded.' }
  }
  try {
    const response = await fetch(url)
    if (!response.ok || !response.body) {
      return { ok: false, error: `Download failed (HTTP ${response.status}).` }
    }
    await replaceFile(filePath, response.body)
    return { ok: true, filePath }
  } catch (error) {
    return { ok: false, error: errorMessage(withFolderInMessage(error, dirname(filePath))) }
  }
}
