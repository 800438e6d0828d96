import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { licencesOf } from './licences.mjs'

test('libraries are listed with their licences, and one without a known licence is refused', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'libraries-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const library = async (name: string, license: string, texts: Record<string, string>) => {
    await mkdir(join(folder, name, 'codec'), { recursive: true })
    await writeFile(
      join(folder, name, 'package.json'),
      JSON.stringify({ name, version: '1', license }),
    )
    for (const [path, text] of Object.entries(texts))
      await writeFile(join(folder, name, path), text)
    return join(folder, name)
  }
  const free = await library('free', 'MIT', {
    LICENSE: 'Do as you like',
    'codec/license.codec.txt': 'Name us',
    'license-check.js': 'no text',
  })
  expect(licencesOf([free]).sort()).toEqual(['free 1\n\nDo as you like\n', 'free 1\n\nName us\n'])

  const refused = [
    await library('owned', 'UNLICENSED', { LICENSE: 'Ask us' }),
    await library('silent', 'MIT', {}),
  ]
  for (const one of refused) expect(() => licencesOf([free, one])).toThrow(/owned|silent/)
})
