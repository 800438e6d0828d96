import { lstat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { runPowerShell } from '../processes/powershell'

/** The system itself, its administrators and its installer. */
const windowsOwners = [
  'S-1-5-18',
  'S-1-5-32-544',
  'S-1-5-80-956008885-3418522649-1831038044-1853292631-2271478464',
]

/**
 * Whether a folder, and each around it, belongs to this user or to the system. Any user may put one into a usual
 * place, such as the root of a disk, with programs of theirs.
 */
export async function belongsHere(folder: string): Promise<boolean> {
  if (process.platform === 'win32') return belongsHereOnWindows(folder)
  const owner = await lstat(folder).then(
    found => found.uid,
    () => undefined,
  )
  if (owner !== 0 && owner !== process.getuid?.()) return false
  const around = dirname(folder)
  return around === folder || belongsHere(around)
}

async function belongsHereOnWindows(folder: string): Promise<boolean> {
  const script = [
    "$ErrorActionPreference = 'Stop'",
    '[Console]::WriteLine([Security.Principal.WindowsIdentity]::GetCurrent().User.Value)',
    'for ($at = $env:TESK_FOLDER; $at; $at = [IO.Path]::GetDirectoryName($at)) {' +
      ' [Console]::WriteLine((Get-Acl -LiteralPath $at).GetOwner([Security.Principal.SecurityIdentifier]).Value) }',
  ].join('; ')
  const { code, output } = await runPowerShell(script, { environment: { TESK_FOLDER: folder } })
  const [user = '', ...owners] = output.split(/\s+/).filter(Boolean)
  return code === 0 && owners.every(owner => owner === user || windowsOwners.includes(owner))
}
