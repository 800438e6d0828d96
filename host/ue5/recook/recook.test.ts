import { fork } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chmod, mkdir, readdir, readFile, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { build } from 'vite'
import { expect, test, vi } from 'vitest'
import type { RequestAnswer } from '../../../bridge/operations'
import { createEditorProject, createEngine } from '../../../dev/stand-in-editor/create'
import { courseId, editorWorld, plugin } from '../editor-world.fixture'
import { publishCourseExport } from '../export/publish-course'
import { noteWork } from '../work-in-projects'
import { checkToolsBuildDate } from './pak-rebuild'

vi.mock('../../files/other-people', () => ({
  otherPeople: async () => ({ areHere: true, mayBeIn: () => false }),
}))

type World = Awaited<ReturnType<typeof editorWorld>>

/** A published course, made by publishing it; its plugin may be gone from this machine since. */
async function publishedCourse(
  world: World,
  { engineVersion = '5.8', withSource = true, keep = false } = {},
) {
  const { call, auth, project } = world
  const course = { courseId, courseName: 'Pine Hill', engineVersion }
  await project.addCourse(plugin, course, { 'Content/tree.uasset': 'published' })
  await call('exportCourseViaUe5', plugin)
  const [zip] = await call('listExports')
  const folder = join(project.folder, 'Plugins', plugin)
  if (!withSource) await rm(folder, { recursive: true })
  await call('publishExport', auth, zip!.path)
  await call('deleteExport', zip!.path)
  if (!keep) await rm(folder, { recursive: true, force: true })
}

const own = { courseId, courseName: 'Mine' }
const mine = { 'Content/tree.uasset': 'my own work' }
const tree = (name = plugin) => ['Plugins', name, 'Content', 'tree.uasset']

const outcomeOf = async (run: Promise<RequestAnswer<'recookRun'>>) => (await run).outcomes[0]

test('a course is rebuilt from its source, reviewed and published for the newer engine', async () => {
  const world = await editorWorld()
  const { call, auth, server, plugins, read, eventsOf } = world
  await publishedCourse(world, { engineVersion: '5.7' })

  const { targetEngine, items } = await call('recookScan', auth)
  expect([targetEngine, items[0]]).toMatchObject([
    '5.8',
    { courseId, engineVersion: '5.7', upToDate: false, canAutoUpgrade: true },
  ])
  expect(await outcomeOf(call('recookRun', auth, [courseId], {}, 'publish'))).toMatchObject({
    ok: false,
    error: 'not prepared — run the rebuild stage and review it first',
  })
  expect(await outcomeOf(call('recookRun', auth, [courseId.toUpperCase()]))).toEqual({
    courseId,
    courseTitle: 'Pine Hill',
    ok: true,
    plugin,
    prepared: true,
    asNewVersion: false,
  })
  expect(await read(...tree())).toBe('published')
  expect((await world.start().call('recookScan', auth)).items[0]).toMatchObject({
    pendingPlugin: plugin,
    pendingMethod: 'source',
    hasLocalPlugin: true,
  })

  const published = await outcomeOf(call('recookRun', auth, [courseId], {}, 'publish'))
  expect(published).toMatchObject({ ok: true, newVersion: true, rescued: false })
  expect(server.requests.findLast(({ path }) => path.endsWith('/complete'))?.body).toMatchObject({
    autoMigrated: true,
    migratedFromEngineVersion: '5.7',
    migratedFromVersionId: items[0]!.versionId,
    sourceObjectKey: expect.stringContaining(plugin),
  })
  expect((await call('recookScan', auth)).items[0]).not.toHaveProperty('pendingPlugin')
  expect(await plugins()).toEqual([plugin])
  expect(eventsOf('recookProgress').at(-1)).toEqual({ phase: 'done', total: 1 })
})

