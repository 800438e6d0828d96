import { errorCode } from './error-code'
import { resolveInside } from './resolve-inside'

const inUse = {
  cause: 'another program is using it',
  help: 'Close that program, or wait until it has finished, then try again.',
}
/** Windows has one answer for both. */
const forbidden =
  process.platform === 'win32'
    ? {
        cause: "another program has it open, or the launcher isn't allowed to",
        help: 'Close the game and whatever else may use it, or check the permissions there, then try again.',
      }
    : {
        cause: "the launcher isn't allowed to",
        help: 'Check the permissions there, then try again.',
      }

const causes: Record<string, { cause: string; help: string }> = {
  ENOSPC: { cause: 'the disk is full', help: 'Free some space on it, then try again.' },
  EDQUOT: {
    cause: 'your share of the disk is used up',
    help: 'Delete some of your files there, then try again.',
  },
  EROFS: {
    cause: 'the disk is read-only',
    help: 'Make it writable or choose a folder on another disk, then try again.',
  },
  EACCES: forbidden,
  EPERM: forbidden,
  EBUSY: inUse,
}

/** The system's own text of a failure, put into words; nothing for other failures. */
export function explainFileFailure(error: Error): string | undefined {
  const code = errorCode(error) ?? ''
  const known = causes[code]
  if (!known || !error.message.startsWith(`${code}:`)) return undefined
  const { path, dest } = error as NodeJS.ErrnoException & { dest?: string }
  const failed = dest ? `copy ${path} to ${dest}` : path ? `use ${path}` : 'save'
  return `Couldn't ${failed}: ${known.cause} (${code}). ${known.help}`
}

/** Whether a child program ended for want of space; each library says it in its own way. */
export const tellsOfFullDisk = (text: string) =>
  /no space left on device|not enough space on the disk|ENOSPC|\d+ requested and \d+ written/i.test(
    text,
  )

/** An unplugged disk, a link to one, or a place where no folder can be made. */
const missingCodes = ['ENOENT', 'ENOTDIR', 'EEXIST']
const missing = {
  cause: "the folder isn't there and can't be made",
  help: 'Connect its disk or choose another folder, then try again.',
}

/** Says which folder a failure of the file system is about; the system's own text often doesn't. */
export function withFolderInMessage(error: unknown, installDir: string): unknown {
  const code = errorCode(error)
  const isFileFailure = typeof code === 'string' && /^E[A-Z0-9]+$/.test(code)
  // A locked file has a message of its own.
  if (!isFileFailure || code === 'ELOCKED') return error
  const { message, syscall, path = '' } = error as NodeJS.ErrnoException
  // The disks that a player plugs in appear where only the system may make folders.
  const isAway =
    causes[code] === forbidden && syscall === 'mkdir' && !resolveInside(installDir, path)
  const known = isAway || missingCodes.includes(code) ? missing : causes[code]
  const text = known ? `${known.cause} (${message}). ${known.help}` : message
  return Object.assign(new Error(`Couldn't write to ${installDir}: ${text}`, { cause: error }), {
    code,
  })
}
