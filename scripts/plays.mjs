// `npm run plays [minutes] [about]`: plays the studio at random, on all cores. `about` is what the plays have to match,
// such as "tee" or "B ", which stands for two players. `npm run plays "draw 3, submit 1"` plays that.
// `npm run plays round` edits a shape of each kind on a large course, which takes minutes.
import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { installPackages, root } from './set-up.mjs'

await installPackages()
const { buildNodeProgram } = await import('./build.mjs')
await buildNodeProgram('plays/main.ts', 'plays', { outDir: 'dist/plays', logLevel: 'error' })

const [given = '1', about = ''] = process.argv.slice(2)
const count = Number(given) ? availableParallelism() : 1
const found = new Map()
let [plays, playsOn] = [0, 0]
const players = Array.from({ length: count }, (_, index) =>
  fork(join(root, 'dist/plays/plays.js'), [given, String(Date.now() + index), about], {
    // Most of what a play makes is soon forgotten.
    execArgv: ['--max-semi-space-size=64'],
  }),
)
for (const player of players) {
  player.on('message', (/** @type {any} */ { kind, text, count = 0, editedOn = 0 }) => {
    plays += count
    playsOn += editedOn
    if (!kind) return
    if (!found.has(kind)) console.log(`\n${text}`)
    found.set(kind, text)
    for (const other of players) if (other.connected) other.send(kind, () => {})
  })
}
const codes = await Promise.all(players.map(player => new Promise(end => player.on('exit', end))))
if (plays > 0)
  console.log(`\n${plays} plays, ${playsOn} of them edited on after a submit, ${found.size} faults`)
process.exit(found.size > 0 || codes.some(Boolean) ? 1 : 0)
