/*
 * Runs the search for Blender and the installation of the add-on against real files in a temporary
 * home folder. Shell scripts stand for Blender and are started as real processes, except in the
 * Windows test, which answers registry queries from a table. A test first lays out files, then
 * sets `machine.env` or another member, and the code under test sees this because it reads the
 * machine anew at each call. The results are checked both in what is returned and in what lies on
 * the disk afterwards.
 */
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AppIdentity } from '../../state/app-identity'
import { blenderCandidates } from './blender-candidates'
import { type BlenderEnvironment, blenderEnvironment, runTool } from './blender-environment'
import { findBlenderInstalls } from './find-blender'
import { blenderAddonStatus, createAddonInstaller } from './install-addon'

/** A machine with files of ours only. A Blender is a script that does as it is told. */
async function testMachine(given: Partial<BlenderEnvironment> = {}) {
  const home = await mkdtemp(join(tmpdir(), 'machine-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const place = async (path: string, text = '') => {
    const file = join(home, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, text)
    // The scripts need the execute bit to be started; for the other files it makes no difference.
    await chmod(file, 0o755)
    return file
  }
  // The mixed quotes and the spaces around the colon and brackets are deliberate input for the
  // pattern in readAddonVersion.
  const addon = (folder: string, version: string) =>
    Promise.all([
      place(`${folder}/__init__.py`, `bl_info = {"name": "x", 'version' : ( ${version} )}`),
      place(`${folder}/budgets.py`),
    ])
  const machine: BlenderEnvironment = {
    platform: 'linux',
    env: {},
    home,
    run: runTool,
    // Names a folder that doesn't exist until a test fills it, which is enough for tests that stop
    // before copying.
    addonSource: async () => join(home, 'shipped'),
    ...given,
  }
  return { home, place, addon, machine }
}

/**
 * Notes its arguments in a file beside itself, prints the marker that the installer looks for and
 * exits with 0. It tells no Blender version, so a test must put a folder such as `4.2` next to it.
 */
const enables = '#!/bin/sh\necho "$@" >> "$0.args"\necho "TESKGOLF_ADDON_ENABLED (1, 3, 0)"\n'

test('the add-on is installed into every Blender that can take it', async () => {
  const { home, place, addon, machine } = await testMachine()
  await addon('shipped', '1, 3, 0')
  // Five cases: `a` and `c` are both 4.2, so the first wins; `b` has no version folder and must be
  // asked, then fails at enabling; `old` is below 4.2; `broken` tells no version and is dropped.
  const exes = [
    await place('a/blender', enables),
    await place(
      'b/blender',
      '#!/bin/sh\n[ "$1" = --version ] && echo "Blender 4.4.1" && exit\necho no; echo GPU >&2; exit 1\n',
    ),
    await place('c/blender', enables),
    await place('old/blender', enables),
    await place('broken/blender', '#!/bin/sh\n'),
  ]
  await mkdir(join(home, 'a/4.2'))
  await mkdir(join(home, 'c/4.2'))
  await mkdir(join(home, 'old/4.1'))
  // Paths given here replace the search, so a Blender installed on the testing machine can't get
  // into the results.
  machine.env = { TESKGOLF_BLENDER_EXES: exes.join(':') }
  await addon('.config/blender/4.2/scripts/addons/teskgolf_assets', '1, 2, 0')
  // A file that the new add-on lacks; it must be gone afterwards, since the folder is replaced and
  // not merged.
  await place('.config/blender/4.2/scripts/addons/teskgolf_assets/stale.py')

  // Newest first, although `b` was listed second. `c` is missing because `a` already stands for
  // 4.2.
  expect(await blenderAddonStatus(machine)).toMatchObject({
    addonVersion: '1.3.0',
    installs: [
      { version: '4.4', supported: true, installedVersion: null },
      { version: '4.2', supported: true, installedVersion: '1.2.0', exe: exes[0] },
      { version: '4.1', supported: false },
    ],
  })
  const installAddonEverywhere = createAddonInstaller(machine)
  const both = [installAddonEverywhere(), installAddonEverywhere()]
  // The same promise, not merely an equal result: the second call joins the first installation.
  expect(both[0]).toBe(both[1])
  // The failure of 4.4 doesn't keep 4.2 from its update. The message has `GPU` from stderr and not
  // `no` from stdout, as stderr goes first.
  expect(await both[0]).toEqual([
    {
      version: '4.4',
      outcome: 'failed',
      error: "Blender 4.4 couldn't turn the add-on on: GPU",
    },
    { version: '4.2', previousVersion: '1.2.0', outcome: 'updated' },
  ])
  const addons = join(home, '.config/blender/4.2/scripts/addons')
  // Also shows that neither of the dotted helper folders is left behind.
  expect(await readdir(addons, { recursive: true })).toEqual([
    'teskgolf_assets',
    'teskgolf_assets/__init__.py',
    'teskgolf_assets/budgets.py',
  ])
  // The notes begin with the enabling call because the folder `4.2` told the version and
  // `--version` was not needed.
  expect(await readFile(`${exes[0]}.args`, 'utf8')).toMatch(
    /^-b --offline-mode --python-exit-code 1 --python-expr import addon_utils/,
  )
  // The earlier run has settled, so this is a new one. It finds 1.3.0 in place already, hence
  // `installed` without a previous version.
  expect((await installAddonEverywhere())[1]).toEqual({ version: '4.2', outcome: 'installed' })
})

test('a copy that fails leaves the working add-on', async () => {
  const { home, place, addon, machine } = await testMachine()
  // `budgets.py` is left out, so copying fails at the second file, when the first already lies in
  // the helper folder.
  await place('shipped/__init__.py')
  machine.env = { TESKGOLF_BLENDER_EXES: await place('a/blender', enables) }
  await mkdir(join(home, 'a/4.2'))
  // The `portable` folder beside the program takes precedence over the one in `.config`.
  const folder = join(home, 'a/portable/scripts/addons')
  await addon('a/portable/scripts/addons/teskgolf_assets', '1, 2, 0')
  const [outcome] = await createAddonInstaller(machine)()
  expect(outcome?.error).toMatch(`Couldn't copy the add-on into ${folder}: ENOENT`)
  expect(await readdir(folder)).toEqual(['teskgolf_assets'])
  expect((await findBlenderInstalls(machine))[0]?.installedVersion).toBe('1.2.0')
})

test('what is missing is named', async () => {
  const { home, place, machine } = await testMachine()
  const install = createAddonInstaller(machine)
  machine.env = { TESKGOLF_BLENDER_EXES: await place('a/blender', enables) }
  await mkdir(join(home, 'a/4.1'))
  // The source folder is empty here, but a Blender is looked for before anything is read from it,
  // so 4.1 being too old is what gets reported.
  await expect(install()).rejects.toThrow("Blender 4.2 or newer wasn't found.")
  machine.addonSource = async () => undefined
  await expect(install()).rejects.toThrow(
    "This launcher doesn't have the Blender add-on to install.",
  )
})

test('on Windows the registry and Steam are asked too', async () => {
  const { home, place, machine } = await testMachine({ platform: 'win32' })
  const steam = join(home, 'Steam')
  const library = join(home, 'Games')
  await mkdir(join(home, 'Programs/Blender Foundation/Blender 4.2'), { recursive: true })
  await place(
    'Steam/steamapps/libraryfolders.vdf',
    `"0" { "path"  "${steam}" }\n"path" "${library}"`,
  )
  // Both program folders are the same and must give one candidate. `Path` has the Windows
  // spelling, with quotes and empty entries to be cleaned away.
  machine.env = {
    ProgramFiles: join(home, 'Programs'),
    ProgramW6432: join(home, 'Programs'),
    Path: ` "${home}/bin" ;;`,
    TESKGOLF_BLENDER_EXES: ' ',
  }
  // Finds the answer by the argument that equals a key of the table. A key not listed, such as
  // Uninstall under HKCU, ends with code 1 and so gives no values.
  machine.run = async (_program, args) => {
    const lines: Record<string, string> = {
      'HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall': `
        InstallLocation    REG_SZ    ${home}/Apps/Blender 4.3  \r
        InstallLocation    REG_SZ    ${home}/Apps/Paint\r`,
      'HKCU\\Software\\Valve\\Steam': `    SteamPath    REG_SZ    ${steam}\r\n`,
    }
    const stdout = lines[args.find(word => word in lines) ?? ''] ?? ''
    return { code: stdout ? 0 : 1, stdout, stderr: '' }
  }
  expect(await blenderCandidates(machine)).toEqual([
    join(home, 'Programs/Blender Foundation/Blender 4.2/blender.exe'),
    join(home, 'Apps/Blender 4.3/blender.exe'),
    join(steam, 'steamapps/common/Blender/blender.exe'),
    join(library, 'steamapps/common/Blender/blender.exe'),
    join(home, 'bin/blender.exe'),
  ])
})

test('a packaged launcher installs no add-on that lies around it', async () => {
  const { home, addon } = await testMachine()
  await addon('Tools/Blender/teskgolf_assets', '1, 2, 0')
  // Outside a package the parent of the working folder is searched too. With `launcher` as working
  // folder, that parent is `home`, where the add-on was placed; `launcher` itself need not exist.
  const cwd = vi.spyOn(process, 'cwd').mockReturnValue(join(home, 'launcher'))
  onTestFinished(() => cwd.mockRestore())
  const found = (packaged: boolean) =>
    blenderEnvironment({
      resourcesFolder: join(home, 'resources'),
      identity: { packaged } as AppIdentity,
    }).addonSource()
  expect(await found(false)).toBe(join(home, 'Tools/Blender/teskgolf_assets'))
  expect(await found(true)).toBeUndefined()
})