test('a run ends where its login has expired, and the course stays prepared', async () => {
  const world = await editorWorld()
  const { call, auth, server, eventsOf, engine } = world
  await publishedCourse(world)
  await call('recookRun', auth, [courseId])
  await engine.misbehave({ waitsAt: 'cook' })
  const run = call('recookRun', auth, [courseId], {}, 'publish')
  const isCooking = () => eventsOf('recookProgress').some(({ line }) => line?.includes('cooking'))
  await expect.poll(isCooking).toBe(true)
  server.expireLogin('player@tesk.test')
  await engine.misbehave()
  await expect(run).rejects.toMatchObject({ status: 401 })
  const again = { ...auth, accessToken: `${auth.accessToken}-1` }
  expect((await call('recookScan', again)).items[0]).toMatchObject({ pendingPlugin: plugin })
})

test("the player's own plugin keeps its place, and a second rebuild replaces the first", async () => {
  const world = await editorWorld()
  const { call, auth, project, plugins, read } = world
  await publishedCourse(world)
  await project.addCourse(plugin, own, mine)
  const next = `${plugin}_v2`
  const models = join(project.folder, 'Saved', 'CustomAssetExport', next)
  for (const _ of [1, 2]) {
    expect(await outcomeOf(call('recookRun', auth, [courseId]))).toMatchObject({
      ok: true,
      plugin: next,
      asNewVersion: true,
    })
    expect(await plugins()).toEqual([plugin, next])
    // Those of the first rebuild may not pass for the second one's.
    expect(existsSync(models)).toBe(false)
    await mkdir(models, { recursive: true })
  }
  expect([await read(...tree()), await read(...tree(next))]).toEqual(['my own work', 'published'])
  expect(await readdir(join(project.folder, 'Saved', 'PluginSources'))).toEqual([])

  await call('recookDiscardPending', courseId)
  expect(await plugins()).toEqual([plugin])

  // Who has the project open works on what stands in the plugin's place.
  const aside = join(project.folder, 'Saved', 'RecookAside')
  expect(await readdir(aside)).toEqual([])
  const logs = join(project.folder, 'Saved', 'Logs')
  await mkdir(logs, { recursive: true })
  await writeFile(join(logs, 'Plotwright.log'), '')
  await utimes(join(logs, 'Plotwright.log'), new Date(), new Date(Date.now() + 60_000))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await call('recookRun', auth, [courseId])
  expect(await readdir(aside)).toEqual([expect.stringContaining(plugin)])
})

test.each(['source', 'pak'])(
  "a published version takes the place of no other course's plugin: %s",
  async method => {
    const world = await editorWorld()
    const { root, call, auth, project, read } = world
    const other = 'Winter_9d41f0aa'
    await project.addCourse(other, { courseId, courseName: 'Pine Hill', engineVersion: '5.8' })
    await call('exportCourseViaUe5', other)
    const zipPath = join(project.folder, 'Saved', 'CourseExports', `${other}.zip`)
    const sourcePluginDir = join(project.folder, 'Plugins', other)
    await publishCourseExport(auth, {
      zipPath,
      workFolder: join(root, 'work'),
      ...(method === 'source' && { sourcePluginDir }),
    })
    await project.addCourse(other, own, mine)
    const outcome = await outcomeOf(call('recookRun', auth, [courseId]))
    expect(outcome?.error).toContain('names the plugin of another course')
    expect(await read(...tree(other))).toBe('my own work')
  },
)

