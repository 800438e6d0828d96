import {
  access,
  mkdir,
  readdir,
  readFile,
  rename,
  symlink,
  unlink,
  writeFile,
} from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { createEditorProject } from '../../dev/stand-in-editor/create'
import { editorJobs } from './editor-jobs'
import { resultInLog } from './editor-log'
import { courseId, editorWorld, plugin } from './editor-world.fixture'
import { migrateProgressText } from './migration-operations'
import { noteWork } from './work-in-projects'

const course = { courseId, courseName: 'Pine Hill' }

test('the last marker in the log decides, wherever it stands in its line', () => {
  const { export: exported, migrateCourse, rescuePak, customAssets } = editorJobs
  const fail = 'LogPython: PY_EXPORT_FAIL first try\n'
  const ok = '[0]LogPython: PY_EXPORT_OK a.zip done\r\n'
  expect(resultInLog(fail + ok, exported.markers)).toEqual({ ok: true, payload: 'a.zip' })
  expect(resultInLog(ok + fail, exported.markers)).toEqual({ ok: false, payload: 'first try' })
  expect(resultInLog('PY_EXPORT_FAIL\n', exported.markers)).toEqual({ ok: false, payload: 'fail' })
  expect(resultInLog('PY_MIGRATE_FAIL no map here', migrateCourse.markers)?.payload).toBe('no')
  expect(resultInLog('all went well', exported.markers)).toBe(undefined)
  const rescued = resultInLog('RESCUE_PAK_OK 12/40', rescuePak.markers)
  expect(rescuePak.read(rescued!.payload)).toEqual({ meshes: 12, actors: 40 })
  const path = 'C:/My project/manifest.json'
  expect(resultInLog(`PY_CUSTOM_ASSETS_OK ${path}\n`, customAssets.markers)?.payload).toBe(path)
})

test.each([
  ['LogPython: PY_MIGRATE_PROGRESS  Opening the map… ', 'Opening the map…'],
  ['proc-mesh -> dynamic-mesh: Actors=12', 'Converting 12 surfaces to editable meshes…'],
  ['proc-mesh -> dynamic-mesh', 'Converting surfaces…'],
  ['Baked 3 / 7', 'Baking meshes (3/7)…'],
  ['Baked all', 'Baking meshes…'],
  ['LogInit: Display', undefined],
])('a migration says of "%s": %s', (line, text) => {
  expect(migrateProgressText(line)).toBe(text)
})

test('the log of an earlier run that stays decides nothing', async () => {
  const { call, project } = await editorWorld()
  await project.addCourse(plugin, course)
  // A folder of that name can't be deleted, as on Windows a file that another editor holds.
  const log = join(project.folder, 'Saved/Logs/PlotwrightHeadless.log')
  await mkdir(join(log, 'held'), { recursive: true })
  const { ok, error } = await call('exportCourseViaUe5', plugin)
  expect([ok, error]).toEqual([false, expect.stringContaining('is another Unreal editor still')])
})

test('a version is copied to the next number', async () => {
  const { call, project, engine, plugins, eventsOf } = await editorWorld()
  for (const name of [plugin, `${plugin}_v3`]) await project.addCourse(name, course)
  const { versions } = await call('duplicateCourseVersion', courseId, plugin)
  expect(versions.map(version => version.versionNumber)).toEqual([1, 3, 4])
  expect(eventsOf('ue5Progress')[0]).toMatchObject({ phase: 'importing' })
  await expect(call('duplicateCourseVersion', courseId, `${plugin}_v9`)).rejects.toThrow(
    'That version is no longer on disk.',
  )

  await engine.misbehave({ ue_duplicate_course: { at: 'start', how: 'hang' } })
  const copying = expect(call('duplicateCourseVersion', courseId, plugin)).rejects.toThrow(
    'duplicate failed: cancelled',
  )
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  await call('cancelUe5')
  await copying
  expect(await plugins()).toHaveLength(3)
})

