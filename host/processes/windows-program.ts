import { join } from 'node:path'

/**
 * The whole path of a program that Windows brings along. Of a name alone, Windows would start what lies in the
 * working folder first.
 */
export const windowsProgram = (path: string) => join(process.env.SystemRoot || 'C:\\Windows', path)
