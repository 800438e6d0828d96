// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { AddonInstallOutcome, BlenderInstall } from '../../bridge/types/assets'
import type { CustomAsset } from '../../server/types/assets'
import { openAt, testAccount } from '../frame/test-app'
import { assetSurfaceLabels } from './asset-words'
import { BlenderAddonPanel } from './blender-addon-panel'

/**
 * Leaving out the second argument gives a Blender without the add-on. Whether it is supported
 * follows from the number, so '3.6' is too old and '4.2' just passes.
 */
const blender = (version: string, installedVersion: string | null = null): BlenderInstall => ({
  version,
  installedVersion,
  exe: `/blender-${version}`,
  addonDir: '/addons',
  supported: Number(version) >= 4.2,
})

/**
 * Opens the panel with a bridge that gives fixed answers, so no Blender is looked for. The status
 * stays the same after an install, and what changes on screen then comes from the outcomes alone.
 */
const openPanel = (
  addonVersion: string | null,
  installs: BlenderInstall[],
  outcomes: AddonInstallOutcome[] = [],
) =>
  openAt('/', <BlenderAddonPanel />, {
    accounts: [testAccount('ann')],
    platform: 'linux',
    answers: {
      getBlenderAddonStatus: () => ({ addonVersion, installs }),
      installBlenderAddon: () => outcomes,
    },
  })

const tooOld = 'Blender 3.6 is too old for the add-on: it needs Blender 4.2 or newer.'

// One case for each state of the panel. 'Update' needs the add-on in just one supported Blender,
// here 4.2 with 1.0.0 beside an empty 4.4. 'Reinstall' needs it up to date in all supported ones,
// so the old 3.6 doesn't count against it.
test.each([
  { addon: '1.1.0', installs: [], button: 'Install', says: "Blender 4.2 or newer wasn't found." },
  { addon: '1.1.0', installs: [blender('3.6')], button: 'Install', says: tooOld },
  {
    addon: '1.1.0',
    installs: [blender('4.4'), blender('4.2', '1.0.0')],
    button: 'Update',
    says: 'Blender 4.2: add-on 1.0.0, update to 1.1.0 ready',
  },
  {
    addon: '1.1.0',
    installs: [blender('4.2', '1.1.0'), blender('3.6')],
    button: 'Reinstall',
    says: 'Blender 4.2: add-on 1.1.0 installed',
  },
  {
    addon: null,
    installs: [blender('4.2')],
    button: 'Install',
    says: "This launcher doesn't have the add-on to install.",
  },
])('$button with $installs.length installs: $says', async ({ addon, installs, button, says }) => {
  const panel = await openPanel(addon, installs)
  await panel.shows(says)
  const offered = panel.button(`${button} Blender add-on`) as HTMLButtonElement
  // The button needs both an add-on to copy and a Blender that can take it.
  expect(offered.disabled).toBe(addon === null || !installs.some(one => one.supported))
})

test('an install tells what it did in each Blender', async () => {
  const panel = await openPanel(
    '1.1.0',
    [blender('4.4'), blender('4.2', '1.0.0')],
    [
      { version: '4.4', outcome: 'failed', error: 'It would not start.' },
      { version: '4.2', outcome: 'updated', previousVersion: '1.0.0' },
    ],
  )
  // Until the status has arrived the button is disabled and says 'Install', so the click has to
  // wait for this label.
  await panel.shows('Update Blender add-on')
  await panel.click(panel.button('Update Blender add-on'))
  await panel.shows('Blender 4.4: failed. It would not start.')
  expect(panel.text()).toContain('Blender 4.2: updated from 1.0.0')
  // One success out of two is enough for this advice to appear.
  expect(panel.text()).toContain('If Blender is open, close and reopen it.')
})

// In the first case the second 'sand' is dropped, null counts as wood, and 'rock' doesn't show
// because there are materials. In the second there are none, so the model's own 'turf' decides.
test.each([
  { materials: ['sand', 'none', null, 'sand'], own: 'rock', labels: 'Sand + No collision + Wood' },
  { materials: [], own: 'turf', labels: 'Rough' },
])('a model of $materials plays as $labels', ({ materials, own, labels }) => {
  // Holds only the two fields the function reads, hence the cast below.
  const asset = { surfaceType: own, materials: materials.map(surfaceType => ({ surfaceType })) }
  expect(assetSurfaceLabels(asset as CustomAsset).join(' + ')).toBe(labels)
})