test('what a running job reads or writes is kept, and half a version is none yet', async () => {
  const { call, auth, project, engine, server, plugins } = await editorWorld()
  await project.addCourse(plugin, course)
  await call('exportCourseViaUe5', plugin, courseId)
  const [zip] = await call('listExports', courseId)

  await engine.misbehave({ ue_duplicate_course: { at: 'copy', how: 'hang' } })
  const copying = call('duplicateCourseVersion', courseId, plugin).catch(() => {})
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  expect(await plugins()).toHaveLength(2)
  expect((await call('listCourseVersions', courseId)).versions).toMatchObject([{ plugin }])
  const isCopied = `${plugin} is being copied. Try again once that has ended.`
  await expect(call('deleteCourseVersion', courseId, plugin)).rejects.toThrow(isCopied)
  await expect(call('removeCourseLocalFiles', courseId)).rejects.toThrow(isCopied)
  await call('cancelUe5')
  await copying

  server.delayWrites(/files\/uploads/, 2000)
  const publishing = call('publishExport', auth, zip!.path)
  await expect.poll(() => server.requests.some(({ method }) => method === 'PUT')).toBe(true)
  expect(await call('deleteExport', zip!.path)).toEqual({
    ok: false,
    error: `${plugin}.zip is being published. Try again once that has ended.`,
  })
  await expect(call('deleteCourseVersion', courseId, plugin)).rejects.toThrow('is being published')
  await publishing
  expect(await call('deleteExport', zip!.path)).toEqual({ ok: true })
  expect(await call('deleteCourseVersion', courseId, plugin)).toEqual({ versions: [] })
})

test('a version that was not copied to its end is gone, unless somebody may have worked on it', async () => {
  const world = await editorWorld()
  const { root, call, auth, project, engine, plugins } = world
  await project.addCourse(plugin, course)
  const copy = `${plugin}_v2`
  const leaveHalfCopied = async (how: 'fail' | 'hang') => {
    await engine.misbehave({ ue_duplicate_course: { at: 'copy', how } })
    return call('duplicateCourseVersion', courseId, plugin).catch(() => {})
  }
  await leaveHalfCopied('fail')
  expect(await plugins()).toEqual([plugin])

  const copying = leaveHalfCopied('hang')
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  // The launcher that copies knows that it does; the next one finds what was left.
  await call('recookScan', auth)
  expect(await plugins()).toEqual([plugin, copy])
  const logs = join(project.folder, 'Saved/Logs')
  await world.start().call('recookScan', auth)
  expect(await plugins()).toEqual([plugin])
  await call('cancelUe5')
  await copying

  await mkdir(join(project.folder, 'Plugins', copy))
  await noteWork({ userDataFolder: join(root, 'data') }, project.folder, 'halfMade', copy)
  await writeFile(join(logs, 'Plotwright.log'), 'LogInit')
  await world.start().call('recookScan', auth)
  expect(await plugins()).toEqual([plugin, copy])
})

