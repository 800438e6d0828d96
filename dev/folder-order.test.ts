import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

/** Which folders the code of a folder may import from, beside itself. */
const mayImport: Record<string, string[]> = {
  bridge: [],
  course: [],
  server: ['bridge', 'course'],
  workers: ['course', 'ui/assets/convert'],
  host: ['bridge', 'course', 'server'],
  ui: ['bridge', 'course', 'server', 'workers'],
  // The real server knows the clubs, and rates shots as the round's page does. The stand-ins have their folder for
  // themselves, and their window, as launchers do.
  dev: [
    'bridge',
    'course',
    'server',
    'ui/player/round/strokes-gained',
    'ui/player/shared/clubs',
    'host/shell',
  ],
}

/** A folder imports only from those to its left. */
const layers: Record<string, string[]> = {
  ui: 'kit frame map assets courses draft editor course-map ue5 terrain studio play player settings sign-in admin app'.split(
    ' ',
  ),
  course: 'basics geometry catalogs sources layout draft live'.split(' '),
  'course/draft': 'changes card shapes words content plants submit merge undo steps list'.split(
    ' ',
  ),
  'dev/stand-in': 'world courses submits built play'.split(' '),
  'ui/studio/trees': 'stored species drawn planting'.split(' '),
}

/** Packages that need a page or a process; `course/` and `bridge/` run anywhere. */
const tiedToAPlatform =
  /^(node:|react$|react-dom$|react\/|react-dom\/|react-|@tanstack\/|radix-ui|@sentry\/|ws$)/
const runsInAPage = /^(node:|ws$)/

const testCode = /\.(test|fixture)\.|\btest-(app|page|screen|editor)\./

const root = fileURLToPath(new URL('..', import.meta.url))

function* sourceFiles(folder: string): Generator<string> {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* sourceFiles(path)
    // Tests may build what they need from anywhere.
    else if (/\.tsx?$/.test(path) && !testCode.test(path)) yield path
  }
}

function importsOf(file: string) {
  const text = readFileSync(join(root, file), 'utf8')
  const found = text.matchAll(/(?:from\s+|import\s*\(?\s*|new URL\(\s*)'([^']+)'/g)
  return [...found].map(([, name]) => ({
    name: name!,
    path: name!.startsWith('.') ? join(dirname(file), name!) : null,
  }))
}

function fault(file: string, { name, path }: { name: string; path: string | null }) {
  const [area] = file.split(sep) as [string]
  if (path === null) {
    if (
      (area === 'course' || area === 'bridge' || area === 'workers') &&
      tiedToAPlatform.test(name)
    )
      return 'runs anywhere'
    return area === 'ui' && runsInAPage.test(name) && 'runs in a page'
  }
  const [otherArea] = path.split(sep) as [string]
  if (otherArea !== area) {
    return (
      !mayImport[area]!.some(allowed => `${path}${sep}`.startsWith(join(allowed, sep))) &&
      `${area}/ does not import ${otherArea}/`
    )
  }
  for (const [folder, order] of Object.entries(layers)) {
    const [own, other] = [file, path].map(one =>
      order.indexOf(relative(folder, one).split(sep)[0]!),
    )
    if (own! >= 0 && other! > own!) return `${order[other!]}/ lies right of ${order[own!]}/`
  }
  return false
}

test('each folder imports only what it may', () => {
  const faults = Object.keys(mayImport).flatMap(area =>
    [...sourceFiles(area)].flatMap(file =>
      importsOf(file)
        .filter(found => fault(file, found))
        .map(found => `${file} imports ${found.name}: ${fault(file, found)}`),
    ),
  )
  expect(faults).toEqual([])
})

test('each folder of a layered area has its place in the order', () => {
  for (const [area, order] of Object.entries(layers)) {
    const folders = readdirSync(join(root, area), { withFileTypes: true })
    const unknown = folders.filter(entry => entry.isDirectory() && !order.includes(entry.name))
    expect(unknown.map(entry => `${area}/${entry.name}`)).toEqual([])
  }
})
