import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Bridge } from '../bridge/operations'
import { publishedCourseId as courseId } from '../dev/stand-in/world/course/course'
import { machineWithEditor } from './launcher-with-editor'

const plugin = `Pine_Hill_${courseId.slice(0, 8)}`

test('a launcher killed while it upgrades a course loses nothing of the player’s', async () => {
  const { server, engine, project, start } = await machineWithEditor()
  const tree = join(project.folder, 'Plugins', plugin, 'Content', 'tree.uasset')
  const addCourse = (content: string) =>
    project.addCourse(
      plugin,
      { courseId, courseName: 'Pine Hill' },
      { 'Content/tree.uasset': content },
    )
  const given = {
    courseId,
    plugin,
    auth: { apiBaseUrl: server.address, accessToken: 'stand-in-player-1' },
  }

  await addCourse('published')
  const first = await start()
  const published = await first.page.evaluate(async ({ courseId, plugin, auth }) => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    const lines: string[] = []
    const stop = qz.onUe5Progress(({ message }) => message && lines.push(message))
    const exported = await qz.exportCourseViaUe5(plugin, courseId)
    stop()
    const [zip] = await qz.listExports(courseId)
    return { exported, lines, published: await qz.publishExport(auth, zip!.path) }
  }, given)
  expect(published).toMatchObject({
    exported: { ok: true },
    lines: [expect.any(String), expect.any(String), `Exported ${plugin}.zip`],
    published: { courseTitle: 'Pine Hill', platforms: ['Windows', 'Linux'] },
  })

  await addCourse('my own work')
  await engine.misbehave({ ue_duplicate_course: { at: 'copy', how: 'hang' } })
  await first.page.evaluate(({ courseId, auth }) => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    qz.recookRun(auth, [courseId]).catch(() => {})
  }, given)
  await expect.poll(engine.hangingProcesses).toHaveLength(2)
  expect(await readFile(tree, 'utf8')).toBe('published')
  first.process.kill('SIGKILL')
  await first.ended
  for (const pid of await engine.hangingProcesses()) process.kill(pid, 'SIGKILL')

  await engine.misbehave()
  const second = await start()
  await expect.poll(() => readFile(tree, 'utf8')).toBe('my own work')
  const { versions, outcomes } = await second.page.evaluate(async ({ courseId, auth }) => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    const { versions } = await qz.listCourseVersions(courseId)
    return { versions, outcomes: (await qz.recookRun(auth, [courseId])).outcomes }
  }, given)
  expect(versions.map(version => version.plugin)).toEqual([plugin])
  expect(outcomes).toMatchObject([{ ok: true, plugin: `${plugin}_v2`, asNewVersion: true }])
  expect(await readFile(tree, 'utf8')).toBe('my own work')
  await second.close()
})
