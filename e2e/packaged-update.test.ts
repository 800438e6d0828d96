import { execFile, spawnSync } from 'node:child_process'
import { createHash, generateKeyPairSync, type KeyLike, sign } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { afterAll, test as anyTest, beforeAll, beforeEach, expect, onTestFinished } from 'vitest'
import type { Bridge } from '../bridge/operations'
import { listenOnLoopback } from '../dev/listen-on-loopback'
import { startStandIn } from '../dev/stand-in/start'
import { connectToWindow, type Launcher, newHome, startLauncher, startProgram } from './launcher'

const script = fileURLToPath(new URL('../scripts/package.mjs', import.meta.url))
const checkRuntime = fileURLToPath(new URL('../scripts/check-runtime.mjs', import.meta.url))
/** With a Node that players can't run nothing is packaged, and all else works. */
const test = anyTest.skipIf(spawnSync(process.execPath, [checkRuntime]).status !== 0)
const recordName = `launcher-prod-${process.platform}-${process.arch}.json`

let folder: string
let feedUrl: string
const feed = createServer(async (request, response) => {
  const file = await readFile(join(folder, 'feed', request.url ?? '')).catch(() => undefined)
  response.writeHead(file ? 200 : 404).end(file)
})

async function makeKey(name: string): Promise<string> {
  const path = join(folder, name)
  const { privateKey } = generateKeyPairSync('ed25519')
  await writeFile(path, privateKey.export({ format: 'pem', type: 'pkcs8' }))
  return path
}

const makePackage = (version: string, out: string, key: string, updateUrl = feedUrl) =>
  promisify(execFile)(
    process.execPath,
    [script, '--version', version, '--out', join(folder, out)],
    {
      env: {
        ...process.env,
        TESKGOLF_CHANNEL: 'prod',
        TESKGOLF_API_URL: feedUrl,
        TESKGOLF_FEED_URL: feedUrl,
        TESKGOLF_UPDATE_URL: updateUrl,
        TESKGOLF_CRASH_DSN: `${feedUrl.replace('//', `//${'a'.repeat(32)}@`)}/1`,
        TESKGOLF_UPDATE_KEY: '',
        TESKGOLF_UPDATE_PRIVATE_KEY: key,
      },
    },
  )

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tesk-package-'))
  feedUrl = await listenOnLoopback(feed)
  const key = await makeKey('maker.pem')
  // The maker's machine may keep its files to itself; players must read them all the same.
  const usual = process.umask(0o077)
  await makePackage('1.0.0', 'packaged', key)
  await makePackage('1.2.0', 'feed', key)
  process.umask(usual)
})

afterAll(async () => {
  feed.close()
  await rm(folder, { recursive: true, force: true })
})

// Updates stay in the folder of the launcher that took them.
beforeEach(async () => {
  await rm(join(folder, 'installed'), { recursive: true, force: true })
  await cp(join(folder, 'packaged'), join(folder, 'installed'), { recursive: true })
})

const command = () => [join(folder, 'installed', 'tesk-golf', 'tesk-golf')]
const start = (home: string) => startLauncher({ home, command: command() })

/** The feed's record of a release, signed by the owner of a key. */
function writeRecord(release: string, key: KeyLike) {
  const signature = sign(null, Buffer.from(release), key).toString('base64')
  return writeFile(join(folder, 'feed', recordName), JSON.stringify({ release, signature }))
}

/** Puts a release beside the sound one that throws at its start, and describes it. */
async function makeBrokenRelease(sound: string): Promise<string> {
  const parts = join(folder, 'broken')
  const version = join(parts, 'tesk-golf', 'versions', '1.1.0')
  await mkdir(join(version, 'app'), { recursive: true })
  await writeFile(join(version, 'tesk-golf'), '#!/bin/sh\nexit 1', { mode: 0o755 })
  await writeFile(join(version, 'app', 'host.js'), 'throw new Error()')
  const archive = join(folder, 'feed', 'broken.tar.gz')
  await promisify(execFile)('tar', ['-czf', archive, 'tesk-golf'], { cwd: parts })
  const content = await readFile(archive)
  return JSON.stringify({
    ...JSON.parse(sound),
    version: '1.1.0',
    archive: 'broken.tar.gz',
    size: content.length,
    sha256: createHash('sha256').update(content).digest('hex'),
  })
}

