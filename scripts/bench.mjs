// `npm run bench [name]`: measures the hot paths, each file of bench/ or the named ones.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { installPackages, root } from './set-up.mjs'

await installPackages()
const { buildNodeProgram } = await import('./build.mjs')
const wanted = process.argv.slice(2)
const files = readdirSync(join(root, 'bench'))
  .filter(file => file.endsWith('.bench.ts'))
  .filter(file => wanted.length === 0 || wanted.some(name => file.includes(name)))
if (files.length === 0) {
  console.error(`No benchmark is called ${wanted.join(' or ')}.`)
  process.exit(1)
}
/** Those with an aim; the others only print what they measure. */
const figures = []
for (const file of files) {
  const name = file.replace(/\.ts$/, '')
  console.log(`\n== ${name.replace('.bench', '')}`)
  await buildNodeProgram(`bench/${file}`, name, { outDir: 'dist/bench' })
  const { run } = await import(pathToFileURL(join(root, 'dist', 'bench', `${name}.js`)).href)
  figures.push(...((await run()) ?? []))
}
if (figures.length > 0) {
  console.log('\n== Figures and their aims')
  console.table(
    figures.map(({ what, value, aim, unit }) => ({
      figure: what,
      measured: `${value.toFixed(1)} ${unit}`,
      aim,
      held: value <= aim ? 'yes' : 'no',
    })),
  )
}
