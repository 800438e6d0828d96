// What a fresh machine needs before the program can be built. Uses Node alone.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const onPath = name =>
  (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, name)))

/** Installs the packages unless those of this lock file are there. */
export function installPackages() {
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
  const { status } = spawnSync(command, { cwd: root, stdio: 'inherit', shell: true })
  if (status !== 0 || !isComplete()) {
    console.error('The packages could not be fetched. Check your connection, then try again.')
    process.exit(1)
  }
  writeFileSync(stamp, lock)
}

/** Takes the build settings from `.env`, where there is one. */
export function loadSettings() {
  const path = join(root, '.env')
  if (existsSync(path)) process.loadEnvFile(path)
}

const hasDebianPackages = () =>
  process.platform === 'linux' && process.getuid?.() === 0 && onPath('apt-get')

// A machine that has just started may still be installing its own updates.
const debianInstall =
  'apt-get update -qq; exec apt-get install -y -qq -o DPkg::Lock::Timeout=600 "$@"'
const quiet = {
  env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  stdio: ['ignore', 'ignore', 'inherit'],
}

/** Installs missing programs from Debian's packages, where that is possible. */
function installFromDebian(packages) {
  if (!hasDebianPackages()) return false
  console.log(`Installing ${packages.join(', ')}…`)
  return spawnSync('sh', ['-c', debianInstall, 'sh', ...packages], quiet).status === 0
}

const linuxBrowsers = JSON.parse(
  readFileSync(join(root, 'host/shell/chromium/linux-browsers.json'), 'utf8'),
)

/** The window needs an installed browser; on Windows and macOS the program finds it itself. */
export function installBrowser() {
  if (process.platform !== 'linux' || process.env.TESKGOLF_BROWSER) return
  if (linuxBrowsers.some(onPath) || installFromDebian(['chromium'])) return
  console.error(
    'The launcher needs Chromium, Google Chrome or Microsoft Edge for its window.\n' +
      'Please install one, for example with: sudo apt install chromium',
  )
  process.exit(1)
}

/** On Linux no program can show a folder dialog by itself. Nobody waits for it: the window comes first. */
export function installDialogs() {
  if (process.platform !== 'linux' || onPath('zenity') || onPath('kdialog')) return
  if (hasDebianPackages()) {
    const background = { ...quiet, stdio: 'ignore', detached: true }
    spawn('sh', ['-c', debianInstall, 'sh', 'zenity'], background).unref()
  } else {
    console.warn('To choose folders in the launcher, install zenity: sudo apt install zenity')
  }
}

export function installVirtualDisplay() {
  if (onPath('Xvfb') || installFromDebian(['xvfb'])) return
  console.error('The tests need a virtual display. Please install one: sudo apt install xvfb')
  process.exit(1)
}

/**
 * The stand-in server lets the launcher build terrain with the system's own tools. Without
 * them everything else still works, and a terrain build says what is missing.
 */
export function installTerrainTools() {
  if (process.platform !== 'linux' || (onPath('gdalwarp') && onPath('projinfo'))) return
  installFromDebian(['gdal-bin', 'python3-gdal', 'proj-bin'])
}
