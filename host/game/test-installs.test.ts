import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, stat, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { expect, onTestFinished, test } from 'vitest'
import { gamePlatformName } from '../sync/content-source'
import { testGame } from './game.fixture'
import { settleTestInstalls } from './test-installs'

const here = gamePlatformName()
const elsewhere = here === 'Mac' ? 'Windows' : 'Mac'

const definition = (course: object) => JSON.stringify({ courseDefinition: course })

test('a course is tried out under a new name in place of every earlier copy', async () => {
  const game = await testGame()
  const courses = join(game.savedDir, 'DownloadedCourses')
  const oldCourse = { courseId: 'ID-1', courseName: 'Oak Hills' }
  await game.place(
    join(courses, 'Downloaded/Content/course_definition.json'),
    // As it was published, in the encoding that the editor chose.
    Buffer.from(`\ufeff${definition(oldCourse)}`, 'utf16le'),
  )
  const foreign = definition({ courseId: 'id-2' })
  await game.place(join(courses, 'Foreign/Content/course_definition.json'), foreign)

  const text = definition({ ...oldCourse, courseId: 'id-1', pluginName: 'OakHills_v3' })
  const zipPath = await game.place(
    join(game.root, 'Oak.zip'),
    zipSync({
      'a/': new Uint8Array(),
      [`a/Oak-${here}.pak`]: strToU8('earlier'),
      [`b\\Oak-${here}.pak`]: strToU8('later'),
      [`a/Oak-${elsewhere}.pak`]: strToU8('other'),
      'a/Oak.SIG': strToU8('sig'),
      // What a Mac adds to a zip that is packed again there.
      [`__MACOSX/a/._Oak-${here}.pak`]: strToU8('attributes'),
      'a/readme.txt': strToU8('no'),
      'a/course_definition.json': Buffer.from(`\ufeff${text}`, 'utf16le'),
    }),
  )
  const installDir = join(courses, 'OakHills')
  expect(await game.call('installExportToGame', zipPath)).toEqual({
    ok: true,
    installDir,
    courseName: 'Oak Hills',
    target: 'installed',
  })
  expect((await readdir(courses)).sort()).toEqual(['Foreign', 'OakHills'])
  const content = join(installDir, 'Content')
  expect((await readdir(content)).sort()).toEqual([
    `Oak-${here}.pak`,
    'Oak.SIG',
    'course_definition.json',
  ])
  expect(await readFile(join(content, `Oak-${here}.pak`), 'utf8')).toBe('later')
  expect(await readFile(join(content, 'course_definition.json'), 'utf8')).toBe(text)

  const { installs } = await game.call('listTestInstalls')
  expect(installs).toEqual([
    {
      courseId: 'id-1',
      dirName: 'OakHills',
      installDir,
      sourceZip: 'Oak.zip',
      installedAt: expect.stringMatching(/^\d{4}-.*Z$/),
    },
  ])
  expect(await game.call('uninstallTestCourse', 'ID-2')).toEqual({ ok: true, removed: 0 })
  expect(await game.call('uninstallTestCourse', 'ID-1')).toEqual({ ok: true, removed: 1 })
  expect(await readdir(courses)).toEqual(['Foreign'])
})

test('an export that is named like another course takes the place of no course that the game has fetched', async () => {
  const game = await testGame()
  const oak = join(game.savedDir, 'DownloadedCourses/Oak')
  const install = async (courseId: string) => {
    const text = definition({ courseId, pluginName: 'Oak' })
    const zip = zipSync({
      [`Oak-${here}.pak`]: strToU8(''),
      'course_definition.json': strToU8(text),
    })
    const result = await game.call(
      'installExportToGame',
      await game.place(join(game.root, 'Oak.zip'), zip),
    )
    return result.ok ? 'installed' : result.error
  }
  await game.place(join(oak, 'Content/course_definition.json'), definition({ courseId: 'ID-1' }))
  expect(await install('id-2')).toBe('The game keeps another course in the folder "Oak".')
  expect(await readdir(join(oak, 'Content'))).toEqual(['course_definition.json'])
  // Its own newer version does, and after that any other that is tried out.
  expect([await install('id-1'), await install('id-2')]).toEqual(['installed', 'installed'])
})

test('the same export installed twice at once ends as one whole course', async () => {
  const game = await testGame()
  const paks = Array.from({ length: 5 }, (_, hole) => `Oak${hole}-${here}.pak`)
  const files = Object.fromEntries(paks.map(name => [name, new Uint8Array(500_000)]))
  const text = definition({ courseId: 'id-1', pluginName: 'Oak' })
  const zip = zipSync({ ...files, 'course_definition.json': strToU8(text) })
  const zipPath = await game.place(join(game.root, 'Oak.zip'), zip)
  const install = () => game.call('installExportToGame', zipPath)
  expect(await Promise.all([install(), install()])).toMatchObject([{ ok: true }, { ok: true }])
  const content = await readdir(join(game.savedDir, 'DownloadedCourses/Oak/Content'))
  expect(content.sort()).toEqual([...paks, 'course_definition.json'])
})

