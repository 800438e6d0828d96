// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { useUnheardJobEnds } from './use-unheard-job-ends'

function Shell() {
  useUnheardJobEnds()
  return null
}

test('a player is told how their jobs ended before the page was loaded, and of no others', async () => {
  const ended = { hasEnded: true, news: [] }
  const page = await openAt('/', <Shell />, {
    accounts: [testAccount('p')],
    platform: 'linux',
    answers: {
      listHostJobs: () => [
        { ...ended, id: 1, kind: 'duplicate', account: 'other' },
        { ...ended, id: 2, kind: 'export', account: 'p', subject: 'Pine_Hill' },
      ],
      joinHostJob: () => ({ ok: true }),
    },
  })
  await page.shows('Exported Pine_Hill — ready to publish')
  const joined = page.fake.calls.filter(({ name }) => name === 'joinHostJob')
  expect(joined.map(({ args }) => args)).toEqual([[2]])
  await page.close()
})
