// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { AdminChallenge, ChallengeCourseCard } from '../../../server/types/challenges'
import { openAt, testAccount } from '../../frame/test-app'
import AdminChallengesPage from '../admin-challenges-page'
import { draftChallengeRecord, newChallengeForm } from './challenge-form'
import { newStationDefaults } from './stations'

const card: ChallengeCourseCard = {
  kind: 'builtin',
  title: 'Range',
  currentBuildId: null,
  holes: [],
}

const ladder = (): AdminChallenge => ({
  ...draftChallengeRecord({ ...newChallengeForm(), name: 'Ladder' }, 'range'),
  stations: [newStationDefaults(card, 'longDrive')],
  ...{ id: 'c1', status: 'draft', courseVersionId: null, players: 0 },
})

async function editLadder() {
  const page = await openAt('/', <AdminChallengesPage />, {
    accounts: [testAccount('a', 'admin')],
  })
  await page.shows('Ladder')
  await page.click(page.button('Ladder'))
  await page.click(page.button('Edit'))
  await page.shows('Edit Ladder')
  return page
}

test('a draft that is published while it is edited is saved as a published challenge', async () => {
  const challenge = ladder()
  const sent: object[] = []
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit = {}) => {
    if (address.endsWith('/publish')) challenge.status = 'published'
    if (method === 'PUT') sent.push(JSON.parse(String(body)))
    if (address.endsWith('/card')) return Response.json(card)
    if (address.includes('/leaderboard')) {
      return Response.json({ total: 0, final: false, entries: [], viewerEntry: null })
    }
    return Response.json({ challenges: [challenge], facilities: [], runs: [] })
  })
  const page = await editLadder()
  await page.click(page.button('Publish'))
  await page.shows('Edit Ladder (published)')
  await page.click(page.button('Save'))
  await page.until(() => sent.length > 0, 'the save')
  expect(Object.keys(sent[0]!).sort()).toEqual(
    ['closesAt', 'description', 'icon', 'isPublic', 'name', 'tier', 'verified'].sort(),
  )
  await page.close()
})

test('what was changed in a draft that a colleague deletes becomes a new draft', async () => {
  let challenges = [ladder()]
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit = {}) => {
    if (method === 'PUT') return Response.json({ error: { message: 'Gone' } }, { status: 404 })
    if (method === 'POST') challenges = [{ ...ladder(), ...JSON.parse(String(body)), id: 'c2' }]
    if (address.endsWith('/card')) return Response.json(card)
    return Response.json({ challenges, facilities: [] })
  })
  const page = await editLadder()
  const name = page.find('[placeholder="Pebble Beach 7th"]') as HTMLInputElement
  await page.type(name, 'Tall ladder')
  challenges = []
  await page.click(page.button('Save'))
  await page.shows('New challenge (draft)')
  await page.until(() => !page.button('Add draft').disabled, 'the end of the save')
  await page.click(page.button('Add draft'))
  await page.shows('Give it a name first')
  expect(challenges.map(({ name }) => name)).toEqual(['Tall ladder'])
  await page.close()
})

test('what is typed during a save stays, and can be saved next', async () => {
  const challenge = ladder()
  let answer = () => {}
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit = {}) => {
    if (method === 'PUT') await new Promise<void>(resolve => (answer = resolve))
    if (address.endsWith('/card')) return Response.json(card)
    return Response.json({ challenges: [challenge], facilities: [] })
  })
  const page = await editLadder()
  await page.click(page.button('Save'))
  const name = page.find('[placeholder="Pebble Beach 7th"]') as HTMLInputElement
  await page.type(name, 'Tall ladder')
  answer()
  await page.until(() => !page.button('Save').disabled, 'the end of the save')
  expect(name.value).toBe('Tall ladder')
  await page.click(page.button('Save'))
  answer()
  await page.shows('New challenge (draft)')
  await page.close()
})

/** Keeps what is saved, and what a colleague sets there. */
function serverWithLadder() {
  const server = { challenge: ladder() }
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit = {}) => {
    if (method === 'PUT') server.challenge = { ...server.challenge, ...JSON.parse(String(body)) }
    if (address.endsWith('/card')) return Response.json(card)
    return Response.json({ challenges: [server.challenge], facilities: [] })
  })
  return server
}

test('what a colleague changes of a draft meanwhile stays when another part of it is saved', async () => {
  const server = serverWithLadder()
  const page = await editLadder()
  await page.type(page.find('[placeholder="Pebble Beach 7th"]'), 'Tall ladder')
  const stations = [...server.challenge.stations, newStationDefaults(card, 'longDrive')]
  server.challenge = { ...server.challenge, stations, greenStimp: 12 }
  await page.click(page.button('Save'))
  await page.shows('New challenge (draft)')
  expect(server.challenge).toMatchObject({
    name: 'Tall ladder',
    greenStimp: 12,
    stations: { length: 2 },
  })
  await page.close()
})

test('stations go with the course that they were set for, when a colleague picks another meanwhile', async () => {
  const server = serverWithLadder()
  const page = await editLadder()
  await page.until(() => document.querySelector('[max="50"]') !== null, 'the stations')
  await page.type(page.find('[max="50"]'), '7')
  server.challenge = { ...server.challenge, courseId: 'heath', type: 'longDrive', greenStimp: 12 }
  await page.click(page.button('Save'))
  await page.shows('New challenge (draft)')
  const { courseId, type } = ladder()
  expect(server.challenge).toMatchObject({
    courseId,
    type,
    greenStimp: 12,
    stations: [{ attempts: 7 }],
  })
  await page.close()
})

test('a draft that a colleague has published meanwhile is not deleted', async () => {
  let challenge = ladder()
  const methods: string[] = []
  vi.stubGlobal('fetch', async (address: string, { method = 'GET' }: RequestInit = {}) => {
    methods.push(method)
    if (address.endsWith('/card')) return Response.json(card)
    if (address.includes('/leaderboard')) {
      return Response.json({ total: 0, final: false, entries: [], viewerEntry: null })
    }
    return Response.json({ challenges: [challenge], facilities: [], runs: [] })
  })
  const page = await editLadder()
  challenge = { ...challenge, status: 'published' }
  await page.click(page.button('Delete'))
  await page.shows('A colleague has published it meanwhile.')
  await page.shows('Edit Ladder (published)')
  expect(methods).not.toContain('DELETE')
  await page.close()
})
