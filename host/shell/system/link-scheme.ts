import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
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
  await mkdir(folder, { recursive: true })
  // Desktops differ in what they make of quotes in an entry. So it names a script, which has the launcher's folder.
  const starter = join(folder, `${applicationName}.sh`)
  const quoted = command.map(part => `'${part.replaceAll("'", "'\\''")}'`)
  await writeFile(
    starter,
    `# Neither what lies where links are opened nor a developer's settings may run with the launcher.
cd / && unset NODE_OPTIONS
exec ${quoted.join(' ')} "$@"
`,
  )
  await writeFile(
    join(folder, name),
    [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Tesk Golf',
      `Icon=${iconPath}`,
      `StartupWMClass=${applicationName}`,
      `Exec=/bin/sh ${/\s/.test(starter) ? `"${starter}"` : starter} %u`,
      'NoDisplay=true',
      `MimeType=x-scheme-handler/${scheme};`,
      '',
    ].join('\n'),
  )
  await runProgram('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`])
}
