import { readdir, rename, symlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, onTestFinished, test } from 'vitest'
import { serverUnreachable } from '../../../bridge/server-unreachable'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { errorMessage } from '../../error-message'
import { courseId, editorWorld, plugin } from '../editor-world.fixture'
import { parseExportFailure } from './export-course'
import { sourceArchiveSkip } from './publish-course'

const course = { courseId: courseId.toUpperCase(), courseName: 'Pine Hill' }

test('a course is exported, tells how far it is, and is published with its source', async () => {
  const world = await editorWorld()
  const { call, project, server, auth, eventsOf } = world
  await project.addCourse(plugin, course, { 'Binaries/old.dll': 'x', 'Content/T.uasset': 'tree' })

  const zipName = `${plugin}.zip`
  expect(await call('exportCourseViaUe5', plugin, courseId)).toEqual({
    ok: true,
    zipName,
    cancelled: false,
  })
  const told = eventsOf('ue5Progress')
  expect(told.filter(event => event.message).map(event => event.stepId ?? event.phase)).toEqual([
    'boot',
    'cook',
    'done',
  ])
  const record = await call('getUe5JobStatus', courseId)
  expect(record).toMatchObject({
    state: 'finished',
    stepTimeline: [{ id: 'boot' }, { id: 'cook' }],
  })
  expect(record?.logs.join('\n')).toMatch(/LogCook: Display: Cooked packages[\s\S]*PY_EXPORT_OK/)

  const [zip] = await call('listExports', courseId)
  expect(await call('publishExport', auth, zip!.path)).toEqual({
    ok: true,
    courseId,
    courseTitle: 'Pine Hill',
    platforms: ['Windows', 'Linux'],
  })
  const complete = server.requests.find(({ path }) => path.endsWith('/complete'))
  expect(complete?.body).toMatchObject({
    courseId,
    title: 'Pine Hill',
    engineVersion: '5.8',
    courseElevation: null,
  })
  const body = complete?.body as Record<string, string>
  expect(body.objectKey).toBe(body.windowsObjectKey)
  expect(body).not.toHaveProperty('macObjectKey')
  const fetched = async (key?: string) => {
    const answer = await fetch(`${server.address}/api/files/uploads/${encodeURIComponent(key!)}`)
    return Object.keys(unzipSync(new Uint8Array(await answer.arrayBuffer()))).sort()
  }
  expect(await fetched(body.linuxObjectKey)).toEqual([
    `${plugin}Plotwright-Linux.pak`,
    `${plugin}Plotwright-Linux.ucas`,
    `${plugin}Plotwright-Linux.utoc`,
    'course_definition.json',
  ])
  expect(await fetched(body.sourceObjectKey)).toEqual([
    'Content/DA_Pine_Hill.uasset',
    'Content/L_Pine_Hill.umap',
    'Content/T.uasset',
    `${plugin}.uplugin`,
  ])
  const progress = eventsOf('publishProgress')
  expect(progress.at(-1)).toMatchObject({ phase: 'done', filesDone: 3, filesTotal: 3 })
  expect(progress.at(-1)?.bytesDone).toBe(progress.at(-1)?.bytesTotal)

  // Large plugins may lie on another disk.
  const place = join(project.folder, 'Plugins', plugin)
  await rename(place, join(world.root, 'disk'))
  await symlink(join(world.root, 'disk'), place, 'junction')
  await call('publishExport', auth, zip!.path)
  const last = server.requests.findLast(({ path }) => path.endsWith('/complete'))
  expect(last?.body).toHaveProperty('sourceObjectKey')
})

test.each([
  {
    what: 'the script says why',
    trouble: { at: 'cook', how: 'fail', text: 'no map {"code":"E_MAP","detail":"Save it first."}' },
    error: 'Save it first.',
  },
  {
    what: 'the editor crashes',
    trouble: { at: 'start', how: 'crash' },
    error: 'export failed: no result marker in editor log (signal SIGSEGV)',
  },
] as const)('an export fails with words when $what', async ({ trouble, error }) => {
  const { call, engine, project, eventsOf } = await editorWorld()
  await project.addCourse(plugin, course)
  await engine.misbehave({ ue_export_course: trouble })
  expect(await call('exportCourseViaUe5', plugin, courseId)).toMatchObject({ ok: false, error })
  expect(eventsOf('ue5Progress').at(-1)).toEqual({ phase: 'error', error })
  expect(await call('getUe5JobStatus', courseId)).toMatchObject({ state: 'error', error })
})

