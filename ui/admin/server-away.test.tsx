// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { serverUnreachable } from '../../bridge/server-unreachable'
import { openAt, testAccount } from '../frame/test-app'
import AdminChallengesPage from './admin-challenges-page'
import AdminContentPage from './admin-content-page'
import AdminInsightsPage from './admin-insights-page'
import AdminLogsPage from './admin-logs-page'
import AdminTournamentsPage from './admin-tournaments-page'
import DeepRoughLabelsPage from './deep-rough-labels-page'
import SupportInboxPage from './support-inbox-page'

test.each([
  { page: <AdminTournamentsPage />, what: 'The seasons', none: 'No seasons yet' },
  { page: <AdminChallengesPage />, what: 'The challenges', none: 'No weekly challenges' },
  { page: <AdminContentPage />, what: 'Release notes', none: 'No release notes yet' },
  { page: <SupportInboxPage />, what: 'The conversations', none: 'Nothing needs a reply' },
  { page: <AdminInsightsPage />, what: 'The insights', none: 'Loading' },
  { page: <AdminLogsPage />, what: 'The logs', none: 'Loading' },
  { page: <DeepRoughLabelsPage />, what: 'The labels', none: 'No label courses yet' },
])('$what are told to be unread while the server is away, not to be none', async given => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  const app = await openAt('/?app=game', given.page, { accounts: [testAccount('a', 'admin')] })
  await app.shows(`${given.what} couldn't be loaded. ${serverUnreachable}`)
  expect(app.text()).not.toContain(given.none)
  await app.close()
})
