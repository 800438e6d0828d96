import { chmod, copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const films = fileURLToPath(new URL('../dev/world-files/made/', import.meta.url))

test('a player opens a club while figures arrive, watches a swing that the game saved, scrolls past their height, types it with a comma and starts a tournament round', async () => {
  const home = await newHome()
  const install = join(home, '.config/tesk-golf-launcher-local/TeskGolf')
  const clips = join(home, '.config/Epic/TeskGolf-Local/Saved/SwingClips/Round 2')
  await mkdir(install, { recursive: true })
  await mkdir(clips, { recursive: true })
  await writeFile(join(install, 'TeskGolf.sh'), '#!/bin/sh\necho "$@" > started\n')
  await chmod(join(install, 'TeskGolf.sh'), 0o755)

  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const feed = `${server.address}/feed`
  // Rounds wait for an update of the game.
  const latest = await fetch(`${feed}/game-manifests/Linux/1.4.0.json`)
  await writeFile(join(install, '.qzmanifest.json'), await latest.text())
  // Of a launcher that noted no folders, and had filled this one.
  await writeFile(join(install, '../settings.json'), '{}')
  const { page, close } = await startLauncher({
    home,
    environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: feed },
  })
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()

  // The first putt of the round, which no camera of the server has seen.
  const shotId = await page.evaluate(async address => {
    const { tokens } = JSON.parse(localStorage.getItem('teskgolf-session')!)
    const reply = await fetch(`${address}/api/rounds/round-2`, {
      headers: { Authorization: `Bearer ${tokens.accessToken}` },
    })
    const { round } = await reply.json()
    return round.shots.find((shot: { isPutt: boolean }) => shot.isPutt).id as string
  }, server.address)
  for (const ending of ['mp4', 'track', 'drawing']) {
    await copyFile(join(films, `swing-dtl.${ending}`), join(clips, `putt.${ending}`))
  }
  const clip = { view: 'Putting', shotId, track: 'putt.track', drawing: 'putt.drawing' }
  await writeFile(join(clips, 'putt.json'), JSON.stringify(clip))

  // An answer that comes late, here while the mouse is down, must not move the row away.
  let answer = () => {}
  const release = new Promise<void>(resolve => {
    answer = resolve
  })
  await page.route('**/api/stats/strokes-gained', async route => {
    await release
    await route.continue()
  })
  await page.goto('https://launcher.localhost/app/stats')
  // It takes its own place above the page.
  await page.getByRole('region', { name: 'Announcement' }).waitFor()
  const club = page.getByRole('button', { name: 'Shots with Driver' })
  await club.hover()
  await page.mouse.down()
  answer()
  await page.getByText(/last \d+ rounds/).waitFor()
  await page.mouse.up()
  expect(await club.getAttribute('aria-expanded')).toBe('true')
  await club.click()

  await page.locator('a[href$="/rounds/round-2"]').first().click()
  await page.getByRole('button', { name: 'Putting' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Tracking', exact: true }).waitFor()
  await dialog.getByRole('button', { name: 'Shapes' }).waitFor()
  const film = dialog.locator('video')
  const shown = () =>
    film.evaluate((video: HTMLVideoElement) => [video.videoWidth > 0, video.currentTime > 0.2])
  await expect.poll(shown).toEqual([true, true])

  const playing = () =>
    film.evaluate((video: HTMLVideoElement) => [video.paused, video.playbackRate])
  await dialog.getByRole('button', { name: '¼×' }).click()
  expect(await playing()).toEqual([false, 0.25])
  const position = dialog.getByRole('slider', { name: 'Position in the clip' })
  await position.focus()
  await page.keyboard.press('Space')
  await expect.poll(playing).toEqual([true, 0.25])
  // The arrows go from one picture of the film to the next.
  await position.fill('0.5')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowLeft')
  expect(Number(await position.inputValue())).toBeCloseTo(0.5 + 1 / 60, 3)

  const isMarked = () =>
    dialog.locator('canvas').evaluate((canvas: HTMLCanvasElement) => {
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
      return data.some(value => value > 0)
    })
  const marks = ['Tracking', 'Plane', 'Shapes'].map(name =>
    dialog.getByRole('button', { name, exact: true }),
  )
  for (const mark of marks) await mark.click()
  expect(await isMarked()).toBe(false)
  for (const mark of marks) {
    await mark.click()
    expect(await isMarked()).toBe(true)
    await mark.click()
  }
  // The focused button takes the space bar for itself.
  await page.keyboard.press('Space')
  expect(await isMarked()).toBe(true)
  expect(await playing()).toEqual([true, 0.25])
  await page.keyboard.press('Escape')

  await page.goto('https://launcher.localhost/app/profile')
  const height = page.getByLabel('Height (cm)')
  await expect.poll(() => height.inputValue()).toBe('172')
  await height.click()
  await page.mouse.wheel(0, 300)
  const isScrolled = () => page.locator('main').evaluate(area => area.scrollTop > 0)
  await expect.poll(isScrolled).toBe(true)
  expect(await height.inputValue()).toBe('172')
  // An English browser drops commas from number fields.
  const fillIn = async (enter: () => Promise<void>) => {
    await height.click()
    await page.keyboard.press('Control+a')
    await enter()
    return height.inputValue()
  }
  expect(await fillIn(() => page.keyboard.type('171,5'))).toBe('171.5')
  await page.evaluate(() => navigator.clipboard.writeText('0,25'))
  expect(await fillIn(() => page.keyboard.press('Control+v'))).toBe('0.25')
  expect(await fillIn(() => page.keyboard.press('Control+z'))).toBe('171.5')

  await page.goto('https://launcher.localhost/app/tournaments')
  const start = page.getByRole('button', { name: /^(Start|Resume) round/ }).first()
  await page.getByText(/^Season standings/).waitFor()
  await page.keyboard.press('End')
  await expect.poll(isScrolled).toBe(true)
  await page.getByRole('link', { name: 'Challenges' }).click()
  await expect.poll(isScrolled).toBe(false)
  await page.goBack()
  await expect.poll(isScrolled).toBe(true)
  await start.click()
  const started = () => readFile(join(install, 'started'), 'utf8').catch(() => '')
  await expect.poll(started).toMatch(/-tgtournament\S*=/i)
  expect(await close()).toBe(0)
})
