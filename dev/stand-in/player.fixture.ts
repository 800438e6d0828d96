/** A stand-in server for one test file, with a player who is signed in there. Each test has a new world. */
import { afterAll, beforeEach } from 'vitest'
import type { DraftChange } from '../../course/draft/changes/draft-change'
import { withRows } from '../../course/draft/submit/changeset'
import type { CourseSources } from '../../course/sources/trace/sources-from-rows'
import { startStandIn } from './start'

export async function playerAtStandIn() {
  const server = await startStandIn({ port: 0 })
  afterAll(() => server.close())
  beforeEach(() => server.reset())
  const headers: Record<string, string> = {}

  async function call(path: string, body?: object, more: RequestInit = {}) {
    const init = body && { method: 'POST', body: JSON.stringify(body) }
    const answer = await fetch(server.address + path, { ...init, headers, ...more })
    const reply = answer.status === 204 ? undefined : await answer.json()
    if (!answer.ok) throw new Error(JSON.stringify(reply))
    return reply
  }

  const login = { email: 'player@tesk.test', password: 'teskgolf' }
  const { tokens } = await call('/api/auth/login', login)
  headers.Authorization = `Bearer ${tokens.accessToken}`

  return {
    server,
    headers,
    call,

    /** One version, made from the course as it is now. */
    async submit(
      courseId: string,
      changes: readonly DraftChange[],
      traced: CourseSources | null = null,
    ) {
      const { revision: baseRevision } = await call(`/api/directory/${courseId}/editor/draft`)
      const changeset = { baseRevision, ...withRows(changes, traced) }
      return call(`/api/directory/${courseId}/changesets`, changeset)
    },

    /** Takes back the latest version, or one before it. */
    async putBack(courseId: string, version = 0) {
      const { items } = await call(`/api/course-history/${courseId}`)
      const { changesetId } = items[version]
      return call(`/api/course-history/${courseId}/versions/${changesetId}/put-back`, {})
    },
  }
}
