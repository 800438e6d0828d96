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
  const file = join(folder, name)
  // Whoever may change it, or what it names, has a say in what links start. An older one may be open to others.
  await rm(file, { force: true })
  // A line break in a folder's name would begin a line of its own in the file below.
  if (/[\r\n]/.test(command.join() + iconPath)) return
  // Links go on to start what lies there, also when this launcher doesn't any more.
  if (await findOpenFolder(command[0]!, { onceGone: true })) return

  // Where no desktop opens links, a script does, for which quotes are a part of the path.
  const quoted = command.map(part =>
    /^[\w./+-]+$/.test(part)
      ? part
      : `"${part.replace(/(["`$\\])/g, '\\$1').replaceAll('%', '%%')}"`,
  )
  await mkdir(folder, privateFolder)
  await writeFile(
    file,
    [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Tesk Golf',
      `Icon=${iconPath}`,
      `StartupWMClass=${applicationName}`,
      `Exec=${quoted.join(' ')} %u`,
      // What lies in the folder that a desktop would start it in must not run with it.
      'Path=/',
      'NoDisplay=true',
      `MimeType=x-scheme-handler/${scheme};`,
      '',
    ].join('\n'),
    { mode: 0o600 },
  )
  await runProgram('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`])
}
