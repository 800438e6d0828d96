/** The stand-in server's own routes, called in process. Each play has its own copy of the courses. */
import { courseMapRoutes } from '../dev/stand-in/courses/course-map'
import { courseRecordRoutes } from '../dev/stand-in/courses/course-record'
import { directoryRoutes } from '../dev/stand-in/courses/directory'
import { mapLayerRoutes } from '../dev/stand-in/courses/map-layers'
import { Reply } from '../dev/stand-in/refusal'
import { createRouter } from '../dev/stand-in/routing'
import { type State, seedState } from '../dev/stand-in/state'
import { proposalRoutes } from '../dev/stand-in/submits/proposals'
import { revertRoutes } from '../dev/stand-in/submits/reverts'
import { submitRoutes } from '../dev/stand-in/submits/submits'
import { courseHistoryEndpoints } from '../server/course-history'
import { directoryEndpoints, holeLayoutAddress } from '../server/directory'
import { editsEndpoints } from '../server/edits'
import { mapLayersEndpoints } from '../server/map-layers'
import { type RequestOptions, serverClient } from '../server/server-client'
import type { DirectoryHoleLayout } from '../server/types/directory-course'

const findRoute = createRouter([
  courseMapRoutes,
  courseRecordRoutes,
  directoryRoutes,
  submitRoutes,
  mapLayerRoutes,
  revertRoutes,
  proposalRoutes,
])

const world = seedState()

/** As it goes over the line. */
const sent = <Value>(value: Value): Value =>
  value === undefined ? value : JSON.parse(JSON.stringify(value))

export type Server = ReturnType<typeof startServer>
/** The server as one player reaches it. */
export type Line = ReturnType<Server['as']>

export function startServer(courses: State['courses']) {
  const state: State = Object.create(world, {
    courses: { value: structuredClone(courses), writable: true },
  })

  /** What was read since the last change of anything. */
  const answers = new Map<string, Promise<unknown>>()
  let changedAt = 0

  function as(name: 'player' | 'player2' | 'admin') {
    const account = world.accounts.find(({ email }) => email === `${name}@tesk.test`)!
    async function ask(address: string, { method = 'GET', body, publishId }: RequestOptions) {
      const { pathname, searchParams } = new URL(address, 'http://stand-in')
      const route = findRoute(method, pathname)
      if (!route) throw new Error(`The plays' server has no route for ${method} ${pathname}`)
      const answer = await route.answer({
        state,
        account,
        params: route.params,
        query: searchParams,
        body: sent(body),
        address: 'http://stand-in',
        announceBuild() {},
        header: name => (name === 'x-course-publish' ? publishId : undefined),
      })
      return sent(answer instanceof Reply ? answer.body : answer)
    }
    function request(address: string, options: RequestOptions = {}) {
      // Drafts are each player's own, and change nothing of the course.
      if (address.endsWith('/draft')) return ask(address, options)
      if ((options.method ?? 'GET') !== 'GET') {
        answers.clear()
        changedAt = Date.now()
        return ask(address, options)
      }
      if (!answers.has(address)) answers.set(address, ask(address, options))
      return answers.get(address)!
    }
    const send = request as <Answer>(address: string, options?: RequestOptions) => Promise<Answer>
    const client = serverClient({
      authedRequest: send,
      publicRequest: send,
      optionalAuthRequest: send,
    })
    return {
      ...directoryEndpoints(client),
      ...editsEndpoints(client),
      ...mapLayersEndpoints(client),
      history: courseHistoryEndpoints(client),
      holeLayout: (courseId: string) => send<DirectoryHoleLayout>(holeLayoutAddress(courseId)),
    }
  }
  return { state, as, changedAt: () => changedAt }
}
