import {
  chmod,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { RequestArgs, RequestName } from '../../bridge/operations'
import type { LauncherSettings } from '../../bridge/types/settings'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import { createHostJobs } from '../state/host-jobs'
import { registerTerrain } from '../terrain/terrain-operations'
import { registerCourses } from './course-operations'
import { isCoursePlugin } from './course-plugin-name'
import { nextVersionName } from './course-plugins'
import { editorExecutablePath } from './editor'
import { registerRecook } from './recook/recook-operations'

const id = '3F2A9C1B-0000-4000-8000-000000000000'

async function editorProject(files: string[] = []) {
  const root = await mkdtemp(join(tmpdir(), 'project-'))
  const installDir = join(root, 'Plotwright')
  const place = async (path: string, content = '') => {
    await mkdir(dirname(join(root, path)), { recursive: true })
    await writeFile(join(root, path), content)
    return join(root, path)
  }
  for (const file of files) await place(file)
  const revealed: string[] = []
  const jobs = createHostJobs()
  const handlers = createHandlers()
  const host = {
    identity: { packaged: true },
    userDataFolder: root,
    jobs,
    settings: {
      getSettings: async () =>
        ({ installDir, enginePathOverride: join(root, 'engine') }) as LauncherSettings,
    },
    shell: {
      revealFile: async (path: string) => void revealed.push(path),
      openFolder: async (path: string) => void revealed.push(path),
    },
  } as unknown as HostContext
  registerCourses(handlers.table, host)
  registerRecook(handlers.table, host)
  registerTerrain(handlers.table, host)
  const call = <K extends RequestName>(name: K, ...args: RequestArgs<K>) =>
    handlers.call({ send() {} }, name, args)
  return { root, installDir, place, call, revealed, jobs }
}

const plugin = (name: string) => `Plotwright/Plugins/${name}/${name}.uplugin`
const models = (name: string) => `Plotwright/Saved/CustomAssetExport/${name}/manifest.json`
const zip = (name: string) => `Plotwright/Saved/CourseExports/${name}`

test('a plugin belongs to the course whose tag it carries', () => {
  const names = ['Pine_Hill_3F2A9C1B_V2', 'Pine_Hill_3f2a9c1bx', '../x_3f2a9c1b']
  expect(names.filter(name => isCoursePlugin(name, id))).toEqual([names[0]])
  expect(isCoursePlugin('anything_', '')).toBe(false)
})

test('a new version takes no name that a folder has', async () => {
  const { installDir } = await editorProject([plugin('Pine_3f2a9c1b_v4'), plugin('PineHill_v2')])
  expect(await nextVersionName(installDir, id, 'Pine_3f2a9c1b')).toBe('Pine_3f2a9c1b_v5')
  // Plugins from elsewhere may lack the course's tag.
  expect(await nextVersionName(installDir, 'ffffffff', 'PineHill')).toBe('PineHill_v3')
})

test("a course's versions are listed, shown and deleted, and no other course's", async () => {
  const base = 'Pine_3f2a9c1b'
  const project = await editorProject([
    plugin(`${base}_v10`),
    plugin(`${base}_v2`),
    plugin(base),
    plugin('Oak_00000000'),
    models(`${base}_v2`),
    models(`${base}_v10`),
  ])
  const { call, root, installDir } = project
  // Courses are large: makers move them to another disk and leave a link.
  const moved = join(root, 'moved')
  await rename(join(installDir, 'Plugins', `${base}_v10`), moved)
  await symlink(moved, join(installDir, 'Plugins', `${base}_v10`), 'junction')
  const names = (answer: unknown) =>
    (answer as { versions: { plugin: string }[] }).versions.map(version => version.plugin)
  expect(names(await call('listCourseVersions', id))).toEqual([base, `${base}_v2`, `${base}_v10`])
  expect(await call('listCourseVersions', '')).toEqual({ versions: [] })
  expect(await call('coursePluginsPresent', [base, 'Elm', '../Plugins'])).toEqual({
    [base]: true,
    Elm: false,
    '../Plugins': false,
  })

  for (const other of ['Oak_00000000', '../x_3f2a9c1b']) {
    await expect(call('deleteCourseVersion', id, other)).rejects.toThrow(
      `${other} is not a plugin of this course.`,
    )
    await call('revealCourseVersion', id, other)
  }
  expect(names(await call('deleteCourseVersion', id, `${base}_v2`))).toEqual([base, `${base}_v10`])
  // A later version may get the name again.
  expect(await readdir(join(installDir, 'Saved/CustomAssetExport'))).toEqual([`${base}_v10`])
  await call('revealCourseVersion', id, base)
  await call('revealCourseVersion', id, `${base}_v2`)
  const plugins = join(installDir, 'Plugins')
  expect(project.revealed).toEqual([join(plugins, base), plugins])
})

test("removing a course's files takes its exports along", async () => {
  const base = 'Pine_3f2a9c1b'
  const kept = [`${base}b.zip`, 'Oak_00000000.zip']
  const exported = [`${base}.zip`, `${base}_3.zip`, ...kept]
  const { call, root, installDir } = await editorProject([plugin(base), ...exported.map(zip)])
  await utimes(join(root, zip(`${base}_3.zip`)), 1, 1)
  const listed = (await call('listExports', id)) as { fileName: string }[]
  expect(listed.map(entry => entry.fileName)).toEqual([`${base}.zip`, `${base}_3.zip`])

  expect(await call('removeCourseLocalFiles', id)).toEqual({
    removedPlugins: [base],
    removedZips: 2,
  })
  expect((await readdir(join(installDir, 'Saved/CourseExports'))).sort()).toEqual(kept.sort())
})

test('the editor opens on the project or a course, or what is missing is named', async () => {
  const { call, root, place, installDir } = await editorProject([plugin('Pine_3f2a9c1b_v2')])
  const version = (patch: number) =>
    place(
      'engine/Engine/Build/Build.version',
      JSON.stringify({ MajorVersion: 5, MinorVersion: 8, PatchVersion: patch }),
    )
  await version(1)
  expect(await call('launchPlotwright')).toMatchObject({
    launched: false,
    error: expect.stringMatching(/^Unreal Engine 5\.8\.1 was found, but .* 5\.8\.2 or newer/),
  })
  await version(2)
  const missing = 'Plotwright.uproject not found — sync the project first'
  expect(await call('launchPlotwright')).toEqual({ launched: false, error: missing })

  const projectFile = await place('Plotwright/Plotwright.uproject')
  const editor = editorExecutablePath(join(root, 'engine'))
  expect(await call('launchPlotwright')).toEqual({
    launched: false,
    error: `UnrealEditor not at ${editor}`,
  })
  await mkdir(dirname(editor), { recursive: true })
  await writeFile(editor, `#!/bin/sh\necho "$@" > '${root}/opened'\n`)
  expect(await call('launchPlotwright')).toMatchObject({
    error: expect.stringMatching('would not start'),
  })
  await chmod(editor, 0o755)
  expect(await call('launchCourse', '../Pine_3f2a9c1b_v2')).toEqual({
    launched: false,
    error: "This course isn't imported on this machine",
  })
  expect(await call('launchCourse', 'Pine_3f2a9c1b_v2')).toEqual({ launched: true })
  await expect
    .poll(() => readFile(join(root, 'opened'), 'utf8').catch(() => ''))
    .toBe(`${join(installDir, 'Plotwright.uproject')} /Pine_3f2a9c1b_v2/L_Pine\n`)
  expect(projectFile).toBe(join(installDir, 'Plotwright.uproject'))
})

test('only imported elevation files are deleted', async () => {
  const files = ['terrain-cache/c1/dem.tif', 'settings.json', 'terrain-cache-old/dem.tif']
  const { call, root } = await editorProject(files)
  for (const path of [...files, 'terrain-cache', 'terrain-cache/../settings.json', '']) {
    await call('deleteTerrainSource', path && join(root, path))
  }
  expect((await readdir(root, { recursive: true })).sort()).toEqual([
    'settings.json',
    'terrain-cache',
    'terrain-cache-old',
    'terrain-cache-old/dem.tif',
    'terrain-cache/c1',
  ])
})

test('each cancel ends the job of its own slot', async () => {
  const { call, jobs } = await editorProject()
  const kinds = {
    cancelUe5: 'export',
    cancelRecook: 'upgradeRebuild',
    cancelTerrain: 'terrain',
  } as const
  const running = Object.values(kinds).map(kind =>
    jobs.run(
      { send() {} },
      { kind },
      signal => new Promise((_, fail) => signal.addEventListener('abort', fail)),
    ),
  )
  for (const [index, cancel] of (Object.keys(kinds) as (keyof typeof kinds)[]).entries()) {
    await call(cancel)
    await expect(running[index]).rejects.toBeDefined()
    expect(jobs.list()).toHaveLength(2 - index)
  }
})