const bridge = (launcher: Pick<Launcher, 'page'>) => ({
  info: () =>
    launcher.page.evaluate(() => (globalThis as unknown as { qz: Bridge }).qz.getAppInfo()),
  status: () =>
    launcher.page.evaluate(() => (globalThis as unknown as { qz: Bridge }).qz.getAppUpdateStatus()),
  check: () =>
    launcher.page.evaluate(() => (globalThis as unknown as { qz: Bridge }).qz.checkAppUpdate()),
  install: () =>
    launcher.page
      .evaluate(() => (globalThis as unknown as { qz: Bridge }).qz.quitAndInstallApp())
      // Its answer never comes: the launcher ends, and its page with it.
      .catch(() => {}),
})

test('a release is whole for every player, or not made', async () => {
  const installed = join(folder, 'installed', 'tesk-golf')
  const files = await readdir(installed, { recursive: true })
  const modes = await Promise.all(files.map(async file => (await stat(join(installed, file))).mode))
  // Everybody may read it, and only its owner change it.
  expect(files.filter((_, index) => (modes[index]! & 0o26) !== 0o04)).toEqual([])

  const licences = await readFile(join(installed, 'versions', '1.0.0', 'LICENSES.txt'), 'utf8')
  // Of the runtime, the font, the host, the page and the codecs in its workers.
  for (const part of ['Node ', '@fontsource', 'ws ', 'react ', 'assimp team', 'draco3dgltf ']) {
    expect(licences).toContain(part)
  }

  const archive = `tesk-golf-prod-1.2.0-${process.platform}-${process.arch}.tar.gz`
  const list = ['--numeric-owner', '-tvzf', archive]
  const { stdout } = await promisify(execFile)('tar', list, { cwd: join(folder, 'feed') })
  // None belongs to whoever has the packager's number on a player's machine.
  expect(stdout.split('\n').filter(line => line && !/^\S+ +(0\/0|0 0 +0) /.test(line))).toEqual([])

  await expect(makePackage('1.2.0', 'refused', '', '')).rejects.toMatchObject({
    stdout: expect.stringContaining('TESKGOLF_API_URL is no https address'),
    stderr: expect.stringMatching(/^TESKGOLF_UPDATE_URL .*\nTESKGOLF_UPDATE_PRIVATE_KEY .*\n/),
  })
  expect(existsSync(join(folder, 'refused', 'tesk-golf'))).toBe(false)
})

test('a packaged launcher takes nothing from where it lies or is started', async () => {
  const home = await newHome()
  const downloads = join(folder, 'installed')
  const trace = join(home, 'trace')
  // What libraries ask for and the launcher lacks, in a folder that Node looks through.
  for (const module of ['bufferutil/index.js', '@sentry/server-runtime-injection/hook']) {
    const file = join(downloads, 'node_modules', module)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, `require('fs').writeFileSync(${JSON.stringify(trace)}, '')`)
  }
  const program = join(downloads, 'tesk-golf', 'versions', '1.0.0', 'app')
  for (const folder of [downloads, program]) {
    await writeFile(join(folder, '.env'), 'TESKGOLF_BROWSER=/other/browser\n')
  }
  // Where shells look first for a folder that is named from here.
  const environment = { CDPATH: home }
  await mkdir(join(home, 'tesk-golf'))
  const relative = ['tesk-golf/tesk-golf']
  const launcher = await startLauncher({ home, folder: downloads, command: relative, environment })
  expect(existsSync(trace)).toBe(false)
  await launcher.close()
})

