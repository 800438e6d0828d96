import { windowsProgram } from './windows-program'

/**
 * The command that reads the Windows registry. By itself `reg` would answer in the system's old
 * code page, where a folder's accented letters are other bytes than we read.
 */
export function registryQuery(...query: string[]): [program: string, args: string[]] {
  const inUtf8 = [windowsProgram('System32/chcp.com'), '65001', '>nul', '&']
  return [
    windowsProgram('System32/cmd.exe'),
    ['/d', '/c', ...inUtf8, windowsProgram('System32/reg.exe'), 'query', ...query],
  ]
}
