/*
 * Runs the whole setup against a local server that serves a shell script as the package manager,
 * so no real package is downloaded. The script records its calls in a file and makes empty files
 * where the tools belong, which is enough for the checks on presence. Each test gets its own
 * temporary folder, settings and environment from setUp, then looks at the results, the progress
 * records and the files left behind. The last test needs no server: it checks just the variables
 * handed to a child program.
 */
import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readBuildConfig } from '../../../bridge/build-config'
import type { TerrainEnvProgress } from '../../../bridge/types/terrain'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { createSettingsStore } from '../../state/settings'
import { terrainChildEnv, terrainPlatform } from './environment-layout'
import { createTerrainEnvironment } from './terrain-environment'

/**
 * Goes into the script's `for` loop as it stands and is split at the spaces in a later test, so
 * the names need single spaces between them.
 */
const tools =
  'pdal projinfo gdalinfo gdalsrsinfo gdal_translate gdalwarp gdaldem gdaltransform gdalbuildvrt python python3'
/**
 * Placed under `site-packages` by the script, where the check for Python modules finds them.
 */
const modules = 'osgeo/__init__.py osgeo_utils/gdal_fillnodata.py numpy/__init__.py'

/** A package manager that makes an environment of empty files, after so many failures. */
const packageManager = (failures: number) => `#!/bin/sh
count="$MAMBA_ROOT_PREFIX/attempts"
echo "$*" >> "$count"
: > "$TMPDIR/helper.py"
mkdir -p "$MAMBA_ROOT_PREFIX/pkgs"
if [ $(wc -l < "$count") -le ${failures} ]; then
  for line in $(seq 30); do echo "line $line"; done
  exit 3
fi
mkdir -p "$4/bin" "$4/share/doc"
for tool in ${tools}; do : > "$4/bin/$tool"; done
for file in ${modules}; do
  mkdir -p "$4/lib/python3.13/site-packages/$(dirname $file)"
  : > "$4/lib/python3.13/site-packages/$file"
done
`

/**
 * `failures` is how many calls of the package manager fail before one succeeds. Without a
 * `digest`, the one of the served script is used, so the download is accepted.
 */
async function setUp({ failures = 0, digest = '' } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'terrain-env-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const program = packageManager(failures)
  // Answers every path with the same script, whatever platform's file name is asked for.
  const server = createServer((_request, response) => response.end(program))
  onTestFinished(() => void server.close())
  const address = await listenOnLoopback(server)
  const sha256 = digest || createHash('sha256').update(program).digest('hex')
  const settings = createSettingsStore({
    userDataFolder: folder,
    defaultFeedUrl: '',
    retiredFeedUrl: '',
  })
  const environment = createTerrainEnvironment({
    userDataFolder: folder,
    resourcesFolder: join(folder, 'resources'),
    settings,
    buildConfig: readBuildConfig({ TESKGOLF_PACKAGE_MANAGER_URL: `${address}#${sha256}` }),
  })
  const progress: TerrainEnvProgress[] = []
  // Collects the records of all calls in one list, in the order in which they were sent.
  const provision = () => environment.provision(record => progress.push(record))
  return { folder, settings, environment, progress, provision }
}

// The stand-in above is a shell script.
const here = test.skipIf(!terrainPlatform() || process.platform === 'win32')

