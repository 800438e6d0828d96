import { setImmediate as letOthersWork } from 'node:timers/promises'

const longestWorkMs = 10
let since = 0

/**
 * To be awaited between plain file calls. They take a tenth of the time of awaited ones, but everything else
 * in the host stands still meanwhile, and a slow disk takes long for each.
 */
export async function shortBreak(): Promise<void> {
  if (performance.now() - since < longestWorkMs) return
  await letOthersWork()
  since = performance.now()
}