test('a course comes over from an older project, and the server is told', async () => {
  const { root, call, auth, project, server, read, eventsOf, plugins } = await editorWorld()
  const older = await createEditorProject(join(root, 'Older'))
  const place = async (path: string, text: string) => {
    await mkdir(dirname(join(older.folder, path)), { recursive: true })
    await writeFile(join(older.folder, path), text)
  }
  await older.addCourse(plugin, course)
  await place(`Plugins/${plugin}/${plugin}.uplugin`, '{"Version":3,"Installed":true}')
  // The older project keeps it on another disk.
  const moved = join(root, 'moved')
  await rename(join(older.folder, 'Plugins', plugin), moved)
  await symlink(moved, join(older.folder, 'Plugins', plugin), 'junction')
  await older.addCourse('Oak_Vale_77aa10bc', course)
  await place('Plugins/Tools/Content/T.uasset', '')
  const ofPlugin = {
    plugin,
    name: 'Pine_Hill',
    mapPackagePath: `/${plugin}/L_Pine_Hill`,
    migrated: true,
  }
  const oak = { plugin: 'Oak_Vale_77aa10bc', migrated: true }
  expect(await call('listOldCourses', older.folder)).toMatchObject([oak, ofPlugin])
  await place('Content/Courses/Pine_Hill/Front.umap', 'old map')
  await place('Content/__ExternalActors__/Courses/Pine_Hill/a.uasset', 'actor')
  const [, found] = await call('listOldCourses', older.folder)
  expect(found).toMatchObject({ mapPackagePath: '/Game/Courses/Pine_Hill/Front', migrated: false })

  const migrate = (changes = {}) =>
    call('migrateExistingCourse', auth, courseId, older.folder, { ...found!, ...changes })
  for (const odd of [{ name: '../x' }, { mapPackagePath: '/Game/a b' }, oak]) {
    expect(await migrate(odd)).toMatchObject({ ok: false, error: expect.any(String) })
  }
  expect(await plugins()).toEqual([])
  // Another course of the same name, which was never made a plugin.
  const namesake = 'Content/Courses/Pine_Hill'
  await mkdir(join(project.folder, namesake), { recursive: true })
  await writeFile(join(project.folder, namesake, 'Mine.umap'), 'another course')
  // A part of the course is on a disk that is away for now.
  const away = join(older.folder, namesake, 'Away')
  await symlink(join(root, 'away'), away, 'junction')
  expect((await migrate()).error).toContain('Away')
  await unlink(away)
  expect(await plugins()).toEqual([])
  expect(await read(namesake, 'Mine.umap')).toBe('another course')
  expect(await migrate()).toEqual({ ok: true, plugin, holes: 18, cancelled: false })
  expect(await read('Plugins', plugin, `${plugin}.uplugin`)).toBe(
    '{\n\t"Version": 3,\n\t"Installed": false,\n\t"EnabledByDefault": true\n}\n',
  )
  expect(await read('Plugins', plugin, 'Content', 'L_Pine_Hill.umap')).toBe('old map')
  expect(await readFile(join(moved, `${plugin}.uplugin`), 'utf8')).toContain('"Installed":true')
  await access(join(project.folder, 'Content/__ExternalActors__/Courses/Pine_Hill/a.uasset'))
  const aside = (await readdir(join(project.folder, 'Saved/ReplacedCourses'))).sort().at(-1)
  expect(await read('Saved/ReplacedCourses', aside!, namesake, 'Mine.umap')).toBe('another course')
  expect(server.requests.at(-1)).toMatchObject({
    method: 'PATCH',
    path: `/api/courses/${courseId}`,
    body: { ue5Import: { plugin, defpath: `/${plugin}/DA_Pine_Hill`, holes: 18 } },
  })
  expect(
    eventsOf('ue5Progress')
      .slice(-7)
      .map(event => event.message),
  ).toEqual([
    'Copying course files into the project…',
    'Migrating course in UE5 (headless)…',
    'Opening the course map…',
    'Converting 7 surfaces to editable meshes…',
    'Baking meshes (3/7)…',
    'Recording plugin on course…',
    'Migrated into UE5',
  ])
  expect((await migrate()).error).toMatch(/already exists in this project\. Delete that version/)
})

test("the player's assets are exported once for each canvas size", async () => {
  const { call, project, eventsOf } = await editorWorld()
  const missing = "This course isn't in your Plotwright project on this machine"
  expect((await call('exportCustomAssetsViaUe5', plugin, 2000)).error).toBe(missing)
  await project.addCourse(plugin, course)
  const reused = async (size: number, force = false) => {
    const { ok, manifest, reused } = await call('exportCustomAssetsViaUe5', plugin, size, force)
    expect([ok, manifest?.canvasSizeM]).toEqual([true, size])
    return reused
  }
  expect([
    await reused(2000),
    await reused(2000),
    await reused(2400),
    await reused(2400, true),
  ]).toEqual([false, true, false, false])
  const lines = eventsOf('ue5Progress').map(({ logLine }) => logLine ?? '')
  expect(lines.some(line => line.includes('PY_CUSTOM_ASSETS_MESH 1/2 Bench'))).toBe(true)

  const mesh = await call('readCustomAssetMesh', plugin, 'm0.glb')
  expect(Buffer.from(mesh).toString('latin1', 0, 4)).toBe('glTF')
  for (const name of ['M1.glb', 'm1.gltf', '../m1.glb']) {
    await expect(call('readCustomAssetMesh', plugin, name)).rejects.toThrow('Not an exported mesh')
  }
  for (const name of ['a-b', 'a.b', '../x']) {
    await expect(call('readCustomAssetProgress', name)).rejects.toThrow('Not a course plugin')
  }
  expect(await call('readCustomAssetProgress', plugin)).toBe(null)
  await call('writeCustomAssetProgress', plugin, '{"version":1}')
  await expect(call('writeCustomAssetProgress', plugin, '{oh')).rejects.toThrow()
  expect(await call('readCustomAssetProgress', plugin)).toBe('{"version":1}')
})
