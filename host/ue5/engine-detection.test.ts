import { chmod, chown, mkdir, mkdtemp, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createHandlers } from '../handlers'
import { editorExecutablePath } from './editor'
import { detectUnrealEngine, resolveEngineRoot } from './engine-detection'
import { registerEngine } from './engine-operations'

async function engine(build: object | string): Promise<string> {
  const root = join(await mkdtemp(join(tmpdir(), 'engine-')), 'UE')
  await mkdir(join(root, 'Engine', 'Build'), { recursive: true })
  const text = typeof build === 'string' ? build : JSON.stringify(build)
  await writeFile(join(root, 'Engine', 'Build', 'Build.version'), text)
  const editor = editorExecutablePath(root)
  await mkdir(dirname(editor), { recursive: true })
  await writeFile(editor, '')
  return root
}

const version = (major: number, minor: number, patch?: number) => ({
  MajorVersion: major,
  MinorVersion: minor,
  PatchVersion: patch,
})

test.each([
  [version(5, 8, 2), { found: true, version: '5.8', patchVersion: 2 }],
  [version(5, 8, 1), { found: false, version: '5.8', patchVersion: 1 }],
  [version(5, 8), { found: false, version: '5.8', patchVersion: null }],
  [version(5, 9, 3), { found: false, version: '5.9', patchVersion: 3 }],
  ['not json', { found: false, version: null, source: 'none' }],
])('an engine built as %j', async (build, expected) => {
  expect(await detectUnrealEngine(await engine(build), false)).toMatchObject(expected)
})

// Only root can make another user's files.
test.runIf(process.getuid?.() === 0)(
  "another user's engine is used only if the player has chosen it",
  async () => {
    const home = await mkdtemp(join(tmpdir(), 'home-'))
    vi.stubEnv('HOME', home)
    onTestFinished(() => void vi.unstubAllEnvs())
    const place = join(home, 'Epic Games')
    const folder = join(place, 'UE_5.8')
    await mkdir(place)
    await rename(await engine(version(5, 8, 2)), folder)
    expect(await detectUnrealEngine(undefined, false)).toMatchObject({
      found: true,
      source: 'default',
    })
    for (const theirs of [dirname(editorExecutablePath(folder)), folder, place]) {
      await chown(theirs, 65_534, 65_534)
      expect(await detectUnrealEngine(undefined, false)).toMatchObject({ found: false })
      expect(await detectUnrealEngine(folder, false)).toMatchObject({ found: true })
      expect(await resolveEngineRoot(place)).toBe(null)
      await chown(theirs, 0, 0)
    }
    expect(await resolveEngineRoot(place)).toBe(folder)
    await chmod(home, 0o755)
    await chmod(place, 0o777)
    expect(await detectUnrealEngine(folder, false)).toMatchObject({ found: false })
    await chmod(place, 0o755)
    await chmod(dirname(editorExecutablePath(folder)), 0o777)
    expect(await detectUnrealEngine(folder, false)).toMatchObject({ found: false })
    await chmod(dirname(editorExecutablePath(folder)), 0o755)
    // Anybody may have put an engine of theirs there.
    await chmod(folder, 0o1777)
    expect(await resolveEngineRoot(folder)).toBe(null)
    const { table, call } = createHandlers()
    registerEngine(table, { shell: { chooseFolder: async () => folder } } as never)
    const picked = call({ send() {} }, 'pickEngineDir', [])
    await expect(picked).rejects.toThrow(
      `Other users of this computer can change what is in ${folder}`,
    )
  },
)

test('a picked folder may be the engine, a folder in it, or the one around it', async () => {
  const root = await engine(version(5, 8, 2))
  expect(await resolveEngineRoot(root)).toBe(root)
  expect(await resolveEngineRoot(join(root, 'Engine'))).toBe(root)
  expect(await resolveEngineRoot(join(root, '..'))).toBe(root)
  // Archives of other people bring such folders, too.
  const theirs = join(root, '..', 'UE5-Heathland-Trees')
  await rename(await engine(version(5, 8, 2)), theirs)
  expect(await resolveEngineRoot(join(root, '..'))).toBe(root)
  await rename(theirs, join(root, '..', 'UE 5.8'))
  expect(await resolveEngineRoot(join(root, '..'))).toBe(null)
  expect(await resolveEngineRoot(await engine(version(5, 7, 4)))).toBe(null)
})
