import { fork } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { build } from 'vite'
import { expect, test, vi } from 'vitest'
import type { RequestAnswer } from '../../../bridge/operations'
import { createEditorProject, createEngine } from '../../../dev/stand-in-editor/create'
import { courseId, editorWorld, plugin } from '../editor-world.fixture'
import { publishCourseExport } from '../export/publish-course'
import { checkToolsBuildDate } from './pak-rebuild'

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

test.each([
  ['source', 'Winter_9d41f0aa'],
  ['pak', 'Winter_9d41f0aa'],
  ['source', 'Winter_9d41f0aa_2'],
])(
  "a published version takes the place of no other course's plugin: %s, %s",
  async (method, other) => {
    const world = await editorWorld()
    const { root, call, auth, project, read } = world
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

test("what somebody else's launcher has left in a copied project stays as it is", async () => {
  const { root, call, auth, project, plugins, start } = await editorWorld()
  await project.addCourse(plugin, own)
  const place = async (path: string, text: string) => {
    await mkdir(dirname(join(root, path)), { recursive: true })
    await writeFile(join(root, path), text)
  }
  await place('thesis.txt', 'mine')
  const saved = relative(root, join(project.folder, 'Saved'))
  const rescue = join(saved, 'CourseRescue/x/MirrorBackup')
  await place(join(rescue, 'backup'), 'theirs')
  const list = [{ original: join(root, 'thesis.txt'), backup: join(root, rescue, 'backup') }]
  await place(join(rescue, 'backup-manifest.json'), JSON.stringify(list))
  const note = join(saved, `RecookTemp/${plugin}.unfinished`)
  await place(note, '')
  await utimes(join(root, note), 0, 0)
  await start().call('recookScan', auth)
  await call('recookScan', auth)
  expect(await plugins()).toEqual([plugin])
  expect(await readFile(join(root, 'thesis.txt'), 'utf8')).toBe('mine')
})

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
  "a published course brings no programs into somebody else's project: %s",
  async method => {
    const world = await editorWorld()
    const { call, auth, project, read } = world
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
  },
)

test('a course without its source is captured by the engine that cooked it', async () => {
  const world = await editorWorld()
  const { root, call, auth, settings, project, plugins, read, eventsOf } = world
  await publishedCourse(world, { engineVersion: '5.6', withSource: false })
  const rebuild = () => outcomeOf(call('recookRun', auth, [courseId]))
  expect((await rebuild())?.error).toMatch(/^this needs the legacy Plotwright project/)
  settings.installDir = join(root, 'My courses')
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

  expect(await rebuild()).toMatchObject({
    ok: true,
    plugin,
    asNewVersion: false,
    rescued: true,
    rescuedActors: 40,
  })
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
