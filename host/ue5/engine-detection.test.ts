import { mkdir, mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { detectUnrealEngine, resolveEngineRoot } from './engine-detection'

async function engine(build: object | string): Promise<string> {
  const root = join(await mkdtemp(join(tmpdir(), 'engine-')), 'UE')
  await mkdir(join(root, 'Engine', 'Build'), { recursive: true })
  const text = typeof build === 'string' ? build : JSON.stringify(build)
  await writeFile(join(root, 'Engine', 'Build', 'Build.version'), text)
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

test('a picked folder may be the engine, a folder in it, or the one around it', async () => {
  const root = await engine(version(5, 8, 2))
  expect(await resolveEngineRoot(root)).toBe(root)
  expect(await resolveEngineRoot(join(root, 'Engine'))).toBe(root)
  expect(await resolveEngineRoot(join(root, '..'))).toBe(root)
  expect(await resolveEngineRoot(await engine(version(5, 7, 4)))).toBe(null)
})
