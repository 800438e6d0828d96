/**
 * The first start of an update. The version that it is to replace starts it and waits: a launcher that
 * can't start, or whose page fails at once, could never be mended by an update.
 */
import { unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { exists } from '../files/exists'
import { endOrphans, endProcessTree } from '../processes/process-tree'
import { failureMark, programIn, readName, versionFolder, writeName } from './installed-versions'
import { startDetached } from './system/start-detached'

/** An update works once its page has for a while, or was closed by the player. */
type Outcome = 'works' | 'closed without a page' | 'failed' | typeof alreadyOpen

/** Said by an update that has found a launcher open, and let that one have its command line. */
export const alreadyOpen = 'already open'

/** Makes the update the current version when it works. */
export async function tryUpdate(
  installFolder: string,
  version: string,
  args: string[],
): Promise<Outcome> {
  const folder = versionFolder(installFolder, version)
  // Two quick clicks both try it. Who clicks again later, as nothing shows, gets this version.
  const impatient = setTimeout(forgetNext, 5000, installFolder, version)
  const outcome = await startOnTrial(folder, args)
  clearTimeout(impatient)
  // It was not tried here, but maybe by the click before.
  if (outcome === alreadyOpen) return outcome
  await forgetNext(installFolder, version)
  if (outcome === 'works') await writeName(installFolder, 'current', version).catch(() => {})
  if (outcome !== 'closed without a page') return outcome
  // Players also close a window whose page is still to come. Twice, there is none.
  const closed = join(folder, 'closed')
  if (await exists(closed)) return 'failed'
  await writeFile(closed, '').catch(() => {})
  return outcome
}

/** A newer update may have been named meanwhile. */
async function forgetNext(installFolder: string, version: string): Promise<void> {
  if ((await readName(installFolder, 'next')) !== version) return
  await unlink(join(installFolder, 'next')).catch(() => {})
}

/** The longest wait for an update's page, and how long that must stay. */
const pageTime = 60_000
const provingTime = 10_000

function startOnTrial(folder: string, args: string[]): Promise<Outcome> {
  const [runtime, program] = programIn(folder)
  return new Promise(resolve => {
    let timer: NodeJS.Timeout | undefined
    const end = (outcome: Outcome) => {
      clearTimeout(timer)
      resolve(outcome)
    }
    startDetached(
      runtime,
      [program, ...args],
      { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] },
      child => {
        let hasPage = false
        // It comes again for what the page shows after its first screen.
        child.on('message', message => {
          if (message === alreadyOpen) return end(alreadyOpen)
          hasPage = true
          clearTimeout(timer)
          timer = setTimeout(end, provingTime, 'works')
        })
        timer = setTimeout(() => {
          // Who clicked again has this version open by now, and it would try the update once more.
          writeFile(failureMark(folder), '').catch(() => {})
          // A page that works from now on comes too late.
          child.removeAllListeners('message')
          // Nothing else keeps this process running until it has heard of the end.
          child.ref()
          endProcessTree(child)
        }, pageTime)
        child.once('exit', code => {
          const outcome = code !== 0 ? 'failed' : hasPage ? 'works' : 'closed without a page'
          if (outcome !== 'works') endOrphans(child)
          end(outcome)
        })
      },
    ).catch(() => end('failed'))
  })
}
