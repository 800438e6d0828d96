import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { publishedCourseId as courseId } from '../dev/stand-in/world/course/course'
import { signIn } from './launcher'
import { machineWithEditor } from './launcher-with-editor'
import { showAsOnWindows } from './windows-page'

const plugin = `Night_Links_${courseId.slice(0, 8)}`
const guide = '/app/play/courses/00000000-0000-4000-8000-000800000001/guide'

async function machineWithCourse() {
  const machine = await machineWithEditor()
  const course = { courseId, courseName: 'Tesk Links by Night', engineVersion: '5.7' }
  await machine.project.addCourse(plugin, course)
  return machine
}

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).click()

test('a course is exported through a reload, published, converted, and its models come along', async () => {
  const { engine, start } = await machineWithCourse()
  const { page, close } = await start()
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await page.evaluate(address => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = address
  }, `${guide}/unrealExport`)

  await engine.misbehave({ stepMs: 5000 })
  await press(page, 'Export')
  await page.getByText('▸ Cooking + packaging course (UAT)').waitFor()
  await page.reload()
  await page.getByText('Exporting from UE5').waitFor()
  await page.getByText('Export complete').waitFor()
  await engine.misbehave()

  await press(page, 'Next: Publish →')
  const versions = page.getByRole('region', { name: /^Published versions/ }).getByRole('row')
  await expect.poll(() => versions.count()).toBe(3)
  await press(page, 'Publish')
  await page.getByText('Published Tesk Links by Night').waitFor()
  await expect.poll(() => versions.count()).toBe(4)

  await page.getByRole('navigation', { name: 'Steps' }).getByText('Convert').click()
  await page.getByRole('radio', { name: /^Merge into Tesk Links/ }).check()
  await press(page, /^Cut back \d+$/)
  await press(page, 'Merge into Tesk Links')
  await press(page, 'Bring your UE5 assets')
  await page.getByText('2 assets brought; 3 put in your draft').waitFor()
  await press(page, 'Resume bringing your assets')
  await page.getByText('2 assets brought; 0 put in your draft').waitFor()
  await page.getByText('(3 were already there)').waitFor()
  await close()
})

test('an administrator moves a course to a newer engine', async () => {
  const { server, start } = await machineWithCourse()
  const { page, close } = await start()
  await page.evaluate(
    async ({ courseId, plugin, auth }) => {
      const { qz } = globalThis as unknown as { qz: import('../bridge/operations').Bridge }
      await qz.exportCourseViaUe5(plugin, courseId)
      await qz.publishExport(auth, (await qz.listExports(courseId))[0]!.path)
    },
    {
      courseId,
      plugin,
      auth: { apiBaseUrl: server.address, accessToken: 'stand-in-player-1' },
    },
  )
  await showAsOnWindows(page)
  await page.reload()
  await signIn(page, 'admin@tesk.test')
  await page.getByRole('button', { name: 'Ada Admin' }).waitFor()
  await page.evaluate(() => {
    location.href = '/app/admin/upgrades'
  })
  const course = page.getByRole('checkbox', { name: 'Select Tesk Links by Night' })
  await course.check()
  await press(page, 'Rebuild 1 selected')
  await page.getByText('Rebuild done: 1/1 ready for review').waitFor()
  await course.check()
  await press(page, 'Publish 1 reviewed')
  await page.getByText('Publish done: 1/1 published').waitFor()
  await page.getByText('Tesk Links by Night v4').waitFor()
  await close()
})
