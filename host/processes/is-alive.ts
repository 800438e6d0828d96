/*
 * Tells whether a process exists by sending it signal 0, which checks the target but delivers
 * nothing.
 */
import { errorCode } from '../files/error-code'

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // EPERM means the process is there but may not be signalled by this user.
    return errorCode(error) === 'EPERM'
  }
}
