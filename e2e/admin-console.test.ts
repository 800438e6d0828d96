import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { chooseInAccountMenu, newHome, signIn, startLauncher } from './launcher'

/**
 * Searches only the navigation, since a page can have links of the same name, as Insights has for
 * Logs.
 */
const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Admin pages' }).getByRole('link', { name }).click()

/**
 * The arrow key opens the list. Its options are looked up in the whole page and not inside the
 * field, so only one list may be open at a time.
 */
const choose = async (page: Page, field: string, option: string) => {
  await page.getByLabel(field, { exact: true }).press('ArrowDown')
  await page.getByRole('option', { name: option, exact: true }).click()
}

const dayMs = 86_400_000
const weekMs = 7 * dayMs

test('an administrator’s morning, and what a player sees of it', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  // Each launcher gets a home of its own, so the administrator and the player stay signed in side
  // by side.
  const openLauncher = async (email: string) => {
    const home = await newHome()
    const environment = {
      TESKGOLF_API_URL: server.address,
      GAME_FEED_URL: `${server.address}/feed`,
    }
    const { page } = await startLauncher({ home, environment })
    await signIn(page, email)
    return page
  }
  const page = await openLauncher('admin@tesk.test')
  await chooseInAccountMenu(page, 'Ada Admin', 'Admin')

  await tab(page, 'Support')
  const reply = page.getByRole('form', { name: 'Reply' }).getByLabel('Reply', { exact: true })
  // The heading names the conversation on show, and its change is the sign that the next one has
  // come up.
  const subject = page
    .getByRole('region', { name: 'Conversation' })
    .getByRole('heading', { level: 2 })
  const sendAndNext = page.getByRole('button', { name: 'Send and next' })
  await subject.getByText('The game shows a black screen').waitFor()
  // The suggested reply still holds a placeholder in braces, and sending has to be refused until
  // it is filled in.
  await page.getByRole('button', { name: /^Use suggested/ }).click()
  await sendAndNext.click()
  await page.getByText('Fill in {graphics card} first.').waitFor()
  // What has to be filled in is selected.
  await page.keyboard.type('graphics card')
  // Anchored at both ends and without braces in between: the typed words replaced the placeholder,
  // and no other is left.
  expect(await reply.inputValue()).toMatch(/^Hi Second,[^{}]*your graphics card,[^{}]*$/)
  const answered = new Set<string>()
  // The first round sends the suggested reply completed above; the other two write their own.
  for (let count = 0; count < 3; count++) {
    answered.add(await subject.innerText())
    if (count > 0) await reply.fill('Thank you, we are on it.')
    await sendAndNext.click()
    // A set keeps the order of adding, so its last member is the subject just answered. Going on
    // before it changes would answer the same conversation twice, and the count of 3 below would
    // fail.
    await expect.poll(() => subject.innerText()).not.toBe([...answered].at(-1))
    // The field has the focus again after each answer, so that the next can be typed without the
    // mouse.
    expect(await reply.evaluate(field => field === document.activeElement)).toBe(true)
  }
  expect(answered.size).toBe(3)

  await tab(page, 'Logs')
  // Looked up afresh at each use, so it follows every change of the filters.
  const lines = page.getByRole('table', { name: 'Log lines' }).getByRole('row')
  await choose(page, 'Window', 'Last 7 days')
  await choose(page, 'Level', 'Errors only')
  await choose(page, 'App', 'Game')
  // The filters first narrow the lines down to one crash, and its button then limits them to that
  // session. Widening app and level again must show the session from the launcher's start to the
  // crash.
  await lines.filter({ hasText: 'Out of video memory' }).last().getByTitle('This session').click()
  await choose(page, 'App', 'All apps')
  await choose(page, 'Level', 'All levels')
  await lines.first().getByText('The launcher started').waitFor()
  await lines.last().getByText('Out of video memory').waitFor()

  await tab(page, 'Insights')
  // The tab in the navigation is a link of that name too, so the second one is taken. It has to
  // arrive with the id already filled in.
  await page.getByRole('link', { name: 'Logs' }).nth(1).click()
  await lines.first().waitFor()
  expect(await page.getByLabel('Id', { exact: true }).inputValue()).not.toBe('')

  await tab(page, 'Release notes')
  const notes = page.getByRole('list', { name: 'Release notes' })
  await page.getByLabel('Version *').fill('v2.0')
  for (const title of ['Evening light', 'Longer shadows']) {
    await page.getByLabel('Title *').fill(title)
    // Enter saves the note. Its title is awaited in the list before the form is used for the next.
    await page.keyboard.press('Enter')
    await notes.getByText(title).waitFor()
  }
  await notes
    .getByRole('listitem')
    .filter({ hasText: 'Evening light' })
    .getByRole('button', { name: 'Edit' })
    .click()
  await notes.getByLabel('Released at').fill('2026-05-12')
  await notes.getByRole('button', { name: 'Save' }).click()
  await notes.getByText('· May 12, 2026').first().waitFor()
  const announcement = 'Version 2.0 is out: update before the Heath Week starts.'
  await page.getByLabel('Message *').fill(announcement)
  await page.getByRole('button', { name: 'Publish', exact: true }).click()
  await page.getByRole('listitem').filter({ hasText: announcement }).waitFor()

  await tab(page, 'Tournaments')
  await page.getByLabel("Name — our own, never the Tour's").fill('Heath Week')
  const week = page.getByLabel('Week starting (Monday, UTC)')
  // One week before the date the form suggests. A date without a time is read as UTC, so adding
  // and taking away whole days cannot slip at a change to summer time.
  const thisMonday = new Date(Date.parse(await week.inputValue()) - weekMs)
  // Two days on is a Wednesday, which the field has to refuse, as a tournament week starts on a
  // Monday.
  await week.fill(new Date(thisMonday.getTime() + 2 * dayMs).toISOString().slice(0, 10))
  expect(await week.evaluate(field => (field as HTMLInputElement).validity.valid)).toBe(false)
  await week.fill(thisMonday.toISOString().slice(0, 10))
  const venue = page.getByLabel('Venue (directory course)')
  await venue.fill('Great Heath')
  await page.getByRole('list', { name: 'Courses found' }).getByRole('button').first().waitFor()
  // Enter picks from the courses found, so one has to be listed before it is pressed.
  await venue.press('Enter')
  await page.getByRole('button', { name: 'Add draft' }).click()
  await page.getByRole('button', { name: 'Heath Week' }).click()
  const publish = page.getByRole('button', { name: 'Publish', exact: true })
  await publish.click()
  // Publishing ends either in a build or in an alert; waiting for whichever comes first tells
  // whether to press again.
  await page
    .getByText(/· build /)
    .or(page.getByRole('alert'))
    .first()
    .waitFor()
  // The first try may only start the build of the course.
  if (await publish.isVisible()) await publish.click()
  await page.getByText(/· build /).waitFor()
  await page.getByText('No entries yet.').first().waitFor()
  expect(await page.getByRole('button', { name: 'Finalize' }).isDisabled()).toBe(true)

  // One entry is taken out by mistake and put back, then the right one goes.
  const dayAndMonth = { month: 'short', day: 'numeric', timeZone: 'UTC' } as const
  // Gives a label such as "May 4". The lookahead below keeps "May 1" from also matching "May 11".
  const thisWeek = thisMonday.toLocaleDateString('en-US', dayAndMonth)
  await page
    .getByRole('row')
    .filter({ hasText: new RegExp(`${thisWeek}(?!\\d)`) })
    .getByRole('button', { name: /^(?!.*Auto-putt).* Classic/ })
    .click()
  // The boards of the other divisions may arrive before it.
  const firstDivision = page
    .getByRole('heading', { name: / tee$/ })
    .first()
    .locator('xpath=ancestor::section[1]')
  // Finds rows by the button they offer: DQ on entries still in the running, Reinstate on those
  // taken out. A row therefore moves from one group to the other when it is disqualified.
  const entryOf = (action: string) =>
    firstDivision.getByRole('button', { name: action }).locator('xpath=ancestor::tr[1]')
  const player = async (index: number) =>
    (await entryOf('DQ').nth(index).getByRole('rowheader').innerText()).trim()
  // Both names are read before anything changes, as the places shift with the first
  // disqualification.
  const [leader, second] = [await player(0), await player(1)]
  const disqualify = async (name: string) => {
    await entryOf('DQ')
      .filter({ hasText: name })
      .first()
      .getByRole('button', { name: 'DQ' })
      .click()
    await page.getByLabel('Reason').fill('Played from the wrong tee')
    await page.keyboard.press('Enter')
    await entryOf('Reinstate').filter({ hasText: name }).getByText('Disqualified').waitFor()
  }
  await disqualify(leader)
  // Works without naming a row because just one entry is out at this point; with two, Playwright
  // would refuse the ambiguous button. Hence the second player goes only afterwards.
  await page.getByRole('button', { name: 'Reinstate' }).click()
  // Polled, since the board needs a moment to put the entry back in first place.
  await expect.poll(() => player(0)).toBe(leader)
  await disqualify(second)

  await tab(page, 'Challenges')
  const challenge = page.getByRole('form', { name: 'Challenge' })
  const shots = challenge.getByLabel('Shots')
  const addDraft = challenge.getByRole('button', { name: 'Add draft' })
  await challenge.getByLabel('Name').fill('Long Way Home')
  await challenge.getByLabel('Opens (UTC)').fill(thisMonday.toISOString().slice(0, 10))
  await challenge.getByRole('button', { name: 'Built-in facility' }).click()
  await challenge.getByLabel('Facility').press('ArrowDown')
  await page.getByRole('option').first().click()
  await challenge.getByLabel('Type').press('ArrowDown')
  await page.getByRole('option', { name: 'Distance Ladder' }).click()
  await challenge.getByRole('button', { name: 'Add station' }).click()
  // The field itself has to turn down 51. With 0 the draft is made, and its station is listed with
  // 1 shot.
  await shots.fill('51')
  await addDraft.click()
  expect(await shots.evaluate(field => (field as HTMLInputElement).validity.valid)).toBe(false)
  await shots.fill('0')
  await addDraft.click()
  await page.getByRole('button', { name: 'Long Way Home' }).click()
  await page.getByText('1. Range 150 yd → 150 yd · 1 shot').waitFor()
  // The same locator as for the tournament: it is resolved again and now finds the button of the
  // challenge.
  await publish.click()
  await page.getByRole('button', { name: 'Finalize' }).waitFor()

  // Opened only now, when everything is published, so the player's launcher loads it from the
  // start.
  const theirs = await openLauncher('player2@tesk.test')
  await theirs.getByLabel('Announcement').getByText(announcement).waitFor()
  await theirs.getByRole('button', { name: 'Release notes' }).click()
  await theirs.getByRole('dialog').getByText('Longer shadows').waitFor()
  await theirs.keyboard.press('Escape')
  await theirs.getByRole('link', { name: 'Challenges' }).click()
  await theirs.getByText('Long Way Home').waitFor()
  await theirs.getByRole('link', { name: 'Tournaments' }).click()
  await theirs.getByRole('heading', { name: 'Heath Week' }).waitFor()
  await theirs.getByRole('button', { name: 'Leaderboard' }).first().click()
  const board = theirs.getByRole('table', { name: 'Leaderboard' }).getByRole('row')
  // Row 0 holds the headings, so the reinstated leader has to be in the first row below them.
  await board.nth(1).getByText(leader).waitFor()
  // A count does not wait. It proves something only because the leader's row has been seen, as an
  // empty board would also give 0.
  expect(await board.filter({ hasText: second }).count()).toBe(0)
  await theirs.getByText('Season standings — Tour').waitFor()
  await theirs
    .getByRole('row', { name: /Theo Brandt/ })
    .last()
    .waitFor()
})
