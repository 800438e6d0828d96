/** How smoothly a page runs while something happens in it. */
import type { Page } from 'playwright-core'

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

export function reportFrames(what: string, { times, long }: Frames) {
  const sorted = times.sort((a, b) => a - b)
  const at = (share: number) => sorted[Math.floor((sorted.length - 1) * share)]!.toFixed(1)
  const tasks = long ? `, ${long} tasks over 50 ms` : ''
  console.log(`${what}: median ${at(0.5)} ms, 99th percentile ${at(0.99)} ms${tasks}`)
}
