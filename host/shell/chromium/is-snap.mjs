// The set-up of a checkout asks this too, before anything is built.
import { closeSync, openSync, readSync, realpathSync } from 'node:fs'

/** Snaps are shut out of much of the system. Ubuntu's `chromium-browser` is a script that calls one. */
export function isSnap(browser) {
  try {
    // Those in `/snap/bin` are links to the program `snap`.
    const path = realpathSync(browser)
    if (/\/snap(\/|$)/.test(path)) return true
    const start = Buffer.alloc(2000)
    const file = openSync(path, 'r')
    readSync(file, start)
    closeSync(file)
    return start.includes('/snap/bin/')
  } catch {
    return false
  }
}