test('a course is replaced though the player has moved the courses to another disk', async ({
  skip,
}) => {
  const game = await testGame()
  const memory = await stat('/dev/shm').catch(() => undefined)
  if (!memory || memory.dev === (await stat(game.root)).dev) skip('needs a second disk')
  const disk = await mkdtemp('/dev/shm/courses-')
  onTestFinished(() => rm(disk, { recursive: true }))
  await mkdir(game.savedDir, { recursive: true })
  await symlink(disk, join(game.savedDir, 'DownloadedCourses'))

  const text = definition({ courseId: 'id-1', pluginName: 'Oak' })
  await game.place(join(disk, 'Oak/Content/course_definition.json'), text)
  const pak = `Oak-${here}.pak`
  const zip = zipSync({ [pak]: strToU8('new'), 'course_definition.json': strToU8(text) })
  const zipPath = await game.place(join(game.root, 'Oak.zip'), zip)
  expect(await game.call('installExportToGame', zipPath)).toMatchObject({ ok: true })
  expect(await readdir(disk)).toEqual(['Oak'])
  expect(await readFile(join(disk, 'Oak/Content', pak), 'utf8')).toBe('new')
})

test.each([
  { killed: 'before the new course is in place', stands: ['Elm', 'Oak'] },
  { killed: 'afterwards', stands: ['New'] },
])('a launcher killed $killed leaves one whole state of the courses', async ({ stands }) => {
  const game = await testGame()
  const courses = join(game.savedDir, 'DownloadedCourses')
  const place = join(courses, '.installing/course-x')
  const isInPlace = stands.includes('New')
  await game.place(join(isInPlace ? join(courses, 'New') : join(place, 'new'), 'a.pak'), 'new')
  await game.place(join(place, 'replaced/Oak/a.pak'), 'old')
  await game.place(join(place, 'replaced/Elm/a.pak'), 'old')
  await settleTestInstalls({
    ok: true,
    savedDir: game.savedDir,
    projectName: '',
    target: 'installed',
  })
  expect((await readdir(courses)).sort()).toEqual(stands)
})

test('courses are replaced and removed though a file of theirs cannot be deleted', async ({
  skip,
}) => {
  const game = await testGame()
  const courses = join(game.savedDir, 'DownloadedCourses')
  const text = definition({ courseId: 'id-1', pluginName: 'Oak' })
  const pak = `Oak-${here}.pak`
  const zip = zipSync({ [pak]: strToU8('new'), 'course_definition.json': strToU8(text) })
  const zipPath = await game.place(join(game.root, 'Oak.zip'), zip)
  const hold = async (path: string) => {
    try {
      execFileSync('chattr', ['+i', await game.place(path, 'held')], { stdio: 'ignore' })
    } catch {
      skip('needs files that cannot be deleted')
    }
  }
  for (const name of ['Oak', 'Downloaded']) {
    await game.place(join(courses, name, 'Content/course_definition.json'), text)
    await hold(join(courses, name, 'Content/old.pak'))
  }
  onTestFinished(() => {
    execFileSync('chattr', ['-R', '-f', '-i', game.root])
  })
  const installed = async () => (await readdir(courses)).filter(name => !name.startsWith('.'))
  expect(await game.call('installExportToGame', zipPath)).toMatchObject({ ok: true })
  expect(await installed()).toEqual(['Oak'])
  expect(await readdir(join(courses, 'Oak/Content'))).toEqual([pak, 'course_definition.json'])

  await hold(join(courses, 'Oak/Content/more.pak'))
  expect(await game.call('uninstallTestCourse', 'id-1')).toEqual({ ok: true, removed: 1 })
  expect(await installed()).toEqual([])
})

test('an export that cannot be installed is refused before the working course is touched', async () => {
  const game = await testGame()
  const courses = join(game.savedDir, 'DownloadedCourses')
  const course = { courseId: 'id-1', pluginName: 'Oak' }
  await game.place(join(courses, 'Oak/Content/course_definition.json'), definition(course))
  const pak = `Oak-${here}.pak`
  const refused = async (files: Record<string, string>) => {
    const zip = zipSync(Object.fromEntries(Object.entries(files).map(([k, v]) => [k, strToU8(v)])))
    const result = await game.call(
      'installExportToGame',
      await game.place(`${game.root}/x.zip`, zip),
    )
    return result.ok ? 'installed' : result.error
  }
  const name = 'course_definition.json'
  expect(await refused({ [pak]: '' })).toBe('Export zip has no course_definition.json.')
  expect(await refused({ [name]: '{', [pak]: '' })).toBe('course_definition.json is invalid JSON.')
  expect(await refused({ [name]: '{}', [pak]: '' })).toBe(
    'course_definition.json is missing the courseDefinition object.',
  )
  expect(await refused({ [name]: definition(course), [`Oak-${elsewhere}.pak`]: '' })).toBe(
    `No ${here} .pak found in the export zip.`,
  )
  const zip = zipSync({ [name]: strToU8(definition(course)), [pak]: strToU8('') })
  const ofAnother = game.call(
    'installExportToGame',
    await game.place(`${game.root}/y.zip`, zip),
    'id-2',
  )
  expect(await ofAnother).toMatchObject({ error: 'This package was built for a different course.' })
  const climbing = { ...course, pluginName: '../DownloadedCourses' }
  expect(await refused({ [name]: definition(climbing), [pak]: '' })).toMatch('not a folder name')

  const damaged = zipSync({
    [name]: strToU8(definition(course)),
    [pak]: strToU8('green '.repeat(99)),
  })
  const data = Buffer.from(damaged).indexOf(pak) + pak.length
  damaged.fill(255, data, data + 8)
  const zipPath = await game.place(`${game.root}/damaged.zip`, damaged)
  await expect(game.call('installExportToGame', zipPath)).rejects.toThrow()

  expect(await readdir(join(courses, 'Oak', 'Content'))).toEqual([name])
  expect(await readdir(game.savedDir)).toEqual(['DownloadedCourses'])
})
