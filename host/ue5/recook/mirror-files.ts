/**
 * To capture a course from its pak, the editor's script empties material files of the project
 * and notes where their copies are. They must come back, however the capture ended.
 */
import { copyFile, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { exists } from '../../files/exists'
import { readJson } from '../../files/read-json'

const rescuesOf = (project: string) => join(project, 'Saved', 'CourseRescue')

export async function restoreMirrorFiles(
  project: string,
  plugin: string,
  report: (line: string) => void,
): Promise<void> {
  const folder = join(rescuesOf(project), plugin, 'MirrorBackup')
  const list = await readJson(join(folder, 'backup-manifest.json'))
  if (!Array.isArray(list)) return
  let restored = 0
  let failed = 0
  for (const entry of list) {
    const { original, backup } = entry ?? {}
    if (typeof original !== 'string' || typeof backup !== 'string' || !(await exists(backup))) {
      continue
    }
    try {
      await copyFile(backup, original)
      restored++
    } catch {
      failed++
      report(`could not restore mirror file ${original} — backup kept at ${backup}`)
    }
  }
  if (failed === 0) await rm(folder, { recursive: true, force: true }).catch(() => {})
  if (restored > 0) {
    report(`restored ${restored} stubbed mirror material file(s) left by the editor exit`)
  }
}

/** What an earlier capture could not put back: the next one would copy the empty files. */
export async function restoreLeftMirrorFiles(project: string): Promise<void> {
  for (const plugin of await readdir(rescuesOf(project)).catch(() => [])) {
    await restoreMirrorFiles(project, plugin, line => console.warn(`[recook] ${line}`))
  }
}
