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

test('a draft that is published while it is edited is saved as a published challenge', async () => {
  const challenge: AdminChallenge = {
    ...draftChallengeRecord({ ...newChallengeForm(), name: 'Ladder' }, 'range'),
    stations: [newStationDefaults(card, 'longDrive')],
    ...{ id: 'c1', status: 'draft', courseVersionId: null, players: 0 },
  }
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
  const page = await openAt('/', <AdminChallengesPage />, {
    accounts: [testAccount('a', 'admin')],
  })
  await page.shows('Ladder')
  await page.click(page.button('Ladder'))
  await page.click(page.button('Edit'))
  await page.shows('Edit Ladder')
  await page.click(page.button('Publish'))
  await page.shows('Edit Ladder (published)')
  await page.click(page.button('Save'))
  await page.until(() => sent.length > 0, 'the save')
  expect(Object.keys(sent[0]!).sort()).toEqual(
    ['closesAt', 'description', 'icon', 'isPublic', 'name', 'tier', 'verified'].sort(),
  )
  await page.close()
})
