// Writes the tags of OpenStreetMap's mapping presets as one small table, the way the colours of map
// shapes need them: `node scripts/map-presets.mjs`, after the package of presets was updated.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './set-up.mjs'

const read = file =>
  JSON.parse(
    readFileSync(join(root, 'node_modules/@openstreetmap/id-tagging-schema/dist', file), 'utf8'),
  )
const presets = read('presets.min.json')
const words = read('translations/en.min.json').en.presets.presets

// A name in braces is that of another preset.
const nameOf = id => {
  const name = words[id]?.name ?? presets[id].name
  const other = /^\{(.+)\}$/.exec(name ?? '')?.[1]
  return other ? words[other]?.name : name
}

const lines = Object.entries(presets)
  .filter(([id, { tags }]) => tags && nameOf(id))
  .map(([id, { tags, addTags = tags }]) => {
    const set = Object.entries(addTags).filter(([, value]) => value !== '*')
    return `  ${JSON.stringify(id)}: ${JSON.stringify(Object.fromEntries(set))}`
  })
writeFileSync(
  join(root, 'course/catalogs/surfaces/preset-tags.json'),
  `{\n${lines.join(',\n')}\n}\n`,
)
console.log(`${lines.length} presets`)
