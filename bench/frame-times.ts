/** How smoothly a page runs while something happens in it. */
import type { Page } from 'playwright-core'
import type { Figure } from './figure'

export type Frames = { times: number[]; long: number }

/** The time from each frame to the next, and the tasks that held the page up. */
export async function framesWhile(page: Page, act: () => Promise<unknown>): Promise<Frames> {
  await page.evaluate(() => {
    const measured = { times: [] as number[], long: 0, on: true }
    Object.assign(window, { measured })
    new PerformanceObserver(list => {
      measured.long += list.getEntries().length
    }).observe({ entryTypes: ['longtask'] })
    let last = performance.now()
    const next = (now: number) => {
      measured.times.push(now - last)
      last = now
      if (measured.on) requestAnimationFrame(next)
    }
    requestAnimationFrame(next)
  })
  await act()
  return page.evaluate(() => {
    const { measured } = window as unknown as { measured: Frames & { on: boolean } }
    measured.on = false
    return measured
  })
}

/** Sixty frames a second, with room for the clock's rounding. */
const frameAim = 17

export function reportFrames(what: string, { times, long }: Frames): Figure {
  const sorted = times.sort((a, b) => a - b)
  const slow = sorted[Math.floor((sorted.length - 1) * 0.99)]!
  const middle = sorted[(sorted.length - 1) >> 1]!
  const tasks = long ? `, ${long} tasks over 50 ms` : ''
  console.log(
    `${what}: median ${middle.toFixed(1)} ms, 99th percentile ${slow.toFixed(1)} ms${tasks}`,
  )
  return { what: `frames: ${what}`, value: slow, aim: frameAim, unit: 'ms' }
}
