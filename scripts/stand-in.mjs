// Starts the stand-in for the maker's server, and names it as the program's settings do.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { root } from './set-up.mjs'
import { buildIfChanged } from './up-to-date.mjs'

export async function startStandIn() {
  await buildIfChanged('stand-in', /^stand-in(-[\w-]{8})?\.js$/, async () => {
    const { buildNodeProgram } = await import('./build.mjs')
    await buildNodeProgram('dev/stand-in/main.ts', 'stand-in')
  })
  const server = spawn(process.execPath, [join(root, 'dist', 'stand-in.js')], {
    // It ends when this pipe does, however this process ends.
    stdio: ['pipe', 'pipe', 'inherit'],
    env: { TESKGOLF_STAND_IN_FOLDER: join(root, '.stand-in'), ...process.env },
  })
  const { environment } = await new Promise((resolve, reject) => {
    createInterface({ input: server.stdout }).once('line', line => resolve(JSON.parse(line)))
    server.once('exit', code => reject(new Error(`The stand-in server ended (exit ${code}).`)))
  })
  for (const handle of /** @type {any[]} */ ([server, server.stdin, server.stdout])) handle.unref()
  return environment
}

/**
 * What a launcher is started with to start the stand-in game.
 * @returns {Promise<Record<string, string>>}
 */
export async function buildStandInGame(folder = join(root, 'dist')) {
  const build = async () => {
    const { buildNodeProgram } = await import('./build.mjs')
    await buildNodeProgram('dev/stand-in-game/main.ts', 'stand-in-game', { outDir: folder })
  }
  if (folder === join(root, 'dist')) await buildIfChanged('game', /^stand-in-game.*\.js$/, build)
  else await build()
  if (process.platform === 'win32') return buildWindowsProgram(folder)
  const program = join(folder, 'stand-in-game')
  const script = `#!/bin/sh\nexec "${process.execPath}" "${program}.js" "$@"\n`
  await writeFile(program, script, { mode: 0o755 })
  return { TESKGOLF_GAME_EXE: program }
}

/** With the compiler that is part of every Windows. */
async function buildWindowsProgram(folder) {
  const program = join(folder, 'stand-in-game.exe')
  const source = join(folder, 'stand-in-game.cs')
  const text = await readFile(join(root, 'dev', 'stand-in-game', 'windows-program.cs'), 'utf8')
  await writeFile(source, text.replace('{node}', process.execPath))
  const framework = join(process.env.SystemRoot, 'Microsoft.NET', 'Framework64', 'v4.0.30319')
  const options = ['/nologo', '/codepage:65001', '/target:winexe', `/out:${program}`]
  spawnSync(join(framework, 'csc.exe'), [...options, source], { stdio: 'inherit' })
  // One from before may be running, which keeps it from being replaced.
  if (existsSync(program)) return { TESKGOLF_GAME_EXE: program }
  console.warn(
    'The stand-in game could not be built: the launcher can install a game, not start it.',
  )
  return {}
}
