import { readdirSync, readFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { CDPSession, Page } from 'playwright-core'
import { WebSocket } from 'ws'
import { newHome, startLauncher } from '../e2e/launcher'

/** What a launcher holds at one moment. */
export type Holdings = Record<string, number>

/** Benchmarks run from dist/bench. */
const host = fileURLToPath(new URL('../host.js', import.meta.url))

/** The real program, with everything it holds open to be counted. Linux only. */
export async function startWatchedLauncher(environment: Record<string, string>) {
  const home = await newHome()
  const temporary = join(home, 'tmp')
  await mkdir(temporary)
  const launcher = await startLauncher({
    home,
    environment: { ...environment, TMPDIR: temporary },
    command: [process.execPath, '--inspect=0', host],
  })
  const { page } = launcher
  await countFromTheStart(page)
  const tab = await page.context().newCDPSession(page)
  await tab.send('Performance.enable')
  const browser = await page.context().browser()!.newBrowserCDPSession()
  const inspector = await openInspector(/ws:\/\/\S+/.exec(launcher.log())![0])

  async function holdings(): Promise<Holdings> {
    const inPage = await pageHoldings(page, tab)
    const { targetInfos } = await browser.send('Target.getTargets')
    await inspector.send('HeapProfiler.collectGarbage')
    const { result } = await inspector.send('Runtime.evaluate', {
      expression: `({ heap: process.memoryUsage().heapUsed, outside: process.memoryUsage().external })`,
      returnByValue: true,
    })
    const processes = descendants(launcher.process.pid!)
    const { heap, outside } = result.value
    const windows = processes.filter(({ command }) => command.includes('--type=renderer'))
    return {
      ...inPage,
      'window workers': targetInfos.filter(({ type }) => type.includes('worker')).length,
      'window memory, MB': Math.max(...windows.map(({ ownMB }) => ownMB)),
      // Up to 512 MB, which the browser gives back when memory is short.
      'decoded pictures, MB': Math.max(...windows.map(({ sharedMB }) => sharedMB)),
      'graphics memory, MB': processes
        .filter(({ command }) => command.includes('--type=gpu'))
        .reduce((sum, { ownMB }) => sum + ownMB, 0),
      'host heap, MB': heap / 1e6,
      'host buffers, MB': outside / 1e6,
      'host files and sockets': readdirSync(`/proc/${launcher.process.pid}/fd`).length,
      'child processes': processes.length,
      'temporary files': readdirSync(temporary, { recursive: true }).length,
    }
  }
  return {
    ...launcher,
    home,
    holdings,
    close() {
      // Node ends only once nobody inspects it.
      inspector.close()
      return launcher.close()
    },
  }
}

/** Counts what the browser has no figure for. */
async function countFromTheStart(page: Page) {
  await page.addInitScript(() => {
    const held = { timers: new Set<unknown>(), addresses: new Set<string>() }
    Object.assign(window, { held })
    const { setInterval, clearInterval } = window
    window.setInterval = ((...given: Parameters<typeof setInterval>) => {
      const timer = setInterval(...given)
      held.timers.add(timer)
      return timer
    }) as typeof setInterval
    window.clearInterval = timer => {
      held.timers.delete(timer)
      clearInterval(timer)
    }
    const { createObjectURL, revokeObjectURL } = URL
    URL.createObjectURL = file => {
      const address = createObjectURL(file)
      held.addresses.add(address)
      return address
    }
    URL.revokeObjectURL = address => {
      held.addresses.delete(address)
      revokeObjectURL(address)
    }
  })
  await page.reload()
}

async function pageHoldings(page: Page, tab: CDPSession): Promise<Holdings> {
  // Twice: what the first round finalizes, the second frees.
  for (let time = 0; time < 2; time++) await tab.send('HeapProfiler.collectGarbage')
  const { metrics } = await tab.send('Performance.getMetrics')
  const metric = (name: string) => metrics.find(entry => entry.name === name)!.value
  const { timers, addresses } = await page.evaluate(() => {
    const { held } = window as unknown as { held: { timers: Set<0>; addresses: Set<0> } }
    return { timers: held.timers.size, addresses: held.addresses.size }
  })
  return {
    'window heap, MB': metric('JSHeapUsedSize') / 1e6,
    'window listeners': metric('JSEventListeners'),
    'window nodes': metric('Nodes'),
    'window documents': metric('Documents'),
    'window timers': timers,
    'object addresses': addresses,
  }
}

type Answer = { result: { value: { heap: number; outside: number } } }

async function openInspector(address: string) {
  const socket = new WebSocket(address, { maxPayload: 1e9 })
  await new Promise(resolve => socket.once('open', resolve))
  let last = 0
  return {
    close: () => socket.terminate(),
    send: (method: string, params: object = {}) =>
      new Promise<Answer>(resolve => {
        const id = ++last
        socket.on('message', function read(text) {
          const message = JSON.parse(String(text))
          if (message.id !== id) return
          socket.off('message', read)
          resolve(message.result)
        })
        socket.send(JSON.stringify({ id, method, params }))
      }),
  }
}

function descendants(root: number) {
  const all = readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .flatMap(pid => {
      try {
        const status = readFileSync(`/proc/${pid}/status`, 'utf8')
        const figure = (name: string) =>
          Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(status)?.[1] ?? 0)
        const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
        const [ownMB, sharedMB] = [figure('RssAnon') / 1000, figure('RssShmem') / 1000]
        return [{ pid: Number(pid), parent: figure('PPid'), command, ownMB, sharedMB }]
      } catch {
        // It has just ended.
        return []
      }
    })
  const found = new Set([root])
  // Children come after their parents except when the numbers start anew.
  for (let known = 0; known < found.size; ) {
    known = found.size
    for (const { pid, parent } of all) if (found.has(parent)) found.add(pid)
  }
  return all.filter(({ pid }) => pid !== root && found.has(pid))
}
