import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { publishedCourseId as courseId } from '../dev/stand-in/world/course/course'
import { chooseInAccountMenu, signIn } from './launcher'
import { machineWithEditor } from './launcher-with-editor'
import { showAsOnWindows } from './windows-page'

const plugin = `Night_Links_${courseId.slice(0, 8)}`
const name = 'Tesk Links by Night'

const press = (page: Page, button: string | RegExp) =>
  page.getByRole('button', { name: button, exact: true }).click()

async function openCourse(page: Page) {
  await page.getByRole('link', { name: 'Plotwright' }).click()
  // The page before has a search, too, and stays until this one is there.
  await page.getByRole('link', { name: 'Open in Greenloft' }).first().waitFor()
  await page.getByRole('searchbox').fill(name)
  await page
    .getByRole('listitem')
    .filter({ hasText: name })
    .getByRole('link', { name: 'Open in Greenloft' })
    .click()
}

test('a course of the editor project goes out to players, to a newer engine and into the studio', async () => {
  const { server, engine, project, start } = await machineWithEditor()
  await project.addCourse(plugin, { courseId, courseName: name, engineVersion: '5.7' })
  const { page, close } = await start()
  await showAsOnWindows(page)
  await page.reload()
  await signIn(page)
  await openCourse(page)
  await press(page, 'Skip all tours')
  const step = (label: string) =>
    page.getByRole('navigation', { name: 'Steps' }).getByText(label, { exact: true }).click()

  // The cook finds a fault in the course, which its maker mends in the editor.
  const text = 'M_Fairway needs the texture T_Grass, which is missing'
  await engine.misbehave({ ue_export_course: { at: 'cook', how: 'fail', text } })
  await step('Export')
  await press(page, 'Export')
  await page.getByRole('heading', { name: 'Export failed' }).waitFor()
  await page.getByRole('main').getByRole('alert').getByText(text).waitFor()

  await engine.misbehave({ waitsAt: 'cook' })
  await press(page, 'Export')
  // Until then the steps of the failed one are in sight.
  await page.getByText('Exporting from UE5').waitFor()
  await page.getByText('▸ Cooking + packaging course (UAT)').waitFor()
  await page.reload()
  await page.getByText('Exporting from UE5').waitFor()
  await engine.misbehave()
  await page.getByText('Export complete').waitFor()

  // The line goes dead in the middle of the upload; what was live before stays so.
  await press(page, 'Next: Publish →')
  const versions = page.getByRole('region', { name: /^Published versions/ }).getByRole('row')
  await expect.poll(() => versions.count()).toBe(3)
  server.delayWrites(/^\/api\/files\/uploads/, 600_000)
  await press(page, 'Publish')
  await expect.poll(() => server.requests.some(({ method }) => method === 'PUT')).toBe(true)
  await page.reload()
  await page.getByText('Uploading Windows').waitFor()
  server.setReachable(false)
  await page.getByText("The server can't be reached. Check your connection.").waitFor()
  server.setReachable(true)
  server.delayWrites(/^$/, 0)
  await press(page, 'Publish')
  await page.getByText(`Published ${name}`).waitFor()
  await expect.poll(() => versions.count()).toBe(4)
  await versions.last().getByText('UE 5.7').waitFor()

  await chooseInAccountMenu(page, 'Pia Player', 'Add account')
  await signIn(page, 'admin@tesk.test')
  await chooseInAccountMenu(page, 'Ada Admin', 'Admin')
  const course = page.getByRole('checkbox', { name: `Select ${name}` })
  await course.check()
  await press(page, 'Rebuild 1 selected')
  await page.getByText('Rebuild done: 1/1 ready for review').waitFor()
  // Until the courses have been looked at again, the last choice stands.
  await expect.poll(() => course.isChecked()).toBe(false)
  await course.check()
  await press(page, 'Publish 1 reviewed')
  await page.getByText('Publish done: 1/1 published').waitFor()
  await page.getByText(`${name} v4`).waitFor()
  await page.getByText('up to date · 5.8').waitFor()

  await chooseInAccountMenu(page, 'Ada Admin', 'Pia Player')
  await openCourse(page)
  await step('Publish')
  await versions.last().getByText('UE 5.8').waitFor()
  await step('Convert')
  await page.getByRole('radio', { name: /^Merge into Tesk Links/ }).check()
  await press(page, /^Cut back \d+$/)
  await press(page, 'Merge into Tesk Links')
  await press(page, 'Bring your UE5 assets')
  await page.getByText('2 assets brought; 3 put in your draft').waitFor()
  await press(page, 'Resume bringing your assets')
  await page.getByText('2 assets brought; 0 put in your draft').waitFor()
  await page.getByText('(3 were already there)').waitFor()

  await press(page, 'Open the runtime course')
  await press(page, '2 changes · Submit')
  await page.getByText('3 placed where they stood').waitFor()
  await press(page, 'Submit 2 changes')
  await page.getByText('Submitted: version 2 of the course.').waitFor()
  await close()
})