here(
  'the tools are installed once, and again when their list has changed or one is lost',
  async () => {
    // One failure makes the first attempt fail and the retry succeed within a single provision
    // call.
    const { folder, environment, settings, progress, provision } = await setUp({ failures: 1 })
    const root = join(folder, 'terrain-env')
    expect(await environment.getStatus()).toEqual({ provisioned: false, envDir: root })

    // The first call sets its flag before it waits for anything, so the second, started in the
    // same turn, is refused at once.
    const [done, refused] = await Promise.all([provision(), provision()])
    expect(done).toEqual({ ok: true, condaBin: join(root, 'bin') })
    expect(refused).toEqual({ ok: false, error: 'Setup already in progress' })
    expect(progress.at(-1)).toEqual({ phase: 'done', message: 'Terrain tools ready' })
    const messages = progress.map(({ message }) => message)
    expect(messages).toContain('Cleaning the package cache and retrying…')
    // Printed by the failed attempt: its output is passed on as progress while it runs, not just
    // when it ends.
    expect(messages).toContain('line 30')
    expect((await settings.getSettings()).terrainCondaBin).toBe(join(root, 'bin'))
    // Its own folder counts as no override, however it is written.
    await settings.saveSettings({ terrainCondaBin: `${join(root, 'bin')}/` })
    expect(await environment.getStatus()).toMatchObject({ provisioned: true, envDir: root })
    // The script made `share/doc`. Trimming takes `doc` and leaves the emptied `share`.
    expect(await readdir(join(root, 'share'))).toEqual([])
    // The download cache goes after a successful setup; the package manager beside it stays for
    // the next one.
    expect(await readdir(join(folder, 'micromamba'))).not.toContain('pkgs')
    // In the system's temporary folder, its helper would load what others have put beside it.
    const { TMPDIR } = (await environment.findTools()).environment
    expect(TMPDIR).toBe(join(folder, 'terrain-work'))
    // The script writes its helper to `$TMPDIR`, so finding it here shows that the package manager
    // got the same temporary folder as later programs do.
    expect(await readdir(TMPDIR)).toEqual(['helper.py'])

    await rm(join(root, 'bin', 'gdalwarp'))
    // The marker still matches its list, so the check goes on to the tools and can name the lost
    // one.
    expect(await environment.getStatus()).toMatchObject({
      provisioned: false,
      missing: ['gdalwarp'],
    })

    const lock = join(folder, 'resources', 'terrain-locks', `${terrainPlatform()}.lock`)
    await mkdir(dirname(lock), { recursive: true })
    await writeFile(lock, '@EXPLICIT\n')
    // A lock file has appeared, so the marker no longer matches. The answer comes before the tools
    // are looked at, which is why nothing is listed as missing although gdalwarp is.
    expect(await environment.getStatus()).toEqual({ provisioned: false, envDir: root })
    // The first round installs; the second finds everything in place and must not call the package
    // manager again.
    for (const _ of ['lacks them', 'has them']) await environment.ensureTools(() => {})
    expect(await environment.getStatus()).toMatchObject({ provisioned: true })
    const calls = await readFile(join(folder, 'micromamba', 'attempts'), 'utf8')
    expect(
      calls
        .trim()
        .split('\n')
        .map(call => call.includes('-c conda-forge')),
    ).toEqual([true, true, false])
  },
)

here('an installation that fails twice tells its last lines', async () => {
  // More failures than the two attempts that are made, so the retry fails as well.
  const { provision } = await setUp({ failures: 9 })
  const { error } = await provision()
  expect(error).toMatch(/^micromamba exited 3\nline 6\n/)
  expect(error).toMatch(/\nline 30$/)
})

here('a package manager other than the published one is never run', async () => {
  // The given digest replaces the computed one, so the served script doesn't match it.
  const { folder, provision, progress } = await setUp({ digest: '0'.repeat(64) })
  expect((await provision()).error).toContain('not the one that was published')
  expect(progress.at(-1)?.phase).toBe('error')
  // Nothing at all was written: the digest is compared before the first folder is made, and
  // settings are saved just after a success.
  expect(await readdir(folder)).toEqual([])
})

here('the environment a player names is inspected, never changed', async () => {
  const { folder, settings, environment } = await setUp()
  const own = join(folder, 'conda', 'bin')
  await mkdir(own, { recursive: true })
  // Every program but gdalwarp, and no Python modules, so the status has to list both kinds.
  for (const tool of tools.split(' ').filter(name => name !== 'gdalwarp')) {
    await writeFile(join(own, tool), '')
  }
  await settings.saveSettings({ terrainCondaBin: own })
  const status = await environment.getStatus()
  const missing = ['gdalwarp', 'osgeo (Python)', 'osgeo_utils (Python)', 'numpy (Python)']
  expect(status).toMatchObject({ provisioned: false, override: true, missing })
  expect(status.problem).toContain(
    `(${own}) has no gdalwarp, osgeo (Python), osgeo_utils (Python) and numpy (Python). Install them`,
  )
  // pdal is there, so the answer names what is really missing and not the tool that was asked for.
  expect(await environment.repairTerrainTools('pdal', () => {})).toEqual({
    ok: false,
    error: status.problem,
  })
  // It rejects with the same text instead of installing the launcher's own tools beside the chosen
  // ones.
  await expect(environment.ensureTools(() => {})).rejects.toThrow(status.problem)
})

test('a child program finds the tools first, and keeps what its user has set', () => {
  // Windows usually spells the variable `Path`; the result must have it under `PATH` on either
  // system.
  const path = process.platform === 'win32' ? 'Path' : 'PATH'
  const environment = terrainChildEnv(join('/env', 'bin'), {
    [path]: '/usr/bin',
    GDAL_DATA: '/own',
  })
  // The dots stand for either separator. The tools' folder comes first and the path that was there
  // before stays at the end.
  expect(environment.PATH).toMatch(/^.env.bin.*\/usr\/bin$/)
  expect(environment.GDAL_DATA).toBe('/own')
  expect(environment.PROJ_DATA).toBe(environment.PROJ_LIB)
})
