import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { startDevelopmentLauncher } from './development-launcher'
import { newHome, startLauncher, untilPainted } from './launcher'

/** What would keep somebody from using what is on screen. */
async function barriers(page: Page): Promise<string[]> {
  // Put in anew for each check, because loading another page throws away what was defined in the
  // one before.
  await page.evaluate(axe.source)
  return page.evaluate(async () => {
    // What is still fading in has, for that moment, too little contrast.
    const fading = document
      .getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
    // Animations that repeat forever are left out above, as waiting for them would never end. A
    // cancelled animation rejects its promise, and allSettled keeps that from failing the check.
    await Promise.allSettled(fading.map(({ finished }) => finished))
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run()
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`))
  })
}

/** Goes through the pages, and collects what is wrong with each. */
function inspect(page: Page) {
  // Only states with barriers get an entry, so an empty record means that nothing was found. Names
  // have to differ within a test, or a later finding replaces an earlier one.
  const found: Record<string, string[]> = {}
  return {
    found,
    check: async (name: string) => {
      const here = await barriers(page)
      if (here.length > 0) found[name] = here
    },
    // The whole name has to match, so a button whose longer name merely contains it is not
    // pressed.
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    open: async (path: string, heading: string) => {
      await page.goto(`https://launcher.localhost${path}`)
      // The heading tells that the page asked for is showing, and not the one before it or a
      // redirect.
      await page.getByRole('heading', { name: heading, level: 1 }).waitFor()
      await untilPainted(page)
    },
  }
}

test('none of the controls keeps anyone out', async () => {
  // The page of all controls exists only in development.
  const { page } = await startDevelopmentLauncher()
  const { found, check, press, open } = inspect(page)
  await open('/kit', 'Controls')
  await check('controls')
  await press('Open a dialog')
  await page.getByRole('dialog').waitFor()
  await check('a dialog')
  expect(found).toEqual({})
})

