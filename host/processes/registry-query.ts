import { join } from 'node:path'

/**
 * The command that reads the Windows registry. By itself `reg` would answer in the system's old
 * code page, where a folder's accented letters are other bytes than we read.
 */
export function registryQuery(...query: string[]): [program: string, args: string[]] {
  const system = join(process.env.SystemRoot || 'C:\\Windows', 'System32')
  const inUtf8 = [join(system, 'chcp.com'), '65001', '>nul', '&']
  return [
    join(system, 'cmd.exe'),
    ['/d', '/c', ...inUtf8, join(system, 'reg.exe'), 'query', ...query],
  ]
}
