import { mkdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { findOpenFolder } from '../../files/open-folder'
import { privateFolder } from '../../files/private-folder'
import { runProgram } from '../../processes/run-program'
import { windowsProgram } from '../../processes/windows-program'

/** Makes a command the system's handler of links of a scheme, for this user. */
export async function registerLinkScheme(
  scheme: string,
  applicationName: string,
  command: string[],
  iconPath: string,
): Promise<void> {
  if (process.platform === 'win32') {
    const key = `HKCU\\Software\\Classes\\${scheme}`
    const reg = windowsProgram('System32/reg.exe')
    const line = [...command, '%1'].map(part => `"${part}"`).join(' ')
    await runProgram(reg, ['add', key, '/ve', '/d', `URL:${scheme}`, '/f'])
    await runProgram(reg, ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
    await runProgram(reg, ['add', `${key}\\shell\\open\\command`, '/ve', '/d', line, '/f'])
    return
  }
  // On macOS the application bundle's own description names its schemes.
  if (process.platform === 'darwin') return

  const share = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
  const folder = join(share, 'applications')
  const name = `${applicationName}.desktop`
  const [file, starter] = [join(folder, name), join(folder, `${applicationName}.sh`)]
  // Whoever may change them, or what they name, has a say in what links start. Older ones may be open to others.
  for (const path of [file, starter]) await rm(path, { force: true })
  // Desktops differ in what they make of quotes and all that needs them, and a line break begins a new entry.
  if (/[\s"'\\`$%<>~|&;*?#()]/.test(starter) || /[\r\n]/.test(iconPath)) return
  // Links go on to start what lies there, also when this launcher doesn't any more.
  if (await findOpenFolder(command[0]!, { onceGone: true })) return

  await mkdir(folder, privateFolder)
  const quoted = command.map(part => `'${part.replaceAll("'", "'\\''")}'`)
  await writeFile(
    starter,
    `# Neither what lies where links are opened nor a developer's settings may run with the launcher.
cd / && unset NODE_OPTIONS
exec ${quoted.join(' ')} "$@"
`,
    { mode: 0o600 },
  )
  await writeFile(
    file,
    [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Tesk Golf',
      `Icon=${iconPath}`,
      `StartupWMClass=${applicationName}`,
      `Exec=/bin/sh ${starter} %u`,
      'NoDisplay=true',
      `MimeType=x-scheme-handler/${scheme};`,
      '',
    ].join('\n'),
    { mode: 0o600 },
  )
  await runProgram('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`])
}