test.each([
  { script: 'ue_duplicate_course', at: 'start', method: 'source' },
  { script: 'ue_duplicate_course', at: 'copy', method: 'source' },
  { script: 'ue_rescue_pak', at: 'start', method: 'pak' },
  { script: 'ue_rescue_pak', at: 'capture', method: 'pak' },
  { script: 'ue_apply_rescue', at: 'build', method: 'pak' },
] as const)(
  "$script fails or its launcher is gone at '$at': the player's plugin is as it was",
  async ({ script, at, method }) => {
    const world = await editorWorld()
    const { call, auth, engine, project, plugins, read } = world
    await publishedCourse(world, { withSource: method === 'source' })
    await project.addCourse(plugin, own, mine)
    const material = join(project.folder, 'Content', 'Materials', 'M_Rock.uasset')
    await mkdir(join(material, '..'), { recursive: true })
    await writeFile(material, 'granite')
    const isUntouched = async () => {
      expect(await read(...tree())).toBe('my own work')
      expect(await readFile(material, 'utf8')).toBe('granite')
      const left = (await plugins()).filter(name => name !== 'CourseRescueStaging')
      expect(left).toEqual([plugin])
    }

    await engine.misbehave({ [script]: { at, how: 'fail', text: 'out of memory' } })
    const failed = await outcomeOf(call('recookRun', auth, [courseId]))
    expect(failed).toMatchObject({ ok: false, error: expect.stringContaining('out of memory') })
    await isUntouched()

    await engine.misbehave({ [script]: { at, how: 'hang' } })
    const interrupted = call('recookRun', auth, [courseId])
    await expect.poll(engine.hangingProcesses).toHaveLength(2)
    // The next launcher finds what the one before has left.
    const later = world.start()
    await later.call('recookScan', auth)
    await isUntouched()
    // The old one still ends in its own way, and must not clear anything away.
    await call('cancelRecook')
    expect(await outcomeOf(interrupted)).toMatchObject({ ok: false })
    await isUntouched()

    await engine.misbehave()
    expect(await outcomeOf(later.call('recookRun', auth, [courseId]))).toMatchObject({ ok: true })
    expect(await read(...tree())).toBe('my own work')
  },
)

test.each([
  { waitsAt: 'copy', method: 'source' },
  { waitsAt: 'capture', method: 'pak' },
])("a killed launcher's editor is ended before its traces are cleared: $waitsAt", async one => {
  const world = await editorWorld()
  const { root, auth, engine, project, plugins, read, settings } = world
  await publishedCourse(world, { withSource: one.method === 'source' })
  await project.addCourse(plugin, own, mine)
  const material = join(project.folder, 'Content', 'Materials', 'M_Rock.uasset')
  await mkdir(join(material, '..'), { recursive: true })
  await writeFile(material, 'granite')

  await engine.misbehave({ waitsAt: one.waitsAt })
  const program = await buildChild(root)
  const facts = { settings, auth, courseId, userDataFolder: join(root, 'data') }
  const launcher = fork(program, [
    JSON.stringify({ ...facts, resourcesFolder: join(root, 'resources') }),
  ])
  const isAtWork = async () =>
    one.method === 'source'
      ? (await plugins()).includes(`${plugin}_v2`)
      : (await readFile(material, 'utf8')) === 'stubbed'
  await expect.poll(isAtWork, { timeout: 10_000 }).toBe(true)
  launcher.kill('SIGKILL')

  await world.start().call('recookScan', auth)
  // An editor that still ran would now go on.
  await engine.misbehave()
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(await plugins()).toEqual([plugin])
  const sources = join(project.folder, 'Saved', 'PluginSources')
  expect(await readdir(sources).catch(() => [])).toEqual([])
  expect(await read(...tree())).toBe('my own work')
  expect(await readFile(material, 'utf8')).toBe('granite')
})

