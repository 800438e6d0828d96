import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8')

test('the tests that docs/server.md names are there', () => {
  const links = [...read('../docs/server.md').matchAll(/\[([^\]]+)\]\((\S+\.test\.ts)\)/g)]
  const named = links.filter(([, name]) => name !== 'the same')
  expect(named.length).toBeGreaterThan(20)
  for (const [, name, path] of named) expect(read(path!), path).toContain(name)
})
