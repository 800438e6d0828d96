// What a fresh machine needs before the program can be built. Uses Node alone.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Installs the packages unless those of this lock file are there. */
export async function installPackages() {
  const stamp = join(root, 'node_modules', '.installed-lock')
  const lock = readFileSync(join(root, 'package-lock.json'), 'utf8')
  // npm's own list, which it writes last. Some versions of npm report a failed install as done.
  const isComplete = () => existsSync(join(root, 'node_modules', '.package-lock.json'))
  if (isComplete() && existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  // Installing empties the folder first, and a linked one serves other checkouts too.
  if (lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink()) {
    console.warn('node_modules is a link, and its packages are not those of package-lock.json.')
    return
  }
  console.log('Installing packages…')
  // Some machines are set to leave out what only building needs.
  const command = 'npm ci --include=dev --no-audit --no-fund'
  const status = await runToItsEnd(command)
  if (status !== 0 || !isComplete()) {
    console.error('The packages could not be fetched. Check your connection, then try again.')
    process.exit(1)
  }
  writeFileSync(stamp, lock)
}

/** It ends with this program: npm would go on unseen, and a second one spoil its files. */
async function runToItsEnd(command) {
  const isWindows = process.platform === 'win32'
  const end = () => {
    const taskkill = `${process.env.SystemRoot}\\System32\\taskkill.exe`
    if (isWindows) spawnSync(taskkill, ['/pid', String(child.pid), '/t', '/f'])
    else process.kill(-child.pid, 'SIGKILL')
    process.exit(1)
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  // Before it starts: it may be slow to, and a player quick to stop it.
  for (const signal of signals) process.on(signal, end)
  const child = spawn(command, { cwd: root, stdio: 'inherit', shell: true, detached: !isWindows })
  const [status] = await once(child, 'exit')
  for (const signal of signals) process.off(signal, end)
  return status
}

/** Takes the build settings from `.env`, where there is one. */
export function loadSettings() {
  const path = join(root, '.env')
  if (existsSync(path)) process.loadEnvFile(path)
}
