/** Puts the add-on into every Blender that can take it, and has each turn it on. */
import { copyFile, mkdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type {
  AddonInstallOutcome,
  BlenderAddonStatus,
  BlenderInstall,
} from '../../../bridge/types/assets'
import { errorMessage } from '../../error-message'
import { errorCode } from '../../files/error-code'
import { movePatiently } from '../../files/move-patiently'
import { addonFiles, addonName, type BlenderEnvironment } from './blender-environment'
import { findBlenderInstalls, readAddonVersion } from './find-blender'

const enablingLimitMs = 180_000
/**
 * The script prints it and installAddonInto looks for it, so both must use this constant.
 */
const enabledMarker = 'TESKGOLF_ADDON_ENABLED'

/**
 * Enabling alone would last for this one run; `default_set` with the saved preferences keeps the
 * add-on on at later starts. `enable` returns None when loading fails, which has to be raised to
 * end Blender with an error code. The marker is printed last, so it proves that saving was
 * reached.
 */
const enablingScript = [
  'import addon_utils, bpy',
  `module = addon_utils.enable("${addonName}", default_set=True, persistent=True)`,
  'if module is None: raise RuntimeError("the add-on did not load")',
  'bpy.ops.wm.save_userpref()',
  `print("${enabledMarker}", module.bl_info["version"])`,
].join('\n')

/**
 * The Blenders are listed even if there is no add-on to install; `addonVersion` is null then.
 */
export async function blenderAddonStatus(machine: BlenderEnvironment): Promise<BlenderAddonStatus> {
  const source = await machine.addonSource()
  return {
    addonVersion: source ? await readAddonVersion(source) : null,
    installs: await findBlenderInstalls(machine),
  }
}

/** Who asks while an installation is under way gets that one's result. */
export function createAddonInstaller(machine: BlenderEnvironment) {
  let running: Promise<AddonInstallOutcome[]> | undefined
  return function installAddonEverywhere(): Promise<AddonInstallOutcome[]> {
    // Cleared after success and failure alike, or one failure would be handed out forever. Callers
    // hold the promise that `finally` returns, so by the time it settles the next call starts
    // afresh.
    running ??= install(machine).finally(() => {
      running = undefined
    })
    return running
  }
}

/**
 * Rejects when there is nothing to install or no Blender to install into. A failed copy or start
 * in one Blender becomes an outcome in the list instead, and the rest still get their turn.
 */
async function install(machine: BlenderEnvironment): Promise<AddonInstallOutcome[]> {
  const source = await machine.addonSource()
  if (!source) throw new Error("This launcher doesn't have the Blender add-on to install.")
  const supported = (await findBlenderInstalls(machine)).filter(one => one.supported)
  if (supported.length === 0) throw new Error("Blender 4.2 or newer wasn't found.")
  const version = await readAddonVersion(source)
  const outcomes: AddonInstallOutcome[] = []
  // One after another, because several Blenders may share an add-on folder and replaceAddon uses
  // fixed names for its helper folders there.
  for (const blender of supported) {
    outcomes.push(await installAddonInto(machine, blender, source, version))
  }
  return outcomes
}

async function installAddonInto(
  machine: BlenderEnvironment,
  { version, exe, addonDir, installedVersion }: BlenderInstall,
  source: string,
  addonVersion: string | null,
): Promise<AddonInstallOutcome> {
  // Another version, older or newer, counts as an update: 1.2.0 before 1.3.0 gives `updated` with
  // `previousVersion`. None before, or the same one, gives `installed`.
  const isOther = installedVersion !== null && installedVersion !== addonVersion
  const blender = { version, ...(isOther && { previousVersion: installedVersion }) }
  const failed = (error: string): AddonInstallOutcome => ({ ...blender, outcome: 'failed', error })
  try {
    // Must come before Blender starts, since the script loads the add-on by name from this folder.
    await replaceAddon(source, addonDir)
  } catch (error) {
    return failed(`Couldn't copy the add-on into ${dirname(addonDir)}: ${errorMessage(error)}`)
  }
  // Blender handles its arguments in order, so the exit code has to be set before the script runs.
  // `--offline-mode` exists from 4.2 on, the oldest version supported here.
  const args = ['-b', '--offline-mode', '--python-exit-code', '1', '--python-expr', enablingScript]
  const { code, stdout, stderr, error } = await machine.run(exe, args, enablingLimitMs)
  // Code 0 alone doesn't prove that the script ran to its end; the marker does.
  if (code === 0 && stdout.includes(enabledMarker)) {
    return { ...blender, outcome: isOther ? 'updated' : 'installed' }
  }
  // `error` is set when the program didn't start or was stopped. Otherwise stderr says more than
  // stdout, and the exit code is left for a Blender that printed nothing.
  const reason = error ?? (lastLines(stderr) || lastLines(stdout) || `it exited with code ${code}`)
  return failed(`Blender ${version} couldn't turn the add-on on: ${reason}`)
}

const lastLines = (text: string) =>
  text
    .split(/\r?\n/)
    .map(line => line.trim())
    .filter(line => line !== '')
    .slice(-3)
    .join(' ')

/** The working add-on stays until the new one lies complete beside it. */
async function replaceAddon(source: string, addonDir: string): Promise<void> {
  const folder = dirname(addonDir)
  // Blender passes over names with a dot.
  const fresh = join(folder, `.${addonName}-new`)
  const old = join(folder, `.${addonName}-old`)
  const remove = (path: string) => rm(path, { recursive: true, force: true })
  // A run that was cut short may have left files here, which would otherwise get into the new
  // add-on.
  await remove(fresh)
  await mkdir(fresh, { recursive: true })
  try {
    // Until this loop is done the installed add-on isn't touched, so a missing file or a full disk
    // costs nothing.
    for (const file of addonFiles) await copyFile(join(source, file), join(fresh, file))
    await remove(old)
    // ENOENT means a first installation with nothing to set aside. Other errors end the
    // replacement with the add-on still in its place.
    await movePatiently(addonDir, old).catch(error => {
      if (errorCode(error) !== 'ENOENT') throw error
    })
    // If the new folder can't take its place, the old one is moved back. The first error is passed
    // on, even if moving back fails as well.
    await movePatiently(fresh, addonDir).catch(async error => {
      await movePatiently(old, addonDir).catch(() => {})
      throw error
    })
  } finally {
    // After success the folder has moved away and there is nothing to remove. A failure here must
    // not hide the error that led to it.
    await remove(fresh).catch(() => {})
  }
  await remove(old).catch(() => {})
}
