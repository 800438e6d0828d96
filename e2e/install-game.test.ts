import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

/** Works a control as a player without a mouse does. */
const pressEnterOn = (place: Locator, name: string) =>
  place.getByRole('button', { name, exact: true }).press('Enter')

test('a player installs the game, cancels, carries on, plays, and updates it later', async () => {
  const server = await startStandIn({ port: 0 })
  server.offerGame('1.3.0')
  const home = await newHome()
  const launcher = await startLauncher({
    home,
    environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
  })
  const { page } = launcher
  const footer = page.getByRole('contentinfo')
  const game = page.getByRole('main')
  try {
    await signIn(page)
    await game.getByRole('heading', { name: 'Tesk Golf' }).waitFor()

    server.limitGameDownloads(1)
    await pressEnterOn(game, 'Install v1.3.0')
    await footer.getByText(/installing… \d+%/).waitFor()
    // Nothing moves any more, and still the new page knows of the install.
    await page.reload()
    await pressEnterOn(game, 'Cancel')
    await page.getByText('Update cancelled').waitFor()
    await footer.getByText('Game not installed').waitFor()

    server.limitGameDownloads()
    await pressEnterOn(footer, 'Install v1.3.0')
    await page.getByText('Game updated to 1.3.0').waitFor()
    await footer.getByText('up to date').waitFor()
    await pressEnterOn(game, 'Play')
    const started = join(home, '.config/tesk-golf-launcher-local/TeskGolf/last-start.txt')
    await expect.poll(() => readFile(started, 'utf8').catch(() => '')).toContain('-tgauthcodes=')

    server.offerGame('1.4.0')
    await pressEnterOn(game, 'Check for updates')
    await game.getByText('Update available: 1.4.0').waitFor()
    expect(await game.getByRole('button', { name: 'Play', exact: true }).isDisabled()).toBe(true)
    await pressEnterOn(game, 'Update')
    await footer.getByText('Game v1.4.0').waitFor()
    await footer.getByText('up to date').waitFor()

    server.setReachable(false)
    await pressEnterOn(footer, 'Check for updates')
    await page.getByText('Some update checks failed').waitFor()
    await expect.poll(() => footer.getByText('up to date').count()).toBe(0)
    server.setReachable(true)
    await pressEnterOn(footer, 'Check for updates')
    await footer.getByText('up to date').waitFor()
  } finally {
    await launcher.close()
    await server.close()
  }
})
