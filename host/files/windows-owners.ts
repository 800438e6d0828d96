import { runPowerShell } from '../processes/powershell'

/** The system itself, its administrators and its installer. */
const system = [
  'S-1-5-18',
  'S-1-5-32-544',
  'S-1-5-80-956008885-3418522649-1831038044-1853292631-2271478464',
]

/**
 * Who owns each folder on Windows, where the runtime can't tell: "here" is this user or the system, and all others
 * have their security id. Disks without owners give none.
 */
export async function windowsOwners(folders: readonly string[]): Promise<(string | undefined)[]> {
  const script =
    '[Console]::WriteLine([Security.Principal.WindowsIdentity]::GetCurrent().User.Value); ' +
    "foreach ($folder in $env:TESK_FOLDERS.Split('|')) { " +
    'try { $owner = (Get-Acl -LiteralPath $folder).GetOwner([Security.Principal.SecurityIdentifier]).Value } ' +
    "catch { $owner = '' } " +
    "[Console]::WriteLine('owner ' + $owner) }"
  // No path on Windows has a bar in it.
  const environment = { TESK_FOLDERS: folders.join('|') }
  const { output } = await runPowerShell(script, { environment })
  const [user = '', ...owners] = output.split(/\r?\n/)
  return folders.map((_, index) => {
    const owner = /^owner (S-.+)/.exec(owners[index] ?? '')?.[1]
    return owner && [user, ...system].includes(owner) ? 'here' : owner
  })
}
