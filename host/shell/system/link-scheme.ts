import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { findOpenFolder } from '../../files/belongs-here'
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

  // A line break in a folder's name would begin a line of its own in the file below.
  if (/[\r\n]/.test(command.join() + iconPath)) return
  // Links go on to start what lies there, also when this launcher doesn't any more.
  if (await findOpenFolder(dirname(command[0]!), { onceGone: true })) return

  const share = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
  const folder = join(share, 'applications')
  const file = `${applicationName}.desktop`
  const quoted = command.map(
    part => `"${part.replace(/(["`$\\])/g, '\\$1').replaceAll('%', '%%')}"`,
  )
  await mkdir(folder, { recursive: true })
  await writeFile(
    join(folder, file),
    [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Tesk Golf',
      `Icon=${iconPath}`,
      `StartupWMClass=${applicationName}`,
      `Exec=${quoted.join(' ')} %u`,
      'NoDisplay=true',
      `MimeType=x-scheme-handler/${scheme};`,
      '',
    ].join('\n'),
  )
  await runProgram('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`])
}
