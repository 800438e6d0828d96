// Gathers the licences of the libraries that builds put into their files, for everybody who gets these.
import { existsSync, readdirSync, readFileSync, realpathSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
import { root } from './set-up.mjs'

/** With these, a library may be part of a program like this one that comes with their text. */
const known = ['0BSD', 'Apache-2.0', 'BSD-3-Clause', 'BSL-1.0', 'ISC', 'MIT', 'OFL-1.1']

const packagesFolder = join(root, 'node_modules')
/** The font comes in by a style sheet. */
const libraries = new Set([join(packagesFolder, '@fontsource-variable/archivo')])

/** Every build has this among its plugins. */
export const noteLibraries = () => ({
  name: 'note-libraries',
  generateBundle(_, files) {
    for (const id of Object.values(files).flatMap(({ moduleIds = [] }) => moduleIds)) {
      const [folder] = /[^\0]*\/node_modules\/(@[^/]+\/)?[^/]+/.exec(id) ?? []
      if (folder) libraries.add(folder)
    }
  },
})

/** Of this Node and all that the builds so far have put in. Fails at what has no licence that is known. */
export const allLicences = () =>
  [`Node ${process.versions.node}\n\n${licenceOfNode()}\n`, ...licencesOf(libraries)].join(
    `\n${'-'.repeat(80)}\n\n`,
  )

export function licencesOf(folders) {
  const namesByText = new Map()
  for (const folder of [...folders].sort()) {
    const { name, version, license } = JSON.parse(
      readFileSync(join(folder, 'package.json'), 'utf8'),
    )
    if (!known.includes(license)) {
      throw new Error(`The licence of ${name} was not looked at yet: ${license}`)
    }
    const texts = textsIn(folder)
    // This one names nobody, and is the same everywhere.
    if (texts.length === 0 && license === 'Apache-2.0') {
      texts.push(readText(join(packagesFolder, 'typescript', 'LICENSE')))
    }
    if (texts.length === 0) throw new Error(`The text of ${name}'s licence is missing.`)
    for (const text of new Set(texts)) {
      namesByText.set(text, [...(namesByText.get(text) ?? []), `${name} ${version}`])
    }
  }
  return [...namesByText].map(([text, names]) => `${names.join(', ')}\n\n${text}\n`)
}

const readText = path => readFileSync(path, 'utf8').replaceAll('\r', '').trim()

/** Codecs also have those of what they were built from. */
const textsIn = folder =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile() && /^(licen[cs]e|notice|third.party)/i.test(entry.name))
    .filter(({ name }) => ['', '.md', '.txt'].includes(extname(name)))
    .map(entry => readText(join(entry.parentPath, entry.name)))

/** In Node's archives it lies beside the program, in packages for Linux among the documents. */
function licenceOfNode() {
  const folder = dirname(realpathSync(process.execPath))
  for (const place of ['LICENSE', '../LICENSE', '../share/doc/nodejs/LICENSE']) {
    const path = join(folder, place)
    const text = existsSync(path) ? readText(path) : ''
    if (text.startsWith('Node.js')) return text
  }
  throw new Error(
    'The licence of this Node is missing. Take one from https://nodejs.org/en/download.',
  )
}
