import { mkdir, rename, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { exists } from '../../files/exists'
import { isSnap } from './is-snap.mjs'

/**
 * Answers the folder of the browser's profile. A snap may not write into the hidden folders of a home,
 * and has a folder there for its files, which goes when the snap is removed. So the profile, with the
 * player's logins and drafts, moves with each change of browser.
 */
export async function placeProfile(browser: string, userDataFolder: string): Promise<string> {
  const usual = join(userDataFolder, 'browser')
  const inSnap = join(homedir(), 'snap', 'chromium', 'common', basename(userDataFolder))
  const [profile, other] = isSnap(browser) ? [inSnap, usual] : [usual, inSnap]
  if ((await isUsed(profile)) || !(await isUsed(other))) return profile
  try {
    // A browser that could not start may have left an empty one.
    await rm(profile, { recursive: true, force: true })
    await mkdir(dirname(profile), { recursive: true })
    await rename(other, profile)
  } catch (error) {
    console.warn(`[window] its profile stays in ${other}:`, error)
  }
  return profile
}

/** Where a page has kept something. */
const isUsed = (profile: string) => exists(join(profile, 'Default', 'IndexedDB'))
