import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { type StandIn, startStandIn } from '../dev/stand-in/start'
import { buildStandInGame } from '../scripts/stand-in.mjs'
import { newHome, signIn } from './launcher'
import { launcherWithGame } from './launcher-with-game'

const teskLinks = '00000000-0000-4000-8000-000100000001'

/** A player with a window of their own, as they work on the course's map and card. */
async function courseMaker(server: StandIn, game: Record<string, string>, who: string) {
  const launcher = await launcherWithGame(server, game)
  const { page } = launcher
  await signIn(page, who)
  await page.getByRole('navigation').getByText('My Assets').waitFor()
  await openGuide(page)

  const press = (name: string | RegExp) =>
    page
      .getByRole('button', { name, exact: typeof name === 'string' })
      .first()
      .click()
  const draft = page.getByRole('dialog', { name: 'Your draft' })
  const changes = (count: number) =>
    page.getByText(`Your draft: ${count} change${count === 1 ? '' : 's'}, kept`).waitFor()
  const select = async (shape: string) => {
    const search = page.getByPlaceholder('Find: green 7')
    await search.fill(shape)
    await page.getByRole('button', { name: shape, exact: true }).click()
    await page.getByRole('button', { name: shape, exact: true, pressed: true }).waitFor()
    // Keys go to the map.
    await search.blur()
  }
  return {
    ...launcher,
    press,
    draft,
    changes,
    async move(shape: string, key: string) {
      await select(shape)
      await page.keyboard.press(`Shift+${key}`)
    },
    async remove(shape: string) {
      await select(shape)
      await press('Delete')
    },
    async giveStyle(bunker: string, style: string) {
      await select(bunker)
      await page.getByLabel("This bunker's style").focus()
      await page.keyboard.press('ArrowDown')
      await page.getByRole('option', { name: style }).click()
    },
    /** Sends the draft, and waits for what the server says of it. */
    async submit(note = '') {
      if (!(await draft.isVisible())) await press(/^\d+ changes? · Submit$/)
      await draft.getByLabel('What did you change?').fill(note)
      await draft.getByRole('button', { name: /^Submit \d/ }).click()
      await draft.getByText(/^(Submitted|Not submitted:)/).waitFor()
    },
    submitted: (version: number) =>
      draft.getByText(`Submitted: version ${version} of the course.`).waitFor(),
    settle: (thing: string, choice: 'Keep theirs' | 'Use mine') =>
      draft
        .getByRole('listitem')
        .filter({ hasText: thing })
        .getByRole('button', { name: choice })
        .click(),
    openStep: (name: string) =>
      page.getByRole('navigation', { name: 'Steps' }).getByRole('button', { name }).click(),
    close: () => page.keyboard.press('Escape'),
  }
}

type CourseMaker = Awaited<ReturnType<typeof courseMaker>>

async function openGuide(page: Page) {
  await page.evaluate(path => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = path
  }, `/app/play/courses/${teskLinks}/guide/golf`)
  await page.getByPlaceholder('Find: green 7').waitFor()
}

test('two course makers meet on one course, and neither loses a change', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const game = await buildStandInGame(await newHome())
  const [pia, sam] = (await Promise.all(
    ['player@tesk.test', 'player2@tesk.test'].map(who => courseMaker(server, game, who)),
  )) as [CourseMaker, CourseMaker]

  await Promise.all([
    (async () => {
      await pia.move('Green 1', 'ArrowRight')
      await pia.move('Green 2', 'ArrowRight')
      await pia.remove('Bunker 2')
      await pia.giveStyle('Bunker 1', 'Links pot')
      await pia.changes(4)
    })(),
    (async () => {
      await sam.move('Green 1', 'ArrowDown')
      await sam.move('Green 2', 'ArrowDown')
      await sam.move('Bunker 2', 'ArrowDown')
      await sam.move('Green 3', 'ArrowDown')
      await sam.giveStyle('Bunker 1', 'Flashed modern')
      await sam.changes(5)
    })(),
  ])
  await pia.submit('Greens to the right')
  await pia.submitted(2)

  await sam.submit()
  // What is gone keeps its name in the list.
  await sam.draft.getByRole('region', { name: 'Changes' }).getByText('Bunker 2').waitFor()
  // Nothing can be sent of a shape that is gone, so that is asked first.
  await sam.settle('Bunker 2 · now deleted', 'Keep theirs')
  await sam.submit()
  await sam.draft.getByText('Green 1 · now reshaped').waitFor()
  await sam.settle('Green 1', 'Keep theirs')
  await sam.settle('Green 2', 'Use mine')
  await sam.settle('Bunker 1 · now changed', 'Use mine')
  await sam.submit('Greens further down')
  await sam.submitted(3)
  await Promise.all([pia.close(), sam.close()])

  // What one sent, the other finds and takes back.
  await pia.press('History')
  const history = pia.page.getByRole('dialog', { name: 'Course history' })
  await history.getByText('“Greens further down”').waitFor()
  await history.getByRole('button', { name: /^Version 3 · Second Player/ }).click()
  await history
    .getByRole('list', { name: 'Changes to Green 2' })
    .getByRole('button', { name: /^Revert: / })
    .click()
  await pia.press('Revert')
  await history.getByText('1 change reverted, as a new version.').waitFor()
  await pia.close()

  // The same cell and the same pin.
  const changeCardAndPin = async (maker: CourseMaker, par: string, position: string) => {
    const { page } = maker
    await maker.openStep('Scorecard')
    await page.getByLabel('Par, hole 1', { exact: true }).fill(par)
    await maker.openStep('Hole layout')
    await page.getByLabel('Pin 1 position', { exact: true }).focus()
    await page.keyboard.press('ArrowDown')
    await page.getByRole('option', { name: position }).click()
    await maker.changes(2)
  }
  await Promise.all([changeCardAndPin(pia, '5', 'Front'), changeCardAndPin(sam, '3', 'Middle')])
  await pia.submit()
  await pia.submitted(5)
  await sam.submit()
  await sam.settle('Hole 1 par · now 5', 'Use mine')
  await sam.settle('now front', 'Keep theirs')

  // The server takes it, and the answer is lost on its way.
  server.loseAnswers(/\/changesets$/)
  await sam.submit('Shorter than it looks')
  await sam.draft.getByText('Submitted.').waitFor()
  // Once is enough.
  expect(await sam.page.getByText('part of the course now').count()).toBe(0)
  server.loseAnswers(null)
  await Promise.all([pia.close(), sam.close()])
  const first = sam.page.getByRole('region', { name: 'Hole 1' })
  await first.getByText('par 3').waitFor()
  // Theirs, and the pin that was there.
  await first.getByText('Front', { exact: true }).nth(1).waitFor()

  const seen = await Promise.all(
    [pia, sam].map(async ({ page, openStep, press, close, held }) => {
      await page.reload()
      await openStep('Scorecard')
      const par = await page.getByLabel('Par, hole 1', { exact: true }).inputValue()
      await press('History')
      const versions = page.getByRole('list', { name: 'Versions' })
      await versions.getByText('“Shorter than it looks”').waitFor()
      const list = await versions.innerText()
      await close()
      await press('Edit in game')
      await page.getByRole('button', { name: 'Game open' }).waitFor()
      const { shapes, holes, faults } = await held()
      return { par, list, shapes, holes, faults }
    }),
  )
  expect(seen[0]).toEqual(seen[1])
  expect(seen[0]).toMatchObject({ par: '3', faults: [] })
  expect(seen[0]!.list.match(/Version \d/g)).toEqual([6, 5, 4, 3, 2, 1].map(n => `Version ${n}`))
})
