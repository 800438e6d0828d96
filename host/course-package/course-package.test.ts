/*
 * Checks how a course gets its plugin name, how a cooked export is read and split by platform, and
 * how older installs of a course make way. The names are plain calls with expected results. The
 * other tests write real zips and folders into temporary places, run the code on them and compare
 * what it returns or leaves on the disk.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readCourseDefinition } from './course-definition'
import { removeOtherInstallsOfCourse } from './installed-courses'
import { splitPlatformPackages } from './platform-packages'
import { pluginFolderName, pluginNameFromCourse } from './plugin-name'

// Each row has a name, a course id and the plugin name. The id adds its part before the dash in
// capitals, and an empty id adds nothing. A name with no usable letters becomes `Course`.
test.each([
  ['St. Andrews links', '4f2a9c1e-77aa', 'StAndrewsLinks_4F2A9C1E'],
  ['Ærøskøbing Golf', '', 'AEroskobingGolf'],
  ['ST. ANDREWS', '', 'STANDREWS'],
  ['Mc Kay', '', 'McKay'],
  ['ßee 3×4', '', 'Ssee34'],
  // "ą" has no plain form here and breaks the word.
  ['Łąka', '', 'LKa'],
  [' … ', 'ab', 'Course_AB'],
])('the course "%s" becomes a plugin name', (name, id, expected) => {
  expect(pluginNameFromCourse(name, id)).toBe(expected)
})

test('versions of a plugin share a folder', () => {
  // `_v3` is cut off, so the other versions of Riverside get the same folder. In the second case
  // nothing is left after the cut, and the name is made from the course and its id.
  expect(pluginFolderName('Riverside_2B7C41D0_v3', 'x', '')).toBe('Riverside_2B7C41D0')
  expect(pluginFolderName('_V3', 'old course', '0f3c9a2e-77')).toBe('OldCourse_0F3C9A2E')
})

test('an export splits into one package for each platform it was cooked for', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'export-'))
  const zipPath = join(folder, 'Riverside.ZIP')
  // `courseName` is a number on purpose: a field of the wrong type must be left out without
  // spoiling the others.
  const definition = JSON.stringify({
    engineVersion: '5.8.2',
    courseDefinition: { courseId: 'c1', courseName: 7, elevationFeet: 12, holes: [{ par: 4 }] },
  })
  const utf16 = Buffer.from(`\ufeff${definition}`, 'utf16le')
  const file = (text: string) => strToU8(text)
  await writeFile(
    zipPath,
    zipSync({
      'Mac/River-Mac.pak': file('mac pak'),
      'Mac/River-Mac.utoc': file('mac toc'),
      // Some programs for Windows write its own separators.
      'Windows\\River-Windows.pak': file('windows pak'),
      'Windows/River-Windows.ucas': file('windows cas'),
      'meta/Course_Definition.json': utf16,
    }),
  )

  expect(await readCourseDefinition(zipPath)).toEqual({
    courseId: 'c1',
    elevationFeet: 12,
    holes: [{ par: 4 }],
    engineVersion: '5.8.2',
  })
  // Windows comes first although the zip lists the Mac files first, and `.ZIP` in capitals is cut
  // from the name as well.
  const packages = await splitPlatformPackages(zipPath)
  expect(packages.map(({ fileName }) => fileName)).toEqual([
    'Riverside-Windows.zip',
    'Riverside-Mac.zip',
  ])
  const contents = []
  for (const { sizeBytes, openStream } of packages) {
    const pieces = []
    for await (const piece of openStream()) pieces.push(piece)
    const zip = Buffer.concat(pieces)
    // The size is told before the stream is opened, so it must match the streamed bytes exactly.
    expect(zip.length).toBe(sizeBytes)
    contents.push(unzipSync(zip))
  }
  // The platform folders are gone, and both packages have the definition at the top under its
  // lowercase name, with its bytes unchanged.
  expect(contents).toEqual([
    {
      'River-Windows.pak': file('windows pak'),
      'River-Windows.ucas': file('windows cas'),
      'course_definition.json': new Uint8Array(utf16),
    },
    {
      'River-Mac.pak': file('mac pak'),
      'River-Mac.utoc': file('mac toc'),
      'course_definition.json': new Uint8Array(utf16),
    },
  ])
  await rm(folder, { recursive: true })
})

test('other installs of a course are deleted, not only moved out of sight', async () => {
  const courses = await mkdtemp(join(tmpdir(), 'courses-'))
  // `Old` has the same id as `New` but for its case and must go. `New` stays because its name is
  // the one to keep, `Other` because its id differs.
  for (const [name, courseId] of Object.entries({ Old: 'C1', New: 'c1', Other: 'c2' })) {
    await mkdir(join(courses, name, 'Content'), { recursive: true })
    const definition = JSON.stringify({ courseDefinition: { courseId } })
    await writeFile(join(courses, name, 'Content/course_definition.json'), definition)
  }
  const replaced = await mkdtemp(join(tmpdir(), 'replaced-'))
  await removeOtherInstallsOfCourse(courses, 'c1', 'New', replaced)
  expect((await readdir(courses)).sort()).toEqual(['New', 'Other'])
  await rm(replaced, { recursive: true })
  await rm(courses, { recursive: true })
})
