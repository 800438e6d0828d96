/*
 * Answers the install id kept in a JSON file in the user's settings folder, and makes and stores a
 * new one when the file holds no valid id. A file that cannot be read or written does not stop the
 * caller from getting an id.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { privateFolderOptions } from '../files/private-folder'

const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Outside any build's data folder, so that every build on the machine has one install id. */
function sharedTelemetryFile(): string {
  const { LOCALAPPDATA, XDG_CONFIG_HOME } = process.env
  const home = homedir()
  const folder =
    process.platform === 'win32'
      ? LOCALAPPDATA || join(home, 'AppData', 'Local')
      : process.platform === 'darwin'
        ? join(home, 'Library', 'Application Support')
        : XDG_CONFIG_HOME || join(home, '.config')
  return join(folder, 'TeskGolf', 'telemetry.json')
}

/**
 * A missing file, broken JSON, an array or a bare value all count as having no fields.
 */
function readFields(path: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
    return typeof stored === 'object' && stored !== null && !Array.isArray(stored)
      ? { ...stored }
      : {}
  } catch {
    return {}
  }
}

export function readInstallId(path = sharedTelemetryFile()): string {
  const fields = readFields(path)
  if (typeof fields.installId === 'string' && uuid.test(fields.installId)) {
    return fields.installId.toLowerCase()
  }
  const installId = randomUUID()
  try {
    mkdirSync(dirname(path), privateFolderOptions)
    // The old fields are spread first, so the new id replaces an invalid one and the rest of the
    // file is kept.
    writeFileSync(path, JSON.stringify({ ...fields, installId }, null, 2))
  } catch (error) {
    console.warn(`[telemetry] could not write ${path}; install id lasts this launch only`, error)
  }
  return installId
}