test('no page or dialog keeps anyone out', async () => {
  const server = await startStandIn({ port: 0 })
  // Runs when the test fails as well, so the server does not outlive it.
  onTestFinished(() => server.close())
  const { page } = await startLauncher({
    home: await newHome(),
    environment: server.environment,
  })
  const { found, check, press, open } = inspect(page)
  // The launcher is taken as it starts, without opening a path: signed out, it has to show this by
  // itself.
  await page.getByRole('heading', { name: 'Sign in' }).waitFor()
  await check('sign-in')
  await page.getByLabel('Email').fill('new@tesk.test')
  await page.getByLabel('Password').fill('teskgolf')
  await press('Sign in')
  // The right password for an address not yet confirmed leads to this offer instead of into the
  // launcher.
  await page.getByText('Resend confirmation email').waitFor()
  await check('an unconfirmed address')

  await open('/forgot-password', 'Forgot password')
  await check('forgot password')
  await page.getByLabel('Email').fill('player@tesk.test')
  await press('Send reset link')
  await page.getByText('Check your inbox').waitFor()
  await check('reset link sent')

  await open('/register', 'Create your account')
  await check('register')
  await page.getByLabel('Display name').fill('Jo')
  await page.getByLabel('Email').fill('jo@tesk.test')
  await page.getByLabel('Password').fill('long enough')
  await press('Create account')
  await page.getByText('Account created.').waitFor()
  await check('registered')

  await open('/login', 'Sign in')
  await page.getByLabel('Email').fill('player@tesk.test')
  await page.getByLabel('Password').fill('wrong')
  await press('Sign in')
  await page.getByText('Wrong email or password').waitFor()
  await check('a failure')
  // Only the password is typed again; the form has to have kept the email through the failure.
  await page.getByLabel('Password').fill('teskgolf')
  await press('Sign in')
  await page.getByRole('button', { name: /^Pia Player/ }).click()
  await page.getByRole('menuitem', { name: 'Add account' }).waitFor()
  await check('account menu')
  // Closes the menu, which would otherwise lie over the button pressed next. The dialogs further
  // down are closed for the same reason.
  await page.keyboard.press('Escape')

  await press('Release notes')
  await page.getByRole('dialog').getByText('Morning fog').waitFor()
  await check('release notes')
  await page.keyboard.press('Escape')

  await press('Merge duplicates')
  // Two listings have to be ticked before the choice of which one stays appears.
  await page.getByRole('checkbox', { name: 'Tesk Links' }).first().click()
  await page.getByRole('checkbox', { name: 'Harbour View' }).first().click()
  await page.getByText('Listing that stays').waitFor()
  await check('merging listings')
  await press('Cancel')
  await page.getByRole('button', { name: /^Two Rivers Golf Club/ }).click()
  await page.getByText('Ready to play').waitFor()
  await check('a course')
  await page.keyboard.press('Escape')

  await open('/accounts/add', 'Add an account')
  await check('add an account')
  await open('/app/assets', 'My Assets')
  await page.getByRole('button', { name: 'Versions' }).first().click()
  // A single triangle, made in memory: three corners and one face. It names no material, and the
  // switch checked below goes by DefaultMaterial.
  await page.getByLabel('Model files').setInputFiles({
    name: 'sheet.obj',
    mimeType: '',
    buffer: Buffer.from('v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3'),
  })
  await press('Convert')
  // The upload is offered once the conversion is through, so this waits for its result.
  await page.getByRole('button', { name: 'Upload to My Assets' }).waitFor()
  // While it is off the button reads "Front only", and is named for what pressing it turns on.
  await page.getByLabel('Two sided: DefaultMaterial').click()
  await check('my assets')

  await open('/app/stats', 'Stats')
  // Pressed for the sake of the chart, which is waited for by its accessible name before the
  // check.
  await page.getByRole('button', { name: 'Shots with Driver' }).click()
  await page.getByRole('img', { name: 'Club shot dispersion' }).waitFor()
  await check('statistics')
  await open('/app/rounds/round-2', 'Round Detail')
  await page.getByRole('button', { name: 'Show Map' }).first().click()
  await page.getByLabel('Select every shot on this hole').first().check()
  await check('a round')
  // Opens a swing from the round; the Shapes button belongs to its viewer and shows that it is
  // ready.
  await page.getByRole('button', { name: 'DTL' }).first().click()
  await page.getByRole('button', { name: 'Shapes' }).waitFor()
  await check('a swing')
  await open('/app/profile', 'Profile')
  await page.getByRole('button', { name: 'Put in bag' }).waitFor()
  await check('the profile')
  await open('/app/tournaments', 'Tournaments')
  await page.getByRole('button', { name: 'Leaderboard' }).first().click()
  // The season's standings list him as well, and may be there before the board.
  const board = page.getByRole('table', { name: 'Leaderboard' })
  await board.getByRole('row', { name: 'Theo Brandt' }).click()
  await page.getByRole('dialog').getByRole('table').waitFor()
  await check('a tournament card')

  await open('/app/settings', 'Settings')
  await check('settings')

  await open('/app/play/courses/new/guide/find', 'Find your course')
  // The tour opens by itself and is checked first. Skipping all tours then keeps it from covering
  // the two guide pages that follow.
  await page.getByRole('alertdialog', { name: 'The steps' }).waitFor()
  await check('a tour')
  await press('Skip all tours')
  const nine = '00000000-0000-4000-8000-000400000001'
  await open(`/app/play/courses/${nine}/guide/club`, 'Club')
  await page.getByText('Every course at this club').waitFor()
  await check('the club step')
  await open(`/app/play/courses/${nine}/guide/teeCard`, 'Tees & yardages')
  await page.getByRole('button', { name: 'Add a tee' }).waitFor()
  await check('the tee cards')
  // Compared with an empty record, a failure prints every state and element found on the way.
  expect(found).toEqual({})
})
