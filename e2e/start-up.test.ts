import { execFileSync, spawn } from 'node:child_process'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { listenOnLoopback } from '../dev/listen-on-loopback'
import { newHome, startLauncher, startProgram } from './launcher'

const course = '0a1b2c3d-0000-4000-8000-00000000000f'
const packs = '/terrain-cache/terrain-packs/'

/** The maker's server, as far as a start meets it. */
async function startServer() {
  const batches: { session?: { gpuName?: string; resX?: number }; sessionEnd?: object }[] = []
  let packReads = 0
  const server = createServer(async (request, response) => {
    let body = ''
    for await (const chunk of request) body += chunk
    const headers = {
      'Access-Control-Allow-Origin': '*',
      'Cache-Control': 'no-store',
      // Whoever says so must not answer for other addresses.
      'No-Vary-Search': 'params',
    }
    if (request.url === '/api/telemetry/batch') batches.push(JSON.parse(body))
    if (!request.url?.startsWith(packs)) {
      response.writeHead(200, headers).end('{}')
      return
    }
    packReads++
    response.setHeader('Set-Cookie', 'name=value; SameSite=None; Secure')
    const content = request.url.slice(packs.length)
    const range = request.headers.range
    if (range) response.writeHead(206, { ...headers, 'Content-Range': 'bytes 0-1/6' })
    else response.writeHead(200, headers)
    response.end(range ? content.slice(0, 2) : content)
  })
  const address = await listenOnLoopback(server)
  return { address, batches, packReads: () => packReads, close: () => server.close() }
}

test('a run takes links, reports itself, and leaves the next run what it needs', async () => {
  const server = await startServer()
  const home = await newHome()
  const environment = { TESKGOLF_API_URL: server.address }
  const readPacks = (page: Page) =>
    page.evaluate(async folder => {
      const read = async (name: string, headers: HeadersInit = {}) => {
        const answer = await fetch(folder + name, { headers })
        return [answer.status, await answer.text()]
      }
      const src = `${folder}picture`
      await new Promise(shown => Object.assign(new Image(), { onerror: shown, src }))
      return [await read('dunes', { Range: 'bytes=0-1' }), await read('dunes'), await read('links')]
    }, server.address + packs)
  const contents = [
    [206, 'du'],
    [200, 'dunes'],
    [200, 'links'],
  ]

  const first = await startLauncher({
    home,
    environment,
    args: [`teskgolf://course/${course.toUpperCase()}/`],
  })
  // Signed out, the player comes to the course after signing in.
  await first.page.getByLabel('Email').waitFor()
  await expect
    .poll(() => first.page.evaluate(() => history.state.usr))
    .toEqual({ from: `/app/play/courses/${course}/guide` })
  const taken = await first.page.evaluate(async () => {
    const { qz } = globalThis as unknown as { qz: { takeOpenLink(): Promise<unknown> } }
    return qz.takeOpenLink()
  })
  // Each link is handed out once, and the page has asked already.
  expect(taken).toBeNull()
  expect(first.log()).toContain(`[open-link] course ${course}`)

  await first.page.evaluate(() => {
    const page = globalThis as unknown as {
      qz: { onOpenLink(listener: (link: unknown) => void): void }
      arrived: Promise<unknown>
    }
    page.arrived = new Promise(resolve => page.qz.onOpenLink(resolve))
  })
  const second = spawn(
    process.execPath,
    [fileURLToPath(new URL('../dist/host.js', import.meta.url)), `teskgolf://course/${course}`],
    { env: { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, '.config') } },
  )
  expect(await new Promise(resolve => second.on('exit', resolve))).toBe(0)
  expect(await first.page.evaluate('arrived')).toEqual({
    kind: 'course',
    directoryCourseId: course,
  })

  expect(await readPacks(first.page)).toEqual(contents)
  await expect.poll(() => server.batches.length).toBeGreaterThan(0)
  expect(server.batches[0]?.session).toMatchObject({ resX: expect.any(Number) })
  // The browser sends cookies with all that it asks of this machine, and a few make that too long for the host.
  const browser = first.page.context()
  expect(await browser.cookies()).toEqual([])
  // Pictures have left some to earlier versions.
  const left = { url: 'http://127.0.0.1', expires: Date.now() / 1000 + 1_000_000 }
  const value = 'x'.repeat(4000)
  await browser.addCookies([1, 2, 3, 4, 5].map(name => ({ ...left, name: `${name}`, value })))
  expect(await first.close()).toBe(0)

  const data = join(home, '.config', 'tesk-golf-launcher-local')
  const outbox = JSON.parse(await readFile(join(data, 'telemetry-outbox.json'), 'utf8'))
  expect(outbox.at(-1).sessionEnd.endReason).toBe('quit')

  const readsOfFirstRun = server.packReads()
  expect(readsOfFirstRun).toBeGreaterThan(1)
  const again = await startLauncher({ home, environment })
  expect(await readPacks(again.page)).toEqual(contents)
  expect(server.packReads()).toBe(readsOfFirstRun)
  await expect.poll(() => server.batches.some(batch => batch.sessionEnd)).toBe(true)
  await again.close()
  server.close()
})

test('a browser that ends at once is quoted', async () => {
  const home = await newHome()
  const browser = join(home, 'browser')
  // As some do it, its words go through a program that ends after it.
  const script = '#!/bin/sh\n(sleep 0.2; echo "No screen here." >&2) &\nexit 1\n'
  await writeFile(browser, script, { mode: 0o755 })
  const launcher = await startProgram({ home, environment: { TESKGOLF_BROWSER: browser } })
  expect(await launcher.ended).toBe(1)
  await expect.poll(launcher.log).toContain('(exit 1).\n\nNo screen here.')
})

// Some desktops write what programs print to a file in the home.
test.runIf(process.platform === 'linux')('a launcher whose log finds no room runs on', async () => {
  const program = fileURLToPath(new URL('../dist/host.js', import.meta.url))
  const script = 'exec "$0" "$@" >/dev/full 2>&1'
  const command = ['/bin/sh', '-c', script, process.execPath, program]
  const launcher = await startLauncher({ home: await newHome(), command })
  expect(await launcher.close()).toBe(0)
})

test.runIf(process.platform === 'linux')(
  'a launcher ends though a disk never answers',
  async () => {
    const home = await newHome()
    const notes = join(home, '.config/tesk-golf-launcher-local/work-in-projects')
    await mkdir(notes, { recursive: true })
    // Read at each start. Nobody ever writes to the other end.
    execFileSync('mkfifo', [join(notes, 'note')])
    const launcher = await startLauncher({ home })
    await launcher.close()
    // It would be in the way of the next one.
    expect(launcher.process.signalCode).toBe('SIGKILL')
  },
)
