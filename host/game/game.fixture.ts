import { chmod, mkdir, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { type HostBuildConfig, readBuildConfig } from '../../bridge/build-config'
import type { RequestAnswer, RequestArgs, RequestName } from '../../bridge/operations'
import type { LauncherSettings } from '../../bridge/types/settings'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import type { AppIdentity } from '../state/app-identity'
import { createHostJobs } from '../state/host-jobs'
import { registerGame } from './game-operations'

export interface TestGameOptions {
  installed?: boolean
  entrypoint?: string
  identity?: Partial<AppIdentity>
  buildConfig?: Partial<HostBuildConfig>
  settings?: Partial<LauncherSettings>
}

/** The game's operations over a game that writes its arguments down and ends as it is told. */
export async function testGame(options: TestGameOptions = {}) {
  const root = await mkdtemp(join(tmpdir(), 'game-'))
  const gameDir = join(root, 'install')
  const identity: AppIdentity = {
    name: 'test',
    version: '1',
    packaged: true,
    agentName: undefined,
    localProdProfile: false,
    ...options.identity,
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubEnv('HOME', root)
  vi.stubEnv('LOCALAPPDATA', join(root, '.config', 'Epic'))
  vi.stubEnv('TESKGOLF_GAME_EXE', '')
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
    await rm(root, { recursive: true, force: true, maxRetries: 3 })
  })
  const place = async (path: string, content: string | Uint8Array) => {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, content)
    return path
  }

  const script = `#!/usr/bin/env node
const { existsSync, readFileSync, renameSync, writeFileSync } = require('node:fs')
writeFileSync('args.tmp', JSON.stringify(process.argv.slice(2)))
renameSync('args.tmp', 'args.json')
setInterval(() => {
  if (!existsSync('args.json')) process.exit()
  if (existsSync('exit')) process.exit(Number(readFileSync('exit', 'utf8')))
}, 10)
`
  const executable = await place(join(gameDir, 'TeskGolf.cjs'), script)
  await chmod(executable, 0o755)
  if (options.installed !== false) {
    const { entrypoint = 'TeskGolf.cjs' } = options
    const manifest = { version: 'v1', entrypoint, files: [] }
    await place(join(gameDir, '.qzmanifest.json'), JSON.stringify(manifest))
  }

  let serve: (request: Request) => Promise<Response>
  const settings = { gameInstallDir: gameDir, ...options.settings } as LauncherSettings
  const handlers = createHandlers()
  const jobs = createHostJobs()
  registerGame(handlers.table, {
    identity,
    buildConfig: { ...readBuildConfig({}), ...options.buildConfig },
    userDataFolder: root,
    resourcesFolder: join(root, 'sources', 'launcher', 'resources'),
    settings: { getSettings: async () => settings },
    jobs,
    shell: {
      handleScheme(_name: string, handler: typeof serve) {
        serve = handler
      },
    },
  } as unknown as HostContext)

  const suffix = identity.packaged ? '' : '-Local'
  const savedDir = join(root, '.config', 'Epic', `TeskGolf${suffix}`, 'Saved')
  return {
    root,
    jobs,
    gameDir,
    executable,
    savedDir,
    liveDir: join(savedDir, 'CourseRuntime', 'Live'),
    place,
    fetch: (url: string, headers: Record<string, string> = {}) =>
      serve(new Request(url, { headers })),
    call: <K extends RequestName>(name: K, ...args: RequestArgs<K>) =>
      handlers.call({ send() {} }, name, args) as Promise<Awaited<RequestAnswer<K>>>,
    startedWith: () =>
      vi.waitFor(
        async () => JSON.parse(await readFile(join(gameDir, 'args.json'), 'utf8')) as string[],
        { timeout: 10_000 },
      ),
    /** The game looks for the file all the time, and must not find it while it is still empty. */
    endGame: async (code: number) => {
      await place(join(gameDir, 'exit.part'), String(code))
      await rename(join(gameDir, 'exit.part'), join(gameDir, 'exit'))
    },
  }
}
