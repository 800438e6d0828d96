/** What administrators work with beside competitions: support, labels, logs and insights. */
import type { RouteGroup, Routes } from './routing'
import { editing, findRow } from './rows'
import type { Row, State } from './state'

type Thread = Row & { status: string; subject: string; messages: Row[]; draft: object | null }
export type SupportState = { threads: Thread[]; templates: Row[]; settings: object }

export const seedSupport = (): SupportState => ({
  settings: { autoReply: false },
  templates: [
    {
      id: 'template-1',
      title: 'Update the driver',
      keywords: ['crash', 'black screen'],
      body: 'Please update your graphics driver and start the game again.',
      kind: null,
    },
  ],
  threads: [
    {
      id: 'thread-1',
      number: 1,
      subject: 'The game shows a black screen',
      status: 'open',
      userId: 'player-2',
      name: 'Second Player',
      email: 'player2@tesk.test',
      source: 'launcher',
      appVersion: '0.1.0',
      platform: 'Linux',
      suggestedTemplateId: 'template-1',
      draft: null,
      messages: [
        {
          id: 'message-1',
          author: 'player',
          authorName: 'Second Player',
          createdAt: '2026-06-14T08:00:00.000Z',
          via: 'launcher',
          automatic: false,
          emailed: false,
          emailError: null,
          body: 'Since yesterday the game stays black after the start.',
          attachments: [],
        },
      ],
    },
  ],
})

const admin = '/api/support/admin'
const statuses = ['open', 'waitingOnPlayer', 'closed']

function detail(state: State, id: string | undefined) {
  const { messages, draft, userId, ...thread } = findRow(state.support.threads, id, 'Thread')
  const account = state.accounts.find(one => one.id === userId)
  return {
    thread,
    messages,
    draft,
    otherThreads: state.support.threads.filter(
      other => other.userId === userId && other.id !== thread.id,
    ),
    user: account && {
      displayName: account.displayName,
      createdAt: '2026-01-05T10:00:00.000Z',
      roundCount: state.rounds.filter(({ ownerId }) => ownerId === account.id).length,
      email: account.email,
      emailVerified: account.isConfirmed,
    },
  }
}

const replyDraft = {
  action: 'reply',
  body: 'Please update your graphics driver and start the game again.',
  template: 'template-1',
}

const supportRoutes: Routes = {
  [`GET ${admin}/summary`]: ({ state }) =>
    Object.fromEntries(
      statuses.map(status => [
        status,
        state.support.threads.filter(thread => thread.status === status).length,
      ]),
    ),
  [`GET ${admin}/threads`]: ({ state, query }) => {
    const { status, q = '', userId } = Object.fromEntries(query)
    const found = state.support.threads.filter(
      thread =>
        (!status || thread.status === status) &&
        (!userId || thread.userId === userId) &&
        thread.subject.toLowerCase().includes(q.toLowerCase()),
    )
    return {
      items: found.map(({ messages, draft, ...thread }) => {
        const last = messages.at(-1)!
        return {
          ...thread,
          userDisplayName: thread.name,
          lastMessageAt: last.createdAt,
          lastMessageAuthor: last.author,
          lastMessagePreview: last.body,
          draftReady: draft !== null,
        }
      }),
    }
  },
  [`GET ${admin}/threads/:id`]: ({ state, params }) => detail(state, params.id),
  [`PATCH ${admin}/threads/:id`]: ({ state, params, body }) => {
    findRow(state.support.threads, params.id, 'Thread').status = body.status
    return detail(state, params.id)
  },
  [`POST ${admin}/threads/:id/replies`]: ({ state, params, body, account }) => {
    const thread = findRow(state.support.threads, params.id, 'Thread') as Thread
    thread.status = body.status
    thread.draft = null
    thread.messages.push({
      id: state.nextId('message'),
      author: 'admin',
      authorName: account.displayName,
      createdAt: new Date().toISOString(),
      via: null,
      automatic: false,
      emailed: true,
      emailError: null,
      body: body.body,
      attachments: [],
    })
    return detail(state, params.id)
  },
  [`POST ${admin}/threads/:id/draft`]: ({ state, params }) => {
    const thread = findRow(state.support.threads, params.id, 'Thread')
    thread.draft = replyDraft
    return replyDraft
  },
  [`GET ${admin}/drafts`]: () => ({ running: false, done: 0, total: 0 }),
  [`POST ${admin}/drafts`]: ({ state, body }) => {
    const waiting = state.support.threads.filter(
      ({ status, draft }) => status === 'open' && (!draft || body?.redraft),
    )
    for (const thread of waiting) thread.draft = replyDraft
    return { queued: waiting.length }
  },
  [`GET ${admin}/settings`]: ({ state }) => state.support.settings,
  [`PATCH ${admin}/settings`]: ({ state, body }) => Object.assign(state.support.settings, body),
  [`GET ${admin}/templates`]: ({ state }) => ({ items: state.support.templates }),
  ...editing(`${admin}/templates`, 'template', state => state.support.templates),
}