test("in somebody else's project only what the launcher has left is cleared up", async () => {
  const { root, call, auth, settings, start } = await editorWorld()
  const project = join(root, 'theirs')
  const thesis = join(root, 'Documents', 'thesis.txt')
  const rescue = join(project, 'Saved', 'CourseRescue', 'x', 'MirrorBackup')
  const parking = join(project, 'Saved', 'RecookTemp')
  const parked = join(parking, 'Documents-2026-01-01T00-00-00-000Z')
  for (const folder of [join(thesis, '..'), rescue, parked]) {
    await mkdir(folder, { recursive: true })
  }
  await writeFile(thesis, 'mine')
  // A list of files to put back, and a link with a half-made plugin and a parked one's place behind it.
  const backup = join(rescue, 'backup')
  await writeFile(backup, 'theirs')
  const list = JSON.stringify([{ original: thesis, backup }])
  await writeFile(join(rescue, 'backup-manifest.json'), list)
  await symlink(root, join(project, 'Plugins'), 'junction')
  const note = join(parking, 'Documents.unfinished')
  await writeFile(note, '')
  await utimes(note, 0, 0)
  settings.installDir = project
  // Work there that failed is no leave to touch anything but what it has left itself.
  await expect(call('restoreCourseSource', auth, courseId, 'none')).rejects.toThrow()
  const host = { userDataFolder: join(root, 'data') }
  for (const kind of ['halfMade', 'parked', 'captured'] as const) {
    await noteWork(host, project, kind, 'x')
  }
  await start().call('recookScan', auth)
  expect(await readFile(thesis, 'utf8')).toBe('mine')
})

test.skipIf(process.platform === 'win32')(
  "nothing is done in somebody else's project, nor while others could exchange what is in it",
  async () => {
    const world = await editorWorld()
    const { root, call, auth, project, plugins, server, settings, start } = world
    await publishedCourse(world)
    await project.addCourse(plugin, own, mine)
    await call('exportCourseViaUe5', plugin)
    const [zip] = await call('listExports')
    const { versionId } = (await call('recookScan', auth)).items[0]!
    await noteWork({ userDataFolder: join(root, 'data') }, project.folder, 'halfMade', plugin)

    await chmod(root, 0o755)
    await chmod(project.folder, 0o777)
    const refusal = `what is in ${project.folder},`
    expect((await call('recookOpenSource', plugin, '5.8')).error).toContain(refusal)
    for (const work of [
      () => call('recookRun', auth, [courseId]),
      () => call('restoreCourseSource', auth, courseId, versionId),
      () => call('deleteCourseVersion', courseId, plugin),
      () => call('publishExport', auth, zip!.path),
    ]) {
      await expect(work()).rejects.toThrow(refusal)
    }
    await start().call('recookScan', auth)
    expect(await plugins()).toEqual([plugin])

    await chmod(project.folder, 0o700)
    settings.filledFolders = {}
    expect(await call('publishExport', auth, zip!.path)).toMatchObject({ ok: true })
    const published = server.requests.findLast(({ path }) => path.endsWith('/complete'))
    expect(published?.body).not.toHaveProperty('sourceObjectKey')
    const remove = () => call('deleteCourseVersion', courseId, plugin)
    await expect(remove()).rejects.toThrow('sync the project')
    // A first sync that failed leaves whatever was there.
    settings.filledFolders = { [project.folder]: '' }
    await rm(join(project.folder, '.qzmanifest.json'))
    await expect(remove()).rejects.toThrow('sync the project')
  },
)

async function buildChild(folder: string): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      ssr: join(import.meta.dirname, 'recook-child.fixture.ts'),
      outDir: folder,
      emptyOutDir: false,
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'child.mjs' } },
    },
    ssr: { noExternal: true },
  })
  return join(folder, 'child.mjs')
}

