// What the program and its tests need on Linux, and npm doesn't bring.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { isSnap } from '../host/shell/chromium/is-snap.mjs'
import { root } from './set-up.mjs'

const browsers = join(root, 'host/shell/chromium/linux-browsers.json')

/** Debian's packages, and the commands of which each brings one. */
const programs = {
  chromium: JSON.parse(readFileSync(browsers, 'utf8')),
  xvfb: ['Xvfb'],
  'gdal-bin': ['gdalwarp'],
  'proj-bin': ['projinfo'],
  zenity: ['zenity', 'kdialog'],
}

const find = names =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(folder => names.map(name => join(folder, name)))
    .filter(path => existsSync(path))

/**
 * Installs the programs that are missing, or names them all at once where that isn't allowed.
 * Without the needed ones nothing goes on.
 */
export function installPrograms({ needed, useful = [], snaps = true }) {
  if (process.platform !== 'linux') return
  const isMissing = name =>
    !(name === 'chromium' && process.env.TESKGOLF_BROWSER) &&
    !find(programs[name]).some(path => snaps || !isSnap(path))

  const mayInstall = process.getuid() === 0 && find(['apt-get']).length > 0
  const first = needed.filter(isMissing)
  if (mayInstall && first.length > 0) {
    console.log(`Installing ${first.join(', ')}…`)
    spawnSync(...install(first, { stdio: ['ignore', 'ignore', 'inherit'] }))
  }
  const missing = [...needed, ...useful].filter(isMissing)
  if (missing.length === 0) return
  if (needed.some(isMissing)) {
    console.error(`Please install what is missing first:\n${commandsFor(missing)}`)
    process.exit(1)
  }
  // Nobody waits for these: the window comes first.
  if (mayInstall) spawn(...install(missing, { stdio: 'ignore', detached: true })).unref()
  else console.warn(`For all that the launcher can do, install:\n${commandsFor(missing)}`)
}

/** @returns {[command: string, args: string[], options: object]} */
function install(packages, options) {
  // A machine that has just started may still be installing its own updates.
  const script = `apt-get update -qq
    for package; do apt-get install -y -qq -o DPkg::Lock::Timeout=600 "$package"; done`
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  return ['sh', ['-c', script, 'sh', ...packages], { ...options, env }]
}

function commandsFor(packages) {
  const isUbuntu = spawnSync('grep', ['-q', '^ID=ubuntu', '/etc/os-release']).status === 0
  if (!isUbuntu || !packages.includes('chromium')) return `sudo apt install ${packages.join(' ')}`
  // Ubuntu's own is a snap, which is shut out of the tests' folders. In /tmp, another user may have put a
  // package of this name.
  const chrome = 'google-chrome-stable_current_amd64.deb'
  const others = packages.filter(name => name !== 'chromium')
  return `wget -O ~/${chrome} https://dl.google.com/linux/direct/${chrome}
sudo apt install ${[`~/${chrome}`, ...others].join(' ')}`
}
