import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../dev/listen-on-loopback'
import { newHome, startLauncher } from './launcher'

async function startForeignSite() {
  const server = createServer((_, response) => response.end())
  onTestFinished(() => void server.close())
  return listenOnLoopback(server)
}

/** A system whose browser only writes down what it is given. */
async function recordingBrowser(home: string) {
  const programs = join(home, 'programs')
  const record = join(home, 'opened')
  await mkdir(programs)
  await writeFile(record, '')
  await writeFile(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${record}'\n`)
  await chmod(join(programs, 'xdg-open'), 0o755)
  return {
    environment: { PATH: `${programs}:${process.env.PATH}` },
    opened: async () => (await readFile(record, 'utf8')).split('\n').filter(Boolean),
  }
}

async function clickLink(
  page: Page,
  href: string,
  { target = '', ...click }: { target?: string; button?: 'middle'; modifiers?: ['Shift'] } = {},
) {
  await page.evaluate(
    ([href, target]) => {
      const link = document.createElement('a')
      Object.assign(link, { id: 'way-out', href, target, textContent: 'Leave' })
      link.style.cssText = 'position: fixed; inset: 0 auto auto 0; z-index: 99999'
      document.body.append(link)
    },
    [href, target] as const,
  )
  await page.click('#way-out', click)
  await page.evaluate(() => document.querySelector('#way-out')?.remove())
}

const follow = (page: Page, address: string) =>
  page.evaluate(address => {
    location.href = address
  }, address)

test('the window stays on the launcher’s page, and other sites open in the browser', async () => {
  const site = await startForeignSite()
  const home = await newHome()
  const { environment, opened } = await recordingBrowser(home)
  const { page, close } = await startLauncher({ home, environment })
  await page.getByLabel('Email').waitFor()
  await page.evaluate(() => Object.assign(globalThis, { stayed: true }))
  // Nothing lies before the first page for a mouse's back button to open.
  await expect.poll(() => page.evaluate('history.length')).toBe(1)

  // What leads nowhere comes first: the ways out that follow would show its traces.
  const file = join(home, 'dropped.html')
  await writeFile(file, 'dropped')
  const nowhere = [
    'data:text/html,data',
    `view-source:${site}/source`,
    `file://${file}`,
    'blob:https://launcher.localhost/released',
    await page.evaluate(() => URL.createObjectURL(new Blob(['blob'], { type: 'text/html' }))),
  ]
  for (const address of nowhere) await follow(page, address)
  const saved = page.waitForEvent('download')
  await page.evaluate(() => {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob(['saved']))
    link.download = 'course.zip'
    link.click()
  })
  expect((await saved).suggestedFilename()).toBe('course.zip')
  await clickLink(page, '/app/play', { target: '_blank' })
  await clickLink(page, '/app/play', { button: 'middle' })
  await page.evaluate(() => {
    window.open('/app/play')
    return new Promise(resolve => setTimeout(resolve))
  })
  const devTools = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files: [file], dragOperationsMask: 1 }
    await devTools.send('Input.dispatchDragEvent', { type, x: 700, y: 600, data })
  }

  const waysOut: Record<string, (address: string) => Promise<unknown>> = {
    link: address => clickLink(page, address),
    'new-window': address => clickLink(page, address, { target: '_blank' }),
    'middle-click': address => clickLink(page, address, { button: 'middle' }),
    'shift-click': address => clickLink(page, address, { modifiers: ['Shift'] }),
    location: address => follow(page, address),
    open: address => page.evaluate(address => void window.open(address), address),
    form: address =>
      page.evaluate(address => {
        const form = document.createElement('form')
        Object.assign(form, { method: 'post', action: address })
        document.body.append(form)
        form.submit()
      }, address),
  }
  const expected: string[] = []
  for (const [name, leave] of Object.entries(waysOut)) {
    await leave(`${site}/${name}`)
    expected.push(`${site}/${name}`)
    await expect.poll(opened).toEqual(expected)
  }

  const refused = await page.evaluate(
    address =>
      new Promise(resolve => {
        addEventListener('securitypolicyviolation', event => resolve(event.blockedURI))
        const frame = document.createElement('iframe')
        frame.src = address
        document.body.append(frame)
      }),
    site,
  )
  expect(refused).toBe(site)
  const allowed = await page.evaluate(async () => {
    const { state } = await navigator.permissions.query({ name: 'geolocation' })
    try {
      return [state, new Function('return "runs texts"')()]
    } catch (error) {
      return [state, (error as Error).name]
    }
  })
  expect(allowed).toEqual(['granted', 'EvalError'])
  expect(await page.evaluate('[location.origin, stayed, typeof qz]')).toEqual([
    'https://launcher.localhost',
    true,
    'object',
  ])
  await expect.poll(() => page.context().pages().length).toBe(1)
  expect(await close()).toBe(0)
})