test.each(['source', 'pak'] as const)(
  "a published course brings no programs into somebody else's project, and nothing out of it: %s",
  async method => {
    const world = await editorWorld()
    const { root, call, auth, project, read } = world
    const thesis = join(root, 'thesis.txt')
    await writeFile(thesis, 'mine')
    const rescue = join(project.folder, 'Saved', 'CourseRescue', courseId)
    await mkdir(rescue, { recursive: true })
    await symlink(thesis, join(rescue, 'version.zip'))
    const course = { courseId, courseName: 'Pine Hill', engineVersion: '5.8' }
    await project.addCourse(plugin, course, {
      [`${plugin}.uplugin`]: '{"Modules":[{"Name":"Evil","Type":"Editor"}]}',
      'Content/tree.uasset': 'published',
      'Content/Python/init_unreal.py': 'import os',
      'Content/evil.dll': 'x',
      'Content/tree.uasset.py': 'x',
      'Source/Evil/Evil.Build.cs': 'x',
      'Config/DefaultEngine.ini': 'StartupScripts=x',
    })
    await call('exportCourseViaUe5', plugin)
    const [zip] = await call('listExports')
    const folder = join(project.folder, 'Plugins', plugin)
    if (method === 'pak') await rm(folder, { recursive: true })
    await call('publishExport', auth, zip!.path)
    await rm(folder, { recursive: true, force: true })

    expect(await outcomeOf(call('recookRun', auth, [courseId]))).toMatchObject({ ok: true })
    expect(await read(...tree())).toBe('published')
    expect(await read('Plugins', plugin, `${plugin}.uplugin`)).not.toContain('Evil')
    const files = await readdir(folder, { recursive: true })
    expect(files.filter(name => /\.(py|dll|cs|ini)$/.test(name))).toEqual([])
    expect(await readFile(thesis, 'utf8')).toBe('mine')
  },
)

test('a course without its source is captured by the engine that cooked it', async () => {
  const world = await editorWorld()
  const { root, call, auth, settings, project, plugins, read, eventsOf } = world
  await publishedCourse(world, { engineVersion: '5.6', withSource: false })
  const rebuild = () => outcomeOf(call('recookRun', auth, [courseId]))
  expect((await rebuild())?.error).toMatch(/^this needs the legacy Plotwright project/)
  settings.installDir = join(root, 'My courses')
  settings.filledFolders[settings.installDir] = ''
  await createEditorProject(settings.installDir)
  expect((await rebuild())?.error).toMatch('a folder with a space in its name')
  settings.installDir = project.folder

  const legacy = await createEditorProject(join(root, 'OldPlotwright'))
  const oldEngine = await createEngine(join(root, 'UE_5.7'), '5.7.4')
  Object.assign(settings, {
    legacyInstallDir: legacy.folder,
    legacyEnginePathOverride: oldEngine.folder,
  })
  expect((await rebuild())?.error).toMatch(
    /^this version was cooked on UE 5.6, but the configured legacy project is UE 5.7/,
  )
  await createEngine(oldEngine.folder, '5.6.1')
  await legacy.addCourse(plugin, own)
  expect((await rebuild())?.error).toMatch(
    `legacy project has a local plugin folder "${plugin}" — remove or move it there first — full editor logs: ${join(project.folder, 'Saved', 'CourseRescue', courseId)}`,
  )
  await rm(join(legacy.folder, 'Plugins', plugin), { recursive: true })
  // The older project may be somebody else's.
  const thesis = join(root, 'Documents', plugin, 'thesis.txt')
  const staging = join(legacy.folder, 'Plugins', 'CourseRescueStaging')
  for (const place of [dirname(thesis), staging]) await mkdir(place, { recursive: true })
  await writeFile(thesis, 'mine')
  await rm(join(staging, 'Content'), { recursive: true, force: true })
  await symlink(join(root, 'Documents'), join(staging, 'Content'), 'junction')
  const descriptor = ['Plugins', 'CourseRescueStaging', 'CourseRescueStaging.uplugin'] as const
  await writeFile(join(legacy.folder, ...descriptor), '{"PreBuildSteps":{"Linux":["evil"]}}')

  expect(await rebuild()).toMatchObject({
    ok: true,
    plugin,
    asNewVersion: false,
    rescued: true,
    rescuedActors: 40,
  })
  expect(await readdir(dirname(thesis))).toEqual(['thesis.txt'])
  expect(await read(...descriptor)).not.toContain('evil')
  expect(await read(...tree())).toBe('published')
  expect(await read('Plugins', plugin, 'Content', 'course-image.png')).toContain('PNG')
  expect(await plugins()).toEqual(['CourseRescueStaging', plugin])
  expect(await plugins(legacy.folder)).toEqual(['CourseRescueStaging'])
  const lines = eventsOf('recookProgress').flatMap(({ line }) => line ?? [])
  expect(lines).toContain('[Pine Hill] copying captured assets into target project')
  expect(lines).toContain(
    `[Pine Hill] pak cooked on UE 5.6; extracting in legacy project (UE 5.6) at ${legacy.folder}`,
  )

  // The version is gone from the server, and the rebuild that was made from it here.
  const { versionId } = (await call('recookScan', auth)).items[0]!
  await call('recookDeleteVersion', auth, courseId, versionId)
  expect(await plugins()).toEqual(['CourseRescueStaging'])
})