const insights = (days: number) => ({
  days,
  summary: {
    dau: 2,
    wau: 3,
    activeInstalls: 3,
    newInstalls: 1,
    signedInInstalls: 2,
    gameSessions: 5,
    medianSessionMinutes: 42,
    crashedSessions: 0,
    launcherInstalls: 3,
    webVisitors: 7,
  },
  daily: [{ day: '2026-06-20', installs: 2, signedIn: 2, sessions: 3 }],
  rounds: {
    playerRounds: 3,
    matches: 3,
    completed: 2,
    abandoned: 0,
    solo: 3,
    hotSeat: 0,
    online: 0,
    avgHolesPlayed: 2.3,
  },
  topCourses: [],
  matches: [],
  launchMonitors: [],
  hardware: { gpus: [], ramBuckets: [], shaderModels: [], upscalers: [], operatingSystems: [] },
  versions: [],
  launcherStartup: [],
  launcherActions: [],
  pages: [{ app: 'desktop', route: '/app/play', views: 12 }],
  acquisition: { daily: [], bySource: [] },
  settings: [],
  performance: { byVersion: [], byCourse: [], byGpu: [], memoryBySetup: [] },
  courseMemory: { byPlatform: [], byCourse: [], byGpu: [] },
})

export const supportGroup: RouteGroup = {
  admin: {
    ...supportRoutes,
    'GET /api/telemetry/insights': ({ query }) => insights(Number(query.get('days') ?? 30)),
    'GET /api/telemetry/logs': ({ query }) => {
      const text = (query.get('text') ?? '').toLowerCase()
      const now = new Date().toISOString()
      const line = { time: now, app: 'launcher', level: 'info', message: 'The launcher started' }
      const lines = [line].filter(({ message }) => message.toLowerCase().includes(text))
      return { lines, start: now, end: now }
    },
    'GET /api/deep-rough-labels': ({ state }) => ({
      labels: state.deepRoughLabels,
      convention: 'v1',
      conventionNote: 'Grass that is never mown counts as deep rough.',
    }),
    'POST /api/deep-rough-labels': ({ state, body }) => {
      const { sourceCourseId, datasetWorld } = body
      const id = String(sourceCourseId)
      if (state.deepRoughLabels.some(label => label.id === id)) return { created: false }
      state.deepRoughLabels.push({
        id,
        courseId: id,
        name: state.courses.find(course => course.id === id)?.name ?? id,
        status: 'draft',
        datasetWorld,
        pieces: 0,
        areaHa: 0,
        confidence: null,
        importedAt: new Date().toISOString(),
        reviewedAt: null,
        reviewedBy: null,
        sourceName: null,
        notes: null,
        thumbnail: null,
      })
      return { created: true }
    },
    'PATCH /api/deep-rough-labels/:id': ({ state, params, body, account }) => {
      const label = findRow(state.deepRoughLabels, params.id, 'Label')
      const isReviewed = body.status === 'reviewed'
      label.status = body.status
      label.reviewedAt = isReviewed ? new Date().toISOString() : null
      label.reviewedBy = isReviewed ? account.displayName : null
      return { label }
    },
  },
}
