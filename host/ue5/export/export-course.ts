/** Has the editor cook and package a course's plugin into an export zip. */
import { createReadStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { errorMessage } from '../../error-message'
import { errorCode } from '../../files/error-code'
import { exists } from '../../files/exists'
import { isFileNameComponent } from '../../files/file-name-component'
import { makeFolder } from '../../files/make-folder'
import { movePatiently } from '../../files/move-patiently'
import { replaceFile } from '../../files/replace-file'
import type { HostContext } from '../../host-context'
import { exportsDir } from '../../state/folders'
import { courseDataPath } from '../course-plugin-name'
import { type JobOptions, runEditorJob } from '../editor-jobs'
import type { EditorContext } from '../headless-editor'

export interface ExportedCourse {
  zipName: string
  zipPath: string
}

export async function exportCourse(
  host: HostContext,
  editor: EditorContext,
  plugin: string,
  options: JobOptions,
): Promise<ExportedCourse> {
  const { zipName } = await runEditorJob(
    host,
    'export',
    editor,
    [courseDataPath(plugin)],
    options,
  ).catch(error => {
    const failure = parseExportFailure(errorMessage(error))
    if (!failure) throw error
    const words = failure.detail || `Export failed (${failure.code}).`
    throw new Error(words, { cause: error })
  })
  const settings = await host.settings.getSettings()
  const written = join(settings.installDir, 'Saved', 'CourseExports')
  const zipPath = join(written, zipName)
  if (!isFileNameComponent(zipName) || !(await exists(zipPath))) {
    throw new Error(`export reported ${zipName} but the zip is missing on disk`)
  }
  const chosen = exportsDir(settings)
  return resolve(chosen) === resolve(written)
    ? { zipName, zipPath }
    : moveExport(zipPath, chosen, plugin).catch(error => {
        throw new Error(
          `The course was exported to ${zipPath}, but couldn't be moved to your exports folder: ${errorMessage(error)}`,
        )
      })
}

/** The script may end its words with a record made for programs: its detail is for people. */
export function parseExportFailure(text: string): { code: string; detail: string } | undefined {
  try {
    const { code, detail } = JSON.parse(text.slice(text.indexOf('{')))
    if (typeof code !== 'string' || code === '') return undefined
    return { code, detail: typeof detail === 'string' ? detail : '' }
  } catch {
    return undefined
  }
}

/** The editor always writes into its project; earlier exports in the player's folder stay. */
async function moveExport(
  zipPath: string,
  folder: string,
  plugin: string,
): Promise<ExportedCourse> {
  await makeFolder(folder)
  let zipName = basename(zipPath)
  // One number behind the plugin's name is all that tells a further export of it.
  for (let count = 2; await exists(join(folder, zipName)); count++) {
    zipName = `${plugin}_${count}.zip`
  }
  const target = join(folder, zipName)
  try {
    await movePatiently(zipPath, target)
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error
    await replaceFile(target, createReadStream(zipPath))
    await rm(zipPath, { force: true })
  }
  return { zipName, zipPath: target }
}
