import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

test('a new player registers, finds a course, plays it and looks back at the round', async () => {
  const server = await startStandIn({ port: 0 })
  const home = await newHome()
  const launcher = await startLauncher({
    home,
    environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
  })
  const { page } = launcher
  const email = 'nora@tesk.test'
  const main = page.getByRole('main')
  const started = join(home, '.config/tesk-golf-launcher-local/TeskGolf/last-start.txt')
  const lastStart = () => readFile(started, 'utf8').catch(() => '')
  try {
    await page.getByRole('link', { name: 'Register' }).click()
    await page.getByLabel('Display name').fill('Nora New')
    await signIn(page, email)
    await page.getByRole('button', { name: 'Resend confirmation email' }).click()
    await page.getByText('A new confirmation email is on its way.').waitFor()
    await page.getByRole('link', { name: 'Go to sign in' }).click()
    await signIn(page, email)
    await main.getByRole('button', { name: /^Install v/ }).click()
    await page.getByText(/^Game updated to/).waitFor()

    await main.getByRole('searchbox').click()
    await page.keyboard.type('great')
    await main.getByRole('button', { name: /^Great Heath Golf Club/ }).click()
    const course = page.getByRole('dialog')
    await course.getByRole('button', { name: 'Play', exact: true }).click()
    await course.getByText('The game opens on this course').waitFor()
    await expect.poll(lastStart).toContain('-tgdirectory=')

    // A club's nines are played in pairs.
    await page.keyboard.press('Escape')
    await main.getByRole('searchbox').fill('two rivers')
    await main.getByRole('button', { name: /^Two Rivers Golf Club/ }).click()
    await course.getByRole('heading', { name: /East Nine \/ North Nine/ }).waitFor()
    await course.getByRole('button', { name: 'Play', exact: true }).click()
    await course.getByText('The game opens on this course').waitFor()
    await expect.poll(lastStart).toContain('-tgdirectoryback=')
    await page.keyboard.press('Escape')

    server.finishRound(email)
    await page.getByRole('button', { name: 'Nora New' }).click()
    await page.getByRole('menuitem', { name: 'Stats' }).click()
    await main.getByRole('row', { name: 'Great Heath' }).getByRole('link').first().click()
    await main.getByText('Hole-by-Hole').waitFor()
    await main
      .getByText(/^Tempo \d/)
      .first()
      .waitFor()

    await page.evaluate(() => history.go(-2))
    await main.getByRole('button', { name: /^Two Rivers Golf Club/ }).waitFor()
    expect(await main.getByRole('searchbox').inputValue()).toBe('two rivers')

    // A round that is played signed out counts for nobody.
    await main.getByRole('searchbox').fill('')
    await main.getByRole('button', { name: /^Great Heath Golf Club/ }).waitFor()
    server.expireLogin(email)
    await main.getByRole('button', { name: 'Play', exact: true }).click()
    const question = page.getByRole('dialog', { name: 'Your session expired' })
    await question.getByRole('button', { name: 'Not now' }).click()
    await main.getByRole('button', { name: 'Play', exact: true }).click()
    await question.getByLabel('Password').fill('teskgolf')
    await page.keyboard.press('Enter')
    await expect.poll(lastStart).not.toContain('-tgdirectory=')
    expect(await lastStart()).toContain('-tgauthcodes=')
  } finally {
    await launcher.close()
    await server.close()
  }
})