test('a cancelled export ends the editor with all it has started, and frees its place', async () => {
  const { call, engine, project } = await editorWorld()
  await project.addCourse(plugin, course)
  await engine.misbehave({ ue_export_course: { at: 'cook', how: 'hang' } })
  const running = call('exportCourseViaUe5', plugin, courseId)
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  await expect(call('exportCourseViaUe5', plugin)).rejects.toThrow(
    'A UE5 operation is already running',
  )
  const processes = await engine.hangingProcesses()
  await call('cancelUe5')
  expect(await running).toMatchObject({ ok: false, cancelled: true })
  const isAlive = (pid: number) => {
    try {
      return process.kill(pid, 0)
    } catch {
      return false
    }
  }
  await expect.poll(() => processes.filter(isAlive)).toEqual([])

  await engine.misbehave()
  expect(await call('exportCourseViaUe5', plugin)).toMatchObject({ ok: true })
})

test('exports go to the folder that the player chose, beside the earlier ones', async () => {
  const world = await editorWorld()
  const { call, project, root, settings } = world
  const exports = join(root, 'My exports')
  Object.assign(settings, { exportOutputDir: exports })
  await project.addCourse(plugin, course)
  for (const zipName of [`${plugin}.zip`, `${plugin}_2.zip`]) {
    expect(await call('exportCourseViaUe5', plugin)).toMatchObject({ ok: true, zipName })
  }
  expect(await call('listExports', courseId)).toHaveLength(2)
  expect(await readdir(join(project.folder, 'Saved', 'CourseExports'))).toEqual([])
})

test('what is no course of ours is refused before anything is uploaded', async () => {
  const { call, root, server, auth } = await editorWorld()
  const noPackage = 'Upload produced no course package — the export may be missing its pak files.'
  const cases: [Record<string, Uint8Array>, string][] = [
    [{ 'a.pak': strToU8('pak') }, 'Could not read a valid course ID'],
    [definition({ courseId: 'c1' }), 'Could not read a valid course ID'],
    [definition({ courseId }), "The package's course_definition.json has no courseName."],
    [definition(course), noPackage],
  ]
  for (const [index, [files, error]] of cases.entries()) {
    const path = join(root, `${index}.zip`)
    await writeFile(path, zipSync(files))
    await expect(call('publishExport', auth, path)).rejects.toThrow(error)
  }
  const noZip = join(root, 'notes.zip')
  await writeFile(noZip, 'hello')
  await expect(call('publishExport', auth, noZip)).rejects.toThrow('Could not read a valid')
  const another = '9d41f0aa-0000-4000-8000-000000000000'
  const onItsPage = call('publishExport', auth, join(root, '3.zip'), another)
  await expect(onItsPage).rejects.toThrow('built for a different course')
  expect(server.requests).toEqual([])

  // Older exports name no platform in their pak.
  const plain = join(root, 'plain.zip')
  await writeFile(plain, zipSync({ ...definition(course), 'Pine.pak': strToU8('pak') }))
  expect(await call('publishExport', auth, plain)).toMatchObject({ platforms: ['Windows'] })
})

const definition = (courseDefinition: object) => ({
  'course_definition.json': strToU8(JSON.stringify({ courseDefinition })),
})

