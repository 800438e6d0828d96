// Builds only what is not yet built from the sources as they are.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './set-up.mjs'

/** All else counts, so that no folder can be forgotten here. */
const notBuiltFrom = new Set(['dist', 'node_modules', 'docs', 'e2e', 'bench', 'plays', 'coverage'])

function* filesIn(path) {
  if (!statSync(path).isDirectory()) {
    yield path
    return
  }
  for (const name of readdirSync(path).sort()) {
    if (!name.startsWith('.') && name !== '__pycache__') yield* filesIn(join(path, name))
  }
}

/** By content: after a switch of branches, the times of files tell nothing. */
function sourcesKey(folder) {
  const names = readdirSync(folder).filter(
    name =>
      name.startsWith('.env') ||
      !(name.startsWith('.') || name.endsWith('.log') || notBuiltFrom.has(name)),
  )
  const paths = names.sort().flatMap(name => [...filesIn(join(folder, name))])
  // What npm has really installed.
  const packages = join(folder, 'node_modules', '.package-lock.json')
  const hash = createHash('sha256').update(process.version)
  for (const path of existsSync(packages) ? [...paths, packages] : paths) {
    const content = readFileSync(path)
    hash.update(`\n${path} ${content.length}\n`).update(content)
  }
  return hash.digest('hex')
}

/** Shows what was removed from the results since, and what another build has put over them. */
function resultsKey(dist, results) {
  const names = readdirSync(dist).filter(name => results.test(name))
  const files = names.sort().flatMap(name => [...filesIn(join(dist, name))])
  return files.map(path => [path, statSync(path).size, statSync(path).mtimeMs].join()).join('\n')
}

/** `results` are the names in `dist` of what it builds. */
export async function buildIfChanged(name, results, build, folder = root) {
  const dist = join(folder, 'dist')
  const stamp = join(dist, `.${name}-built-from`)
  const sources = sourcesKey(folder)
  const isBuilt = () => readFileSync(stamp, 'utf8') === `${sources}\n${resultsKey(dist, results)}`
  if (existsSync(stamp) && isBuilt()) return
  // A build that is broken off leaves none.
  rmSync(stamp, { force: true })
  await build()
  writeFileSync(stamp, `${sources}\n${resultsKey(dist, results)}`)
}
