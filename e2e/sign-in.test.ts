import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

/** The processes that work in this home: the host's browser and its helpers. */
const processesOf = (home: string) =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.includes(home))

test('a player signs in, is still signed in after a restart, and closing ends everything', async () => {
  const server = await startStandIn({ port: 0 })
  const home = await newHome()
  const environment = { TESKGOLF_API_URL: server.address }
  try {
    const first = await startLauncher({ home, environment })
    await first.page.getByLabel('Email').fill('player@tesk.test')
    await first.page.getByLabel('Password').fill('wrong')
    await first.page.keyboard.press('Enter')
    await first.page.getByText('Wrong email or password').waitFor()
    await first.page.getByLabel('Password').fill('teskgolf')
    await first.page.keyboard.press('Enter')
    await first.page.getByRole('link', { name: 'Tournaments' }).waitFor()
    expect(new URL(first.page.url()).pathname).toBe('/app/play')
    expect(processesOf(home)).not.toEqual([])
    expect(await first.close()).toBe(0)
    await expect.poll(() => processesOf(home)).toEqual([])

    const second = await startLauncher({ home, environment })
    await second.page.getByRole('button', { name: 'Pia Player' }).waitFor()
    expect(new URL(second.page.url()).pathname).toBe('/app/play')
    expect(await second.close()).toBe(0)
    await expect.poll(() => processesOf(home)).toEqual([])
  } finally {
    await server.close()
  }
})

test('a player whose login expires gives the password above the page, which goes on', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  const devTools = await page.context().newCDPSession(page)
  // On a slow computer, the menu is open before the page behind it has come.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 10 })
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).click()
  await page.getByText('Great Heath').first().waitFor()
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await page.getByRole('menuitem', { name: 'Profile' }).click()
  const name = page.getByLabel('Display Name')
  await name.fill('Pia Putter')
  await page.getByText('yds (').first().waitFor()
  server.expireLogin('player@tesk.test')

  const question = page.getByRole('dialog', { name: 'Your session expired' })
  const save = page.getByRole('button', { name: 'Save Profile' })
  await save.click()
  await question.getByRole('button', { name: 'Not now' }).click()
  await page.getByRole('button', { name: 'Sign in again' }).click()
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await save.click()
  await question.waitFor()
  await page.keyboard.type('wrong')
  await page.keyboard.press('Enter')
  await question.getByText('Wrong email or password').waitFor()
  await question.getByLabel('Password').fill('teskgolf')
  await page.keyboard.press('Enter')
  await page.getByText('Profile updated').waitFor()
  expect(await name.inputValue()).toBe('Pia Putter')
  await page.getByRole('button', { name: /^Pia Putter/ }).waitFor()
})
