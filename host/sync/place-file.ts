import { constants } from 'node:fs'
import { chmod, copyFile, rename, rm } from 'node:fs/promises'
import { basename } from 'node:path'
import { errorCode } from '../files/error-code'
import { hashFile } from './hash'

/** Content is written under this name beside its target and then renamed onto it. */
export const temporaryName = (target: string) => `${target}.qztmp-${process.pid}`
/** What a download has under its temporary name goes by its content: the next try can use it. */
export const unfinishedName = (sha256: string) => `part-${sha256}`
export const findUnfinishedName = (name: string) => /^(part-.+)\.qztmp-/.exec(name)?.[1]
/** Also the names under which the sync's own records are written. */
export const isTemporaryName = (name: string) => /(\.qztmp|^\.qz.+\.tmp)-\d+$/.test(name)

const lockWaitsMs = [40, 80, 160, 320, 640, 750, 750, 750]
const lockCodes = new Set(['EPERM', 'EBUSY', 'EACCES'])

/**
 * Moves a finished file onto its target, waiting for a while when another program holds it. A file
 * that could not be moved is left to the caller.
 */
export async function renameWithLockRetry(temporary: string, target: string): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await rename(temporary, target)
    } catch (error) {
      if (!lockCodes.has(errorCode(error) ?? '')) throw error
      const wait = lockWaitsMs[attempt]
      if (wait === undefined) throw lockedError(target, error)
      await new Promise(resolve => setTimeout(resolve, wait))
    }
  }
}

function lockedError(target: string, cause: unknown) {
  const message =
    `Couldn't replace "${basename(target)}" — it's locked by another program. ` +
    "Close the game and the Unreal Editor (and any Plotwright window) if they're open, then Retry. " +
    'If it stays stuck, an antivirus scan may be holding the file; wait a moment and Retry.'
  return Object.assign(new Error(message, { cause }), { code: 'ELOCKED' })
}

/**
 * Copies a file that should hold the wanted content. Players edit and delete installed files, so
 * the copy is hashed before it replaces anything; answers false when it is not the content.
 */
export async function copyIntoPlace(
  source: string,
  target: string,
  sha256: string,
): Promise<boolean> {
  const temporary = temporaryName(target)
  if (!(await copyVerified(source, temporary, sha256))) return false
  try {
    await renameWithLockRetry(temporary, target)
    return true
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

/** Copies and hashes; a copy that fails or differs is deleted and answers false. */
export async function copyVerified(source: string, copy: string, sha256: string) {
  try {
    await copyFile(source, copy, constants.COPYFILE_FICLONE)
    if ((await hashFile(copy)) === sha256) return true
  } catch {
    // Whatever the cause, fetching the content meets it again or gets round it.
  }
  await rm(copy, { force: true }).catch(() => {})
  return false
}

/** Permission bits are a courtesy: some volumes have none. */
export async function setMode(target: string, mode: number | undefined) {
  if (mode === undefined || process.platform === 'win32') return
  await chmod(target, mode).catch(() => {})
}
