import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { existsSync, statSync } from 'node:fs'
import { mkdir, mkdtemp, open, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { isNewerVersion, releaseRecordName, releaseTarget } from './release-record'
import { FeedUpdateService } from './update-service'

vi.mock('node:fs/promises', async original => {
  const files = await original<typeof import('node:fs/promises')>()
  return { ...files, open: vi.fn(files.open) }
})

const { publicKey, privateKey } = generateKeyPairSync('ed25519')
let feed: Server | undefined
afterEach(() => feed?.close())

interface Offer {
  version?: string
  channel?: string
  damaged?: boolean
  /** What its version's folder holds. */
  files?: string[]
}

const runtime = process.platform === 'win32' ? 'tesk-golf.exe' : 'tesk-golf'

/** An installed 1.0.0 and a feed that offers a release; both tell what happened. */
async function install(first: Offer = {}) {
  const root = await mkdtemp(join(tmpdir(), 'updates-'))
  const installFolder = join(root, 'tesk-golf')
  await mkdir(join(installFolder, 'versions', '0.9.0'), { recursive: true })
  await writeFile(join(installFolder, 'versions', '0.9.0', runtime), 'old program')
  await mkdir(join(installFolder, 'versions', '1.0.0'))
  await writeFile(join(installFolder, 'current'), '1.0.0\n')

  let archive: Buffer
  let record: string
  const offer = async ({
    version = '1.1.0',
    channel = 'prod',
    damaged = false,
    files = [runtime, 'app/host.js'],
  }: Offer) => {
    const made = await mkdtemp(join(root, 'new-'))
    const folder = join(made, 'tesk-golf', 'versions', version)
    await mkdir(join(folder, 'app'), { recursive: true })
    for (const file of files) await writeFile(join(folder, file), 'new program')
    execFileSync('tar', ['-czf', 'a.tar.gz', 'tesk-golf'], { cwd: made })
    archive = await readFile(join(made, 'a.tar.gz'))
    const release = JSON.stringify({
      version,
      target: releaseTarget,
      channel,
      archive: 'a.tar.gz',
      size: archive.length,
      sha256: createHash('sha256').update(archive).digest('hex'),
    })
    const signature = sign(null, Buffer.from(release), privateKey).toString('base64')
    record = JSON.stringify({ release, signature })
    if (damaged) archive[archive.length - 1]! ^= 1
  }
  await offer(first)
  feed = createServer((request, response) => {
    if (request.url === '/a.tar.gz') response.end(archive)
    else if (request.url === `/${releaseRecordName('prod')}`) response.end(record)
    else response.writeHead(404).end()
  })
  const updateFeedUrl = await listenOnLoopback(feed)

  const quit = vi.fn(async () => {})
  const start = () => {
    const service = new FeedUpdateService({
      installFolder,
      version: '1.0.0',
      buildConfig: {
        updateFeedUrl,
        updatePublicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
        releaseChannel: 'prod',
      },
      quit,
    })
    service.autoDownload = true
    service.installOnQuit = true
    const outcome = new Promise<string>(resolve => {
      service.on('downloaded', resolve)
      service.on('notAvailable', () => resolve('up to date'))
      service.on('error', error => resolve(error.message))
    })
    return { service, outcome }
  }
  return {
    ...start(),
    start,
    quit,
    installFolder,
    offer,
    current: () => readFile(join(installFolder, 'current'), 'utf8'),
    next: () => readFile(join(installFolder, 'next'), 'utf8'),
    versions: () => readdir(join(installFolder, 'versions')),
    program: () => readFile(join(installFolder, 'versions', '1.1.0', 'app', 'host.js'), 'utf8'),
  }
}

test('a newer release is unpacked beside the running one and takes over on quit', async () => {
  const launcher = await install()
  // Of the player's own, in whose folder the launcher was unpacked.
  await mkdir(join(launcher.installFolder, 'versions/0.1.0'))
  await launcher.service.checkForUpdates()
  expect(await launcher.outcome).toBe('1.1.0')
  expect(await launcher.current()).toBe('1.0.0\n')
  await launcher.service.end()
  expect(await launcher.next()).toBe('1.1.0\n')
  expect(await launcher.program()).toBe('new program')
  expect(await launcher.versions()).toEqual(['0.1.0', '1.0.0', '1.1.0'])
})

test.skipIf(process.platform === 'win32')(
  'others who share the folder can read an update, whatever this user keeps to themselves',
  async () => {
    const launcher = await install()
    const usual = process.umask(0o077)
    onTestFinished(() => void process.umask(usual))
    await launcher.service.checkForUpdates()
    await launcher.outcome
    await launcher.service.end()
    const files = ['next', 'versions/1.1.0', 'versions/1.1.0/app/host.js']
    const modes = files.map(file => statSync(join(launcher.installFolder, file)).mode & 0o044)
    expect(modes).toEqual([0o044, 0o044, 0o044])
  },
)

/** Lets a start try the downloaded update, which does what the script says; true when it takes over. */
async function tryUpdate(launcher: Awaited<ReturnType<typeof install>>, script: string) {
  const folder = join(launcher.installFolder, 'versions', '1.1.0')
  await rm(join(folder, runtime))
  await symlink(process.execPath, join(folder, runtime))
  await writeFile(
    join(folder, 'app', 'host.js'),
    `const tell = then => process.send('page works', then)
    const stay = () => {
      process.on('disconnect', process.exit)
      require('fs').writeFileSync(process.argv[2], '')
    }
    ${script}`,
  )

  const next = launcher.start()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const staying = join(launcher.installFolder, 'staying')
  let isDecided = false
  const hasStarted = next.service.startAnother([staying]).finally(() => {
    isDecided = true
  })
  while (!isDecided) {
    await new Promise(setImmediate)
    if (existsSync(staying)) vi.advanceTimersByTime(5000)
  }
  vi.useRealTimers()
  await rm(staying, { force: true })
  return { next, takesOver: await hasStarted }
}

// Windows starts no link as a program.
test.skipIf(process.platform === 'win32').each([
  { update: 'shows its page and stays', script: 'tell(stay)', takesOver: true },
  { update: 'is closed by the player', script: 'tell(() => process.exit())', takesOver: true },
  { update: 'fails', script: 'throw new Error()', takesOver: false },
  { update: 'fails behind its page', script: 'tell(() => process.exit(1))', takesOver: false },
  { update: 'hangs', script: 'stay()', takesOver: false },
])('an update that $update takes over: $takesOver', async ({ script, takesOver }) => {
  const launcher = await install()
  await launcher.service.checkForUpdates()
  await launcher.outcome
  await launcher.service.end()
  const { next, takesOver: hasStarted } = await tryUpdate(launcher, script)
  expect(hasStarted).toBe(takesOver)
  expect(await launcher.current()).toBe(takesOver ? '1.1.0\n' : '1.0.0\n')
  // One try is enough.
  await expect(launcher.next()).rejects.toThrow('ENOENT')
  if (takesOver) return

  await next.service.checkForUpdates()
  expect(await next.outcome).toBe('up to date')
  const later = launcher.start()
  await later.service.checkForUpdates()
  expect(await later.outcome).toBe('up to date')
  await launcher.offer({ version: '1.2.0' })
  const latest = launcher.start()
  await latest.service.checkForUpdates()
  expect(await latest.outcome).toBe('1.2.0')
})

test('an update on its first start fails with its page', async () => {
  const { service, quit } = await install()
  onTestFinished(() => {
    process.exitCode = undefined
  })
  // As an update on its first start, a test has a channel to the process that started it.
  service.notePageCrash()
  expect(quit).toHaveBeenCalled()
  expect(process.exitCode).toBe(1)
})

test.skipIf(process.platform === 'win32')(
  'an update that is closed before its page came gets a second try, and no third',
  async () => {
    const launcher = await install()
    const outcomes: string[] = []
    let { service, outcome } = launcher
    for (let tries = 0; tries < 3; tries++) {
      await service.checkForUpdates()
      outcomes.push(await outcome)
      await service.end()
      const { next, takesOver } = await tryUpdate(launcher, '')
      expect(takesOver).toBe(false)
      ;({ service, outcome } = next)
    }
    expect(outcomes).toEqual(['1.1.0', '1.1.0', 'up to date'])
  },
)

test.skipIf(process.platform === 'win32')(
  'an update that a second click finds open is left to the first one',
  async () => {
    const launcher = await install()
    await launcher.service.checkForUpdates()
    await launcher.outcome
    await launcher.service.end()
    const second = await tryUpdate(launcher, "process.send('already open')")
    expect(second.takesOver).toBe(true)
    expect(await launcher.current()).toBe('1.0.0\n')
    // Closed before its page came, it still gets another try.
    const first = await tryUpdate(launcher, '')
    await first.next.service.checkForUpdates()
    expect(await first.next.outcome).toBe('1.1.0')
  },
)

test.skipIf(process.platform === 'win32')(
  'an update that hangs is tried once, also when a second click has opened the launcher meanwhile',
  async () => {
    const launcher = await install()
    await launcher.service.checkForUpdates()
    await launcher.outcome
    await launcher.service.end()
    const opened = launcher.start()
    await opened.service.checkForUpdates()
    expect(await opened.outcome).toBe('1.1.0')
    await tryUpdate(launcher, 'stay()')
    await opened.service.end()
    expect(await launcher.next()).toBe('1.1.0\n')
    expect(await tryUpdate(launcher, 'tell(stay)')).toMatchObject({ takesOver: false })
  },
)

test.skipIf(process.platform === 'win32')(
  'a version outlives the end of its update that hangs and has to be killed',
  async () => {
    const { installFolder } = await install()
    const folder = join(installFolder, 'versions', '1.1.0')
    await mkdir(join(folder, 'app'), { recursive: true })
    await symlink(process.execPath, join(folder, runtime))
    const hang = "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)"
    await writeFile(join(folder, 'app', 'host.js'), hang)
    await writeFile(join(installFolder, 'next'), '1.1.0')

    // Only in a process of its own does it show that nothing else keeps it running.
    await build({
      configFile: false,
      logLevel: 'silent',
      build: {
        ssr: join(import.meta.dirname, 'update-service.ts'),
        outDir: installFolder,
        rolldownOptions: { output: { entryFileNames: 'updates.mjs' } },
      },
    })
    const script = `
      const wait = setTimeout
      globalThis.setTimeout = (act, ms, ...args) => wait(act, ms / 60, ...args)
      const { FeedUpdateService } = await import('./updates.mjs')
      const updates = new FeedUpdateService({ installFolder: '.', version: '1.0.0' })
      console.log(await updates.startAnother([]))`
    const said = execFileSync(process.execPath, ['--input-type=module', '-e', script], {
      cwd: installFolder,
      encoding: 'utf8',
    })
    expect(said).toBe('false\n')
  },
)

test('a damaged archive leaves nothing behind and is not installed', async () => {
  const launcher = await install({ damaged: true })
  await launcher.service.checkForUpdates()
  expect(await launcher.outcome).toContain('damaged')
  await launcher.service.end()
  expect(await launcher.current()).toBe('1.0.0\n')
  expect(await launcher.versions()).toEqual(['1.0.0'])
  await expect(launcher.service.quitAndInstall()).rejects.toThrow('No launcher update')
})

test('an update without its program is refused, and one that lost it is fetched again', async () => {
  const launcher = await install({ files: [runtime] })
  await launcher.service.checkForUpdates()
  expect(await launcher.outcome).toContain('without its program')
  expect(await launcher.versions()).toEqual(['1.0.0'])

  await mkdir(join(launcher.installFolder, 'versions', '1.1.0', 'app'), { recursive: true })
  await launcher.offer({})
  const fetched = new Promise(resolve => launcher.service.on('downloaded', resolve))
  await launcher.service.checkForUpdates()
  await fetched
  expect(await launcher.program()).toBe('new program')
})

test.each([
  { failure: 'EACCES', why: 'the file may only be read', outcome: '1.1.0' },
  { failure: 'EIO', why: 'the disk has lost data', outcome: 'EIO' },
])('an update that cannot be flushed as $why: $outcome', async ({ failure, outcome }) => {
  const launcher = await install()
  vi.mocked(open).mockRejectedValue(Object.assign(new Error(failure), { code: failure }))
  onTestFinished(() => void vi.mocked(open).mockReset())
  await launcher.service.checkForUpdates()
  expect(await launcher.outcome).toBe(outcome)
})

test('the unfinished download of a killed launcher is removed, but nothing of other people', async () => {
  const launcher = await install()
  const running = `update.${process.ppid}.part`
  for (const name of [running, `update.${2 ** 31 - 1}.part`]) {
    await mkdir(join(launcher.installFolder, name, 'tesk-golf'), { recursive: true })
  }
  const holiday = `holiday.${2 ** 31 - 1}.part`
  await writeFile(join(launcher.installFolder, holiday), '')
  await mkdir(join(launcher.installFolder, 'versions', 'my notes'))
  await launcher.service.checkForUpdates()
  expect(await launcher.outcome).toBe('1.1.0')
  expect(await readdir(launcher.installFolder)).toEqual(['current', holiday, running, 'versions'])
  expect(await launcher.versions()).toEqual(['1.0.0', '1.1.0', 'my notes'])
})

test('a downloaded update stays whole when the download of a newer one fails', async () => {
  const launcher = await install()
  await launcher.service.checkForUpdates()
  await launcher.outcome
  await launcher.offer({ version: '1.2.0', damaged: true })
  const failed = new Promise(resolve => launcher.service.on('error', resolve))
  await launcher.service.checkForUpdates()
  await failed
  await launcher.service.end()
  expect(await launcher.next()).toBe('1.1.0\n')
  expect(await launcher.program()).toBe('new program')
})

test('neither an older release nor one of another channel is offered', async () => {
  const older = await install({ version: '0.9.5' })
  await older.service.checkForUpdates()
  expect(await older.outcome).toBe('up to date')
  feed?.close()
  const other = await install({ channel: 'dev' })
  await expect(other.service.checkForUpdates()).rejects.toThrow('(dev)')
})

test.each([
  ['1.10.0', '1.9.9', true],
  ['2.0.0', '2.0.0', false],
  ['2.0.0', '2.0.0-dev.3', true],
  ['2.0.0-dev.3', '2.0.0', false],
  ['2.0.0-dev.10', '2.0.0-dev.9', true],
])('%s is newer than %s: %s', (version, than, newer) => {
  expect(isNewerVersion(version, than)).toBe(newer)
})