test('a package is sent no faster than the store takes it, and ends early when refused or cut off', async () => {
  const { call, root, eventsOf } = await editorWorld()
  // Zeros pack so well that the zip is small.
  const size = 100 * 1024 ** 2
  const path = join(root, 'large.zip')
  const pak = { 'x-Windows.pak': new Uint8Array(size) }
  await writeFile(path, zipSync({ ...definition(course), ...pak }, { level: 1 }))

  let refuses = false
  let hangsUp = false
  let declared = 0
  let received = 0
  let takeOn = () => {}
  const store = createServer(async (request, response) => {
    if (request.method !== 'PUT') {
      const requiredHeaders = { 'Content-Type': 'application/zip' }
      const upload = { uploadUrl: `${address}/put`, requiredHeaders, objectKey: 'k' }
      response.end(JSON.stringify({ upload, course: { id: courseId, title: 'Pine Hill' } }))
      return
    }
    if (hangsUp) {
      request.socket.destroy()
      return
    }
    if (refuses) {
      response.writeHead(403, { Connection: 'close' }).end('expired')
      return
    }
    declared = Number(request.headers['content-length'])
    await new Promise<void>(resolve => {
      takeOn = resolve
    })
    for await (const piece of request) received += piece.length
    response.end()
  })
  const address = await listenOnLoopback(store)
  onTestFinished(() => void store.close())
  const auth = { apiBaseUrl: address, accessToken: 'x' }

  const published = call('publishExport', auth, path)
  await expect.poll(() => declared).toBeGreaterThan(size)
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(eventsOf('publishProgress').at(-1)?.bytesDone).toBeLessThan(size / 10)
  takeOn()
  expect(await published).toMatchObject({ ok: true })
  expect(received).toBe(declared)

  refuses = true
  await expect(call('publishExport', auth, path)).rejects.toThrow('S3 upload failed (403): expired')
  hangsUp = true
  const cutOff = await call('publishExport', auth, path).catch(errorMessage)
  expect(cutOff).toBe(serverUnreachable)
})

test('a version whose answer got lost is published, and not made a second time', async () => {
  const { call, root } = await editorWorld()
  const path = join(root, 'plain.zip')
  await writeFile(path, zipSync({ ...definition(course), 'Pine.pak': strToU8('pak') }))
  const versions = [{ id: 'v1' }]
  let isTaken = true
  let isRefused = false
  const server = createServer(async (request, response) => {
    for await (const _ of request);
    if (request.url?.endsWith('/complete')) {
      if (isTaken) versions.push({ id: `v${versions.length + 1}` })
      if (isRefused) response.writeHead(409).end('busy')
      else request.socket.destroy()
    } else if (request.url?.endsWith('/versions')) {
      response.end(JSON.stringify({ items: versions }))
    } else {
      const upload = { uploadUrl: `${address}/put`, objectKey: 'k' }
      response.end(JSON.stringify({ upload }))
    }
  })
  const address = await listenOnLoopback(server)
  onTestFinished(() => void server.close())
  const auth = { apiBaseUrl: address, accessToken: 'x' }
  expect(await call('publishExport', auth, path)).toMatchObject({
    ok: true,
    courseTitle: 'Pine Hill',
  })
  expect(versions).toHaveLength(2)
  isTaken = false
  expect(await call('publishExport', auth, path).catch(errorMessage)).toBe(serverUnreachable)
  // Somebody else's version came in between.
  isTaken = true
  isRefused = true
  await expect(call('publishExport', auth, path)).rejects.toThrow('complete upload failed (409)')
})

test('the source archive leaves out what the editor makes again', () => {
  const skipped = [
    ['Binaries', true],
    ['Content/Saved', true],
    ['intermediate', false],
  ] as const
  const kept = [
    ['Content/saved', false],
    ['Content', true],
  ] as const
  expect(skipped.map(([path, isFolder]) => sourceArchiveSkip(path, isFolder))).not.toContain(false)
  expect(kept.map(([path, isFolder]) => sourceArchiveSkip(path, isFolder))).not.toContain(true)
})

test('the export script ends a failure with a record, or only with words', () => {
  const empty = parseExportFailure('export failed: {"code":"E_MAP","detail":""}')
  expect(empty).toEqual({ code: 'E_MAP', detail: '' })
  expect(parseExportFailure('export failed: {"code":""}')).toBe(undefined)
  expect(parseExportFailure('export failed: {oh')).toBe(undefined)
  expect(parseExportFailure('export failed')).toBe(undefined)
})
