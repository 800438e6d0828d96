import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, startLauncher } from './launcher'

/** Works a control as a player without a mouse does. */
async function pressEnterOn(page: Page, name: string) {
  await page.getByRole('button', { name, exact: true }).focus()
  await page.keyboard.press('Enter')
}

test('a player installs the game, cancels, carries on, and updates it later', async () => {
  const server = await startStandIn({ port: 0 })
  server.offerGame('1.3.0')
  const launcher = await startLauncher({
    home: await newHome(),
    environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
  })
  const { page } = launcher
  const footer = page.getByRole('contentinfo')
  try {
    server.limitGameDownloads(1)
    await pressEnterOn(page, 'Install v1.3.0')
    await footer.getByText(/installing… \d+%/).waitFor()
    await page.getByRole('button', { name: 'Cancel' }).click()
    await page.getByText('Update cancelled').waitFor()
    await footer.getByText('Game not installed').waitFor()

    server.limitGameDownloads()
    await pressEnterOn(page, 'Install v1.3.0')
    await page.getByText('Game updated to 1.3.0').waitFor()
    await footer.getByText('up to date').waitFor()

    server.offerGame('1.4.0')
    await pressEnterOn(page, 'Check for updates')
    await pressEnterOn(page, 'Update to v1.4.0')
    await footer.getByText('Game v1.4.0').waitFor()
    await footer.getByText('up to date').waitFor()

    server.setReachable(false)
    await pressEnterOn(page, 'Check for updates')
    await page.getByText('Some update checks failed').waitFor()
    expect(await footer.getByText('up to date').count()).toBe(0)
    server.setReachable(true)
    await pressEnterOn(page, 'Check for updates')
    await footer.getByText('up to date').waitFor()
  } finally {
    await launcher.close()
    await server.close()
  }
})
