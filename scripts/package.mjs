// `npm run package [-- --version 1.2.3 --out FOLDER]`: the launcher for other people's machines.
//
// Makes, for the system it runs on, a folder with everything the launcher needs, an archive
// of it, and the signed record that tells installed launchers of the new version. To release
// it, upload the archive and the record to the update feed (TESKGOLF_UPDATE_URL).
import { execFileSync } from 'node:child_process'
import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto'
import {
  copyFileSync,
  createReadStream,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { cp } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { pathToFileURL } from 'node:url'
import { parseArgs } from 'node:util'
import './check-runtime.mjs'
import { allLicences } from './licences.mjs'
import { installPackages, loadSettings, root } from './set-up.mjs'

const { values: given } = parseArgs({
  options: { version: { type: 'string' }, out: { type: 'string' } },
})
const version =
  given.version ?? JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version
const out = resolve(given.out ?? join(root, 'dist', 'package'))
if (!/^\d+\.\d+\.\d+(-[0-9A-Za-z.]+)?$/.test(version)) fail(`${version} is not a version.`)

await installPackages()
loadSettings()
const { buildBridgeScript, buildNodeProgram, buildPages } = await import('./build.mjs')

const scratch = join(out, 'scratch')
await buildNodeProgram('bridge/build-config.ts', 'build-config', { outDir: scratch })
const { readBuildConfig } = await import(pathToFileURL(join(scratch, 'build-config.js')).href)
rmSync(scratch, { recursive: true })
const buildConfig = readBuildConfig(process.env)
const privateKey = readSigningKey()
nameMissingSettings()

// Whatever this machine keeps to its own user, players can read.
process.umask(0o022)
const folder = join(out, 'tesk-golf')
const versionFolder = join(folder, 'versions', version)
const app = join(versionFolder, 'app')
rmSync(folder, { recursive: true, force: true })
mkdirSync(app, { recursive: true })
await Promise.all([
  buildNodeProgram('host/main.ts', 'host', {
    outDir: app,
    define: { __TESK_PACKAGE__: JSON.stringify({ version, buildConfig }) },
  }),
  buildBridgeScript(app),
  buildPages('production', join(app, 'renderer')),
])
writeLicences()
writeFileSync(join(app, 'package.json'), JSON.stringify({ type: 'module' }))
// Links lead to folders of this machine. In some versions of Node "cpSync" keeps them even so.
await cp(join(root, 'resources'), join(app, 'resources'), { recursive: true, dereference: true })
copyRuntime()
writeFileSync(join(folder, 'current'), `${version}\n`)
writeStartScript()
if (process.platform === 'darwin') makeMacApp()
// Copies have the rights of their originals: some are closed to others, or open to their changes.
if (process.platform !== 'win32') execFileSync('chmod', ['-R', 'u+w,go-w,a+rX', folder])

const target = `${process.platform}-${process.arch}`
const channel = buildConfig.releaseChannel
const archive = `tesk-golf-${channel}-${version}-${target}.tar.gz`
// Unpacked by root for everybody, its files would else belong to whoever has this machine's user number there.
const owner = {
  linux: ['--owner=0', '--group=0'],
  darwin: ['--uid', '0', '--gid', '0'],
}[process.platform]
// Relative names: some builds of tar take "C:" for another machine.
execFileSync('tar', [...(owner ?? []), '-czf', archive, 'tesk-golf'], {
  cwd: out,
  stdio: 'inherit',
})
console.log(`Packaged ${folder}\nArchive  ${join(out, archive)}`)

const record = join(out, `launcher-${channel}-${target}.json`)
rmSync(record, { force: true })
if (privateKey) {
  const hash = createHash('sha256')
  await pipeline(createReadStream(join(out, archive)), hash)
  const release = JSON.stringify({
    version,
    target,
    channel,
    archive,
    size: statSync(join(out, archive)).size,
    sha256: hash.digest('hex'),
  })
  const signature = sign(null, Buffer.from(release), privateKey).toString('base64')
  writeFileSync(record, JSON.stringify({ release, signature }))
  console.log(`Record   ${record}`)
}

/** Before anything is built: what is missing can't be put in later. */
function nameMissingSettings() {
  const { updatePublicKey } = buildConfig
  const needed = [
    ['TESKGOLF_API_URL', 'nobody could sign in', buildConfig.apiBaseUrl],
    ['TESKGOLF_FEED_URL', 'nobody could install the game', buildConfig.gameFeedUrl],
    ['TESKGOLF_UPDATE_URL', 'no update could reach its players', buildConfig.updateFeedUrl],
    ['TESKGOLF_UPDATE_PRIVATE_KEY', 'its players could take no update', updatePublicKey],
  ]
  const useful = [
    [
      'TESKGOLF_UPDATE_PRIVATE_KEY',
      'there will be no release record',
      privateKey || !updatePublicKey,
    ],
    ['TESKGOLF_CRASH_DSN', 'crashes will not be reported', buildConfig.crashReportDsn],
    ['TESKGOLF_LOG_URL', 'its log will not be sent', buildConfig.logIngestUrl],
    ['TESKGOLF_LOG_TOKEN', 'its log will not be sent', buildConfig.logIngestToken],
    ['TESKGOLF_CHAT_URL', 'the chat will not be linked', buildConfig.chatInviteUrl],
  ]
  const tell = (/** @type {any[]} */ [name, loss]) => `${name} is not set: ${loss}.`
  const isMissing = ([, , value]) => !value
  for (const setting of useful.filter(isMissing)) console.log(tell(setting))
  const unusable = needed.filter(isMissing).map(tell)
  for (const [name, loss, value] of needed) {
    const isFine = !name.endsWith('_URL') || /^https?:\/\/[^/]/.test(value)
    if (value && !isFine) unusable.push(`${name} is no address: ${loss}.`)
    else if (/^http:/.test(value)) {
      console.log(
        `${name} is no https address: others on the way can read and change what is sent.`,
      )
    }
  }
  if (unusable.length > 0) fail(`${unusable.join('\n')}\nNothing was packaged.`)
}

/** The release machine's Ed25519 key (PEM file); launchers are built with its public half. */
function readSigningKey() {
  const path = process.env.TESKGOLF_UPDATE_PRIVATE_KEY
  if (!path) return undefined
  const key = createPrivateKey(readFileSync(path))
  if (key.asymmetricKeyType !== 'ed25519') fail(`${path} is not an Ed25519 key.`)
  const publicHalf = createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')
  buildConfig.updatePublicKey ||= publicHalf
  if (buildConfig.updatePublicKey !== publicHalf) {
    fail(
      'TESKGOLF_UPDATE_KEY does not belong to the private key: no launcher would take this update.',
    )
  }
  return key
}

/** Only the builds tell which libraries are part of the program. */
function writeLicences() {
  try {
    writeFileSync(join(versionFolder, 'LICENSES.txt'), allLicences())
  } catch (error) {
    rmSync(folder, { recursive: true })
    fail(`${error.message}\nNothing was packaged.`)
  }
}

function copyRuntime() {
  if (process.platform !== 'win32') {
    copyFileSync(process.execPath, join(versionFolder, 'tesk-golf'))
    return
  }
  // Marked as a program with windows, so that Windows opens no console for it.
  const runtime = readFileSync(process.execPath)
  const header = runtime.readUInt32LE(0x3c)
  runtime.writeUInt16LE(2, header + 0x5c)
  writeFileSync(join(versionFolder, 'tesk-golf.exe'), runtime)
}

function writeStartScript() {
  if (process.platform === 'win32') {
    writeFileSync(
      join(folder, 'Tesk Golf.cmd'),
      [
        '@echo off',
        'set /p version=<"%~dp0current"',
        'pushd "%~dp0versions"',
        // In a loop, a folder's name with %v in it would be taken for the variable.
        'for /d %%v in (%version% *) do call :choose %%v && goto start',
        ':start',
        'popd',
        'set "here=%~dp0versions\\%version%"',
        'start "" "%here%\\tesk-golf.exe" "%here%\\app\\host.js" %*',
        'exit /b',
        ':choose',
        'for %%f in (%1\\tesk-golf.exe) do if not "%%~zf" gtr "0" exit /b 1',
        'for %%f in (%1\\app\\host.js) do if not "%%~zf" gtr "0" exit /b 1',
        'set version=%1',
        'exit /b 0',
        '',
      ].join('\r\n'),
    )
    return
  }
  writeFileSync(
    join(folder, 'tesk-golf'),
    `#!/bin/sh
# Starts the version that is named in "current"; updates rewrite that file.
# Should its program be missing, another version starts, and fetches the update again.
script=$0
while [ -L "$script" ]; do
  link=$(readlink "$script")
  case $link in /*) script=$link ;; *) script=$(dirname "$script")/$link ;; esac
done
folder=$(CDPATH= cd "$(dirname "$script")" && pwd)
# What lies where somebody happens to start this, or a developer's settings, must not run with it.
cd / && unset NODE_OPTIONS
for here in "$folder/versions/$(cat "$folder/current")" "$folder"/versions/*; do
  [ -s "$here/tesk-golf" ] && [ -s "$here/app/host.js" ] &&
    exec "$here/tesk-golf" "$here/app/host.js" "$@"
done
echo "The program is missing from $folder. Please install Tesk Golf again." >&2
exit 1
`,
    { mode: 0o755 },
  )
}

/** What people click, and what macOS gives the links to: it runs no plain script for either. */
function makeMacApp() {
  const bundle = join(folder, 'Tesk Golf.app')
  const contents = join(bundle, 'Contents')
  const run = (program, ...args) => execFileSync(program, args, { stdio: 'inherit' })
  run('osacompile', '-o', bundle, join(root, 'scripts', 'mac-opener.applescript'))
  const set = (key, kind, value) =>
    run('plutil', '-replace', key, kind, value, join(contents, 'Info.plist'))
  set('CFBundleIdentifier', '-string', 'golf.tesk.launcher')
  set('CFBundleName', '-string', 'Tesk Golf')
  set('CFBundleShortVersionString', '-string', version)
  const links = [{ CFBundleURLName: 'Tesk Golf course', CFBundleURLSchemes: ['teskgolf'] }]
  set('CFBundleURLTypes', '-json', JSON.stringify(links))
  const icon = join(root, 'resources', 'icons', 'icon.png')
  run('sips', '-s', 'format', 'icns', icon, '--out', join(contents, 'Resources', 'applet.icns'))
  // The changes above have broken the signature that osacompile gave it.
  run('codesign', '--force', '--sign', '-', bundle)
}

function fail(message) {
  console.error(message)
  process.exit(1)
}
