import { errorCode } from './error-code'

const causes = new Map([
  ['ENOSPC', 'the disk is full'],
  ['EDQUOT', 'your share of the disk is used up'],
  ['EROFS', 'the disk is read-only'],
  ['EACCES', 'the launcher may not write there'],
  ['EPERM', 'the launcher may not write there'],
])

/** Says which folder a failure of the file system is about; the system's own text often doesn't. */
export function nameFolder(error: unknown, installDir: string): unknown {
  const code = errorCode(error)
  const isFileFailure = typeof code === 'string' && /^E[A-Z0-9]+$/.test(code)
  // A locked file has a message of its own.
  if (!isFileFailure || code === 'ELOCKED') return error
  const { message } = error as Error
  const cause = causes.get(code)
  const text = cause ? `${cause} (${message})` : message
  return Object.assign(new Error(`Couldn't write to ${installDir}: ${text}`, { cause: error }), {
    code,
  })
}