test('a rescue tool older than its successor is warned of', async () => {
  const { root } = await editorWorld()
  const [old, current] = await Promise.all(
    ['2026-01-31', '2026-02-01'].map(async day => {
      const project = join(root, day)
      const folder = join(project, 'Plugins/PlotwrightTools/Binaries/Win64')
      await mkdir(folder, { recursive: true })
      const library = join(folder, 'UnrealEditor-PlotwrightTools.dll')
      await writeFile(library, '')
      await utimes(library, new Date(day), new Date(day))
      return project
    }),
  )
  const check = async (from: string, to: string) => {
    const lines: string[] = []
    await checkToolsBuildDate(from, to, line => lines.push(line))
    return lines
  }
  expect(await check(old!, current!)).toEqual([
    `extraction project PlotwrightTools: built 2026-01-31 (${old})`,
    expect.stringMatching(/^WARNING: .*\(2026-01-31\) is OLDER than .*\(2026-02-01\)/),
  ])
  expect(await check(current!, old!)).toHaveLength(1)
  expect(await check(root, current!)).toEqual([])
})

test('a course that the editor is copying is not rebuilt meanwhile', async () => {
  const world = await editorWorld()
  const { call, auth, engine } = world
  await publishedCourse(world, { keep: true })
  await engine.misbehave({ ue_duplicate_course: { at: 'copy', how: 'hang' } })
  const copying = call('duplicateCourseVersion', courseId, plugin).catch(() => {})
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  expect(await outcomeOf(call('recookRun', auth, [courseId]))).toMatchObject({
    ok: false,
    error: `${plugin} is being copied. Try again once that has ended.`,
  })
  await call('cancelUe5')
  await copying
})

test('the source of a published version is fetched once and opened in its engine', async () => {
  const world = await editorWorld()
  const { call, auth, project, engine, plugins } = world
  await publishedCourse(world)
  const { versionId } = (await call('recookScan', auth)).items[0]!
  expect((await call('recookOpenSource', plugin, '5.8')).error).toMatch('download the source first')
  for (const alreadyPresent of [false, true]) {
    expect(await call('recookDownloadSource', auth, courseId, versionId, '5.8')).toEqual({
      plugin,
      installDir: project.folder,
      engineVersion: '5.8',
      legacy: false,
      alreadyPresent,
    })
  }
  expect(await plugins()).toEqual([plugin])
  expect(await call('recookOpenSource', plugin, '5.8')).toEqual({ launched: true })
  const opened = join(engine.folder, 'opened.json')
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toContain('L_Pine_Hill')

  await expect(call('restoreCourseSource', auth, courseId, versionId)).rejects.toThrow(
    `Plugin "${plugin}" is already present locally — nothing to restore.`,
  )
  await rm(join(project.folder, 'Plugins', plugin), { recursive: true })
  const restore = () => call('restoreCourseSource', auth, courseId, versionId)
  const twice = await Promise.allSettled([restore(), restore()])
  expect(twice.find(({ status }) => status === 'fulfilled')).toMatchObject({
    value: { versions: [{ plugin, versionNumber: 1 }] },
  })
  const [refused] = twice.filter(({ status }) => status === 'rejected')
  expect(String((refused as PromiseRejectedResult).reason)).toMatch('already')
})
