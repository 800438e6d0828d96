import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Bridge } from '../bridge/operations'
import { startStandIn } from '../dev/stand-in/start'
import { chooseInAccountMenu, newHome, signIn, startLauncher } from './launcher'

test('two players share a launcher and its game while their server comes and goes', async () => {
  const server = await startStandIn({ port: 0 })
  const home = await newHome()
  const gameLog = join(home, 'game-start.txt')
  const { page, close } = await startLauncher({
    home,
    environment: {
      TESKGOLF_API_URL: server.address,
      GAME_FEED_URL: `${server.address}/feed`,
      TESKGOLF_STAND_IN_GAME_LOG: gameLog,
    },
  })
  const footer = page.getByRole('contentinfo')
  const player = (name: string) => page.getByRole('button', { name })
  const install = footer.getByRole('button', { name: 'Install v1.4.0' })
  // No window is narrower.
  await page.setViewportSize({ width: 500, height: 500 })
  try {
    await install.waitFor()
    server.setReachable(false)
    await signIn(page)
    await page.getByText("The server can't be reached").first().waitFor()
    server.setReachable(true)
    await page.getByRole('button', { name: 'Sign in' }).click()
    await player('Pia Player').waitFor()
    const menuEnd = () =>
      player('Pia Player').evaluate(button => button.getBoundingClientRect().right)
    await expect.poll(menuEnd).toBeLessThan(500)

    await chooseInAccountMenu(page, 'Pia Player', 'Add account')
    await signIn(page, 'player2@tesk.test')
    await player('Second Player').waitFor()
    await chooseInAccountMenu(page, 'Second Player', 'Pia Player')
    await player('Pia Player').waitFor()
    expect(new URL(page.url()).pathname).toBe('/app/play')

    // The server goes in the middle of a download, and the install carries on by itself.
    server.limitGameDownloads(1)
    await install.click()
    const blobs = () => server.requests.filter(({ path }) => path.includes('/game-blobs/')).length
    await expect.poll(blobs).toBeGreaterThan(1)
    server.setReachable(false)
    server.limitGameDownloads()
    await page.waitForTimeout(1500)
    server.setReachable(true)
    await page.getByText('Game updated to 1.4.0').waitFor()

    const launched = await page.evaluate(() =>
      (globalThis as unknown as { qz: Bridge }).qz.launchGame(),
    )
    expect(launched).toEqual({ launched: true })
    const readLog = () => readFile(gameLog, 'utf8').catch(() => '')
    await expect.poll(readLog).toMatch(/^-tgauthcodes=[\w-]+,[\w-]+$/m)
    expect(server.requests.filter(({ path }) => path === '/api/auth/game-handoff')).toHaveLength(2)

    await chooseInAccountMenu(page, 'Pia Player', 'Sign out Pia Player')
    await chooseInAccountMenu(page, 'Second Player', 'Sign out Second Player')
    await page.getByRole('heading', { name: 'Sign in' }).waitFor()
  } finally {
    await close()
    await server.close()
  }
})
