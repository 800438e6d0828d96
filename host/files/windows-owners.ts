import { mkdtemp, realpath, rmdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { runPowerShell } from '../processes/powershell'

/** The system itself, its administrators and its installer. */
const system = [
  'S-1-5-18',
  'S-1-5-32-544',
  'S-1-5-80-956008885-3418522649-1831038044-1853292631-2271478464',
]

/** For each place, whether a folder on the way to it belongs neither to this user nor to the system. */
export async function areForeign(places: readonly string[]): Promise<boolean[]> {
  if (places.length === 0) return []
  const ways = await Promise.all(places.map(foldersOnTheWay))
  const folders = [...new Set(ways.flat())]
  const owners = await windowsOwners(folders)
  const foreign = new Set(folders.filter((_, index) => owners[index] !== 'here'))
  return ways.map(way => way.some(at => foreign.has(at)))
}

/** The folders that a path leads through, as it is written and as its links lead. */
async function foldersOnTheWay(folder: string): Promise<string[]> {
  // Whoever has hold of this one, such as a relative on whose disk it lies, has all of this player's anyway.
  const aroundHome = dirname(homedir())
  const folders = new Set<string>()
  for (let at of [folder, await realpath(folder).catch(() => folder)]) {
    for (; at !== aroundHome && !folders.has(at); at = dirname(at)) folders.add(at)
  }
  return [...folders]
}

/** Whether somebody else has made a folder into which this user may write. */
export async function isForeign(folder: string): Promise<boolean> {
  // Some disks give all that is on them to one user, or to none: a new folder tells.
  const probe = await mkdtemp(join(folder, '.owner-'))
  const [ours, owner] = await windowsOwners([probe, folder]).finally(() => rmdir(probe))
  return owner !== ours && owner !== 'here' && owner !== 'gone'
}

/**
 * Who owns each folder on Windows, where the runtime can't tell: "here" is this user or the system, and all others
 * have their security id, or "gone" where they were users of an earlier Windows or another computer. Disks without
 * owners give none.
 */
async function windowsOwners(folders: readonly string[]): Promise<(string | undefined)[]> {
  const script =
    '[Console]::WriteLine([Security.Principal.WindowsIdentity]::GetCurrent().User.Value); ' +
    "foreach ($folder in $env:TESK_FOLDERS.Split('|')) { " +
    'try { $owner = (Get-Acl -LiteralPath $folder).GetOwner([Security.Principal.SecurityIdentifier]); ' +
    'try { [void]$owner.Translate([Security.Principal.NTAccount]) } ' +
    "catch [Security.Principal.IdentityNotMappedException] { $owner = 'gone' } catch { } } " +
    "catch { $owner = '' } " +
    "[Console]::WriteLine('owner ' + $owner) }"
  // No path on Windows has a bar in it.
  const environment = { TESK_FOLDERS: folders.join('|') }
  const { output } = await runPowerShell(script, { environment })
  const [user = '', ...owners] = output.split(/\r?\n/)
  return folders.map((_, index) => {
    const owner = /^owner (gone|S-.+)/.exec(owners[index] ?? '')?.[1]
    return owner && [user, ...system].includes(owner) ? 'here' : owner
  })
}