test('a packaged launcher refuses foreign updates, outlives a broken one and installs a sound one', async () => {
  const home = await newHome()
  const isOpen = () => existsSync(join(home, '.config/tesk-golf-launcher/instance.sock'))
  const untilEnded = () => expect.poll(isOpen).toBe(false)
  const makersKey = await readFile(join(folder, 'maker.pem'))
  const sound = JSON.parse(await readFile(join(folder, 'feed', recordName), 'utf8')).release
  await writeRecord(sound, generateKeyPairSync('ed25519').privateKey)
  const old = await start(home)
  expect(await bridge(old).info()).toEqual({ version: '1.0.0', packaged: true })
  await expect.poll(bridge(old).status).toMatchObject({
    state: 'error',
    error: expect.stringContaining('not signed by its maker'),
  })

  await writeRecord(await makeBrokenRelease(sound), makersKey)
  await bridge(old).check()
  await expect
    .poll(bridge(old).status)
    .toMatchObject({ state: 'downloaded', latestVersion: '1.1.0', percent: 100 })

  // A page with something to lose asks first.
  await old.page.evaluate(() => {
    window.onbeforeunload = event => event.preventDefault()
  })
  await old.page.mouse.click(5, 5)
  const stay = old.page.waitForEvent('dialog').then(question => question.dismiss())
  await bridge(old).install()
  await stay
  await old.page.evaluate(() => {
    window.onbeforeunload = null
  })
  await bridge(old).install()
  expect(await old.ended).toBe(0)
  const kept = await connectToWindow(old.port, () => true)
  expect(await bridge(kept).info()).toEqual({ version: '1.0.0', packaged: true })
  await expect.poll(bridge(kept).status).toMatchObject({ state: 'not-available' })

  await writeRecord(sound, makersKey)
  await bridge(kept).check()
  await expect
    .poll(bridge(kept).status)
    .toMatchObject({ state: 'downloaded', latestVersion: '1.2.0' })
  await kept.page.close()
  await untilEnded()
  const updating = start(home)
  // Nothing shows yet, so the player clicks again.
  await expect.poll(isOpen).toBe(true)
  const again = await startProgram({ home, command: command() })
  expect(await again.ended).toBe(0)
  const updated = await updating
  const update = await readdir(join(folder, 'installed', 'tesk-golf', 'versions', '1.2.0'))
  expect(update).not.toContain('closed')
  expect(await bridge(updated).info()).toEqual({ version: '1.2.0', packaged: true })
  await expect.poll(bridge(updated).status).toMatchObject({ state: 'not-available' })
  expect(await updated.close()).toBe(0)
  // The version that tried it may have ended before it.
  await untilEnded()
  // What the start script starts from now on.
  expect(await readFile(join(folder, 'installed', 'tesk-golf', 'current'), 'utf8')).toBe('1.2.0\n')

  // A link or an old shortcut may still start the version that was replaced.
  const replaced = join(folder, 'installed', 'tesk-golf', 'versions', '1.0.0')
  await promisify(execFile)(join(replaced, 'tesk-golf'), [join(replaced, 'app', 'host.js')], {
    env: old.environment,
  })
  const current = await connectToWindow(old.port, () => true)
  expect(await bridge(current).info()).toEqual({ version: '1.2.0', packaged: true })
  await current.page.close()
  await untilEnded()

  // Virus scanners take programs away. The version from before starts, and fetches the update again.
  const program = join(folder, 'installed', 'tesk-golf', 'versions', '1.2.0', 'app', 'host.js')
  await rm(program)
  const fallback = await start(home)
  expect(await bridge(fallback).info()).toEqual({ version: '1.0.0', packaged: true })
  await expect.poll(bridge(fallback).status).toMatchObject({ state: 'downloaded' })
  expect(existsSync(program)).toBe(true)
  expect(await fallback.close()).toBe(0)
})

test('a packaged launcher installs the game, and its downloads end with it', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const launcher = await start(await newHome())
  const { page } = launcher
  const feed = `${server.address}/feed`
  const install = () =>
    page.evaluate(async gameFeedUrl => {
      const { qz } = globalThis as unknown as { qz: Bridge }
      await qz.setSettings({ gameFeedUrl })
      return qz.syncGame()
    }, feed)
  server.offerGame('1.3.0')
  expect(await install()).toMatchObject({ ok: true, version: '1.3.0' })
  // The update rebuilds a file from its old chunks.
  server.offerGame('1.4.0')
  server.limitGameDownloads(0)
  const stopped = install().catch(() => 'gone')
  await page
    .getByText(/installing|updating/i)
    .first()
    .waitFor()
  expect(await launcher.close()).toBe(0)
  expect(await stopped).toBe('gone')
})
