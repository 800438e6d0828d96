import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startStandIn } from './start'

function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'stand-in-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

/** A server that goes on from what the folder holds, with a player who is signed in. */
async function start(folder: string, from = startStandIn) {
  const { address, keep, close } = await from({ port: 0, folder })
  const headers: Record<string, string> = {}
  async function ask(path: string, body?: object, method = body ? 'POST' : 'GET') {
    const text = body && { body: JSON.stringify(body) }
    const answer = await fetch(`${address}/api${path}`, { method, headers, ...text })
    return answer.status === 204 ? undefined : answer.json()
  }
  const { tokens } = await ask('/auth/login', { email: 'player@tesk.test', password: 'teskgolf' })
  headers.Authorization = `Bearer ${tokens.accessToken}`
  return { ask, keep, end: () => close().then(keep) }
}

const links = '00000000-0000-4000-8000-000100000001'
const look = { op: 'look', field: 'teeMarker', value: 'log' }
const draft = (value: string) => ({ baseRevision: '1', batches: [[{ ...look, value }]] })

const worldOf = (folder: string) => join(folder, 'world')
const filesOf = (folder: string) =>
  readdirSync(worldOf(folder)).filter(name => name !== 'index.json')

test('what players have done is there at the next start', async () => {
  // Meanwhile nobody plays on in the round that is under way.
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const folder = newFolder()
  const { ask, end } = await start(folder)
  const search = '/directory/search?limit=99'
  const { items } = await ask(`${search}&name=millbrook`)
  const courseIds = items.map(({ id }: { id: string }) => id)
  const [survivorId] = courseIds
  const merge = { courseIds, survivorId, nameFrom: survivorId, cardFrom: survivorId }
  await ask('/directory/merges', merge)
  const { courseId } = await ask('/edits/directory/courses', { course: { name: 'Dune End' } })
  await ask(`/directory/${links}/changesets`, { baseRevision: '1', changes: [look] })
  await ask(`/directory/${courseId}/editor/draft`, draft('ball'), 'PUT')
  await ask('/auth/register', { email: 'a@b.c', displayName: 'Ann', password: 'longer-one' })
  await ask('/auth/email/verification/request', { email: 'a@b.c' })
  await ask('/rounds/round-3', undefined, 'DELETE')
  const images = `/directory/${links}/editor/images`
  const { uploadUrl, objectKey } = await ask(images, { fileName: 'hill.png' })
  await fetch(uploadUrl, { method: 'PUT', body: 'a hill' })
  const paths = [
    search,
    `${search}&groupNines=1`,
    '/rounds?limit=99',
    `/course-history/${links}`,
    `/course-history/${survivorId}`,
    ...[links, courseId].flatMap(id =>
      ['editor', 'shapes', 'editor/draft', 'editable-card'].map(part => `/directory/${id}/${part}`),
    ),
  ]
  const before = await Promise.all(paths.map(path => ask(path)))
  await end()

  const next = await start(folder)
  const after = await Promise.all(paths.map(path => next.ask(path)))
  const withoutPort = (value: unknown) =>
    JSON.parse(JSON.stringify(value).replace(/:\d+\/api/g, ''))
  expect(withoutPort(after)).toEqual(withoutPort(before))
  const login = await next.ask('/auth/login', { email: 'a@b.c', password: 'longer-one' })
  expect(login.user.displayName).toBe('Ann')
  const { url } = await next.ask(`${images}?key=${objectKey}`)
  expect(await (await fetch(url)).text()).toBe('a hill')
  // Back among the courses of its club.
  const [{ changesetId }] = (await next.ask(`/course-history/${survivorId}`)).items
  await next.ask(`/course-history/${survivorId}/versions/${changesetId}/put-back`, {})
  expect((await next.ask(`${search}&name=millbrook`)).items).toHaveLength(3)
  await next.end()
})

test('a save of a draft writes the draft alone', async () => {
  const folder = newFolder()
  const { ask, keep, end } = await start(folder)
  for (const value of ['ball', 'log']) {
    await ask(`/directory/${links}/editor/draft`, draft(value), 'PUT')
    keep()
    expect(filesOf(folder)).toEqual([expect.stringContaining('.drafts.')])
  }
  await end()
})

test('whoever entered the open tournament can play on a month later', async () => {
  const folder = newFolder()
  const { ask, end } = await start(folder)
  const entered = async (from: typeof ask) => {
    const { events } = await from('/tournaments/current')
    return events[1].divisions[0]
  }
  const { eventDivisionId } = await entered(ask)
  const { id } = await ask(`/tournaments/event-divisions/${eventDivisionId}/entries`, {})
  await end()

  vi.useFakeTimers({ now: Date.now() + 30 * 86_400_000, toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.resetModules()
  const later = await start(folder, (await import('./start')).startStandIn)
  expect(await entered(later.ask)).toMatchObject({ entry: { entryId: id } })
  await later.end()
})

test('on a full disk the server goes on, and keeps what it had until there is room', async () => {
  const folder = newFolder()
  const { ask, keep, end } = await start(folder)
  const said = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => said.mockRestore())
  const save = (value: string) => ask(`/directory/${links}/editor/draft`, draft(value), 'PUT')
  await save('first')
  keep()
  renameSync(worldOf(folder), `${folder}/away`)
  writeFileSync(worldOf(folder), '')
  await save('second')
  keep()
  expect(said.mock.lastCall?.[0]).toContain('can’t be kept')
  rmSync(worldOf(folder))
  renameSync(`${folder}/away`, worldOf(folder))
  const kept = async () => {
    const next = await start(folder)
    const { draft } = await next.ask(`/directory/${links}/editor/draft`)
    await next.end()
    return draft.batches[0][0].value
  }
  expect(await kept()).toBe('first')
  await end()
  expect(await kept()).toBe('second')
})

test('a course of an earlier version gets what is new; one that can’t be read is named, and stays', async () => {
  const folder = newFolder()
  const { ask, end } = await start(folder)
  const add = async (name: string) =>
    (await ask('/edits/directory/courses', { course: { name } })).courseId
  const [old, odd] = [await add('Old Dunes'), await add('Odd Dunes')]
  await end()
  const rewrite = (id: string, change: (course: Record<string, unknown>) => void) => {
    const name = filesOf(folder).find(one => one.includes(id) && !one.includes('.drafts.'))!
    const file = join(worldOf(folder), name)
    const course = deserialize(readFileSync(file))
    change(course)
    writeFileSync(file, serialize(course))
    return file
  }
  rewrite(old, course => {
    delete course.formerTees
    delete (course.terrain as Record<string, unknown>).datasets
  })
  const file = rewrite(odd, course => {
    course.holes = 'none'
  })

  const said = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => said.mockRestore())
  const next = await start(folder)
  const { items } = await next.ask('/directory/search?name=dunes')
  expect(items.map(({ name }: { name: string }) => name)).toEqual(['Old Dunes'])
  expect((await next.ask(`/directory/${old}/elevation`)).groups.length).toBeGreaterThan(0)
  expect(said.mock.calls.join()).toContain('Odd Dunes')
  await next.ask(`/directory/${links}/editor/draft`, draft('ball'), 'PUT')
  await next.end()
  expect(readFileSync(file)).toBeTruthy()
})
