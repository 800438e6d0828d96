/**
 * The server that stands in for the maker's API during development and in tests. What either has to do is
 * told in `docs/server.md`.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setImmediate, setTimeout } from 'node:timers/promises'
import { accountOfToken, authRoutes } from './auth'
import { BuildEvents } from './build-events'
import { assetRoutes } from './built/assets'
import { conversionRoutes } from './built/conversion'
import { courseUploadRoutes } from './built/course-uploads'
import { publishedCourseRoutes } from './built/published-courses'
import { worldImageryRoutes } from './courses/aerial-pictures'
import { courseMapRoutes } from './courses/course-map'
import { courseRecordRoutes } from './courses/course-record'
import { deepRoughLabelRoutes } from './courses/deep-rough-labels'
import { directoryRoutes } from './courses/directory'
import { groundCanvasRoutes } from './courses/ground-canvas'
import { layoutPictureRoutes } from './courses/layout-picture'
import { mapLayerRoutes } from './courses/map-layers'
import { measurementRoutes } from './courses/measurements'
import { osmRoutes } from './courses/osm'
import { placeRoutes } from './courses/places'
import { segmentRoutes } from './courses/segment'
import { terrainRoutes } from './courses/terrain'
import { terrainBuildRoutes, tilesOfDataset } from './courses/terrain-builds'
import { surveyRoutes } from './courses/terrain-surveys'
import { developmentEnvironment, terrainToolRoutes } from './courses/terrain-tools'
import { tracingImageryRoutes } from './courses/tracing-imagery'
import { worldFileRoutes } from './courses/world-files'
import { createGameFeed, createProjectFeed, type GameVersion } from './game-feed'
import { type KeptState, openKeptState } from './kept-state'
import { newsRoutes } from './news'
import { challengeRoutes } from './play/challenges'
import { roundRoutes } from './play/rounds'
import { statsRoutes } from './play/stats'
import { tournamentRoutes } from './play/tournaments'
import { Refusal, Reply } from './refusal'
import { createRouter, type Match, type SignedInCall } from './routing'
import { type State, seedState } from './state'
import { mergeRoutes } from './submits/merges'
import { proposalRoutes } from './submits/proposals'
import { revertRoutes } from './submits/reverts'
import { submitRoutes } from './submits/submits'
import { supportRoutes } from './support'
import { telemetryRoutes } from './telemetry'
import { uploadRoutes } from './uploads'

type LoggedRequest = {
  method: string
  /** With its query string. */
  path: string
  body: unknown
}

export type StandIn = Awaited<ReturnType<typeof startStandIn>>

const groups = [
  assetRoutes,
  authRoutes,
  challengeRoutes,
  conversionRoutes,
  courseMapRoutes,
  courseRecordRoutes,
  courseUploadRoutes,
  deepRoughLabelRoutes,
  directoryRoutes,
  submitRoutes,
  groundCanvasRoutes,
  layoutPictureRoutes,
  mapLayerRoutes,
  mergeRoutes,
  newsRoutes,
  osmRoutes,
  placeRoutes,
  proposalRoutes,
  publishedCourseRoutes,
  revertRoutes,
  roundRoutes,
  segmentRoutes,
  statsRoutes,
  supportRoutes,
  telemetryRoutes,
  measurementRoutes,
  surveyRoutes,
  terrainBuildRoutes,
  terrainRoutes,
  terrainToolRoutes,
  tournamentRoutes,
  tracingImageryRoutes,
  uploadRoutes,
  worldImageryRoutes,
  worldFileRoutes,
]

/** Without a folder, it forgets everything when it ends. */
export async function startStandIn({
  port,
  folder,
}: {
  port: number
  folder?: string | undefined
}) {
  // Made when the first request needs it: the world takes longer than the server to start.
  let seeded: State | undefined
  let kept: KeptState | undefined
  const world = () => {
    kept ??= folder ? openKeptState(folder) : undefined
    seeded ??= kept?.state ?? seedState()
    return seeded
  }
  let isReachable = true
  let slow: { path: RegExp; ms: number } | null = null
  let unheard: RegExp | null = null
  /** Answers whose connection broke, by what was posted: browsers send it again by themselves. */
  const untold = new Map<string, unknown>()
  const requests: LoggedRequest[] = []
  const builds = new BuildEvents()
  const game = await createGameFeed()
  game.offer('1.4.0')
  const project = await createProjectFeed()
  const findRoute = createRouter([...groups, project.routes])

  const server = createServer(async (request, response) => {
    if (!isReachable) {
      request.socket.destroy()
      return
    }
    allowPages(request, response)
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end()
      return
    }
    try {
      await answer(request, response)
    } catch (error) {
      sendFailure(response, error)
    }
  })

  // After five seconds Node would drop a connection, perhaps as the next request sets out on it.
  server.keepAliveTimeout = 0

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { method = 'GET', url = '/' } = request
    const { pathname, searchParams } = new URL(url, 'http://stand-in')
    const [, feed, path] = /^\/(feed|project)(\/.+)$/.exec(pathname) ?? []
    const body = path ? undefined : await readBody(request)
    requests.push({ method, path: url, body: body instanceof Uint8Array ? undefined : body })
    // Somebody may work with this server all day.
    if (requests.length > 1000) requests.shift()
    if (path) {
      await (feed === 'feed' ? game : project.feed).handle(request, response, path)
      return
    }
    if (method === 'GET' && pathname === '/api/directory/builds/events') {
      builds.stream(response, searchParams.get('courses') ?? '')
      return
    }

    const match = findRoute(method, pathname)
    if (!match) {
      console.error(`The stand-in server has no answer to ${method} ${url}`)
      throw new Refusal(404, `No such endpoint: ${method} ${pathname}`, 'unknown_endpoint')
    }
    const call = {
      state: world(),
      body,
      params: match.params,
      query: searchParams,
      // Routes open to everyone are typed to expect that nobody is signed in.
      account: allowedAccount(request, match)!,
      address: address(),
      announceBuild: (courseId: string) => builds.announce(courseId),
      header: (name: string) => request.headers[name]?.toString(),
    }
    if (slow?.path.test(pathname) && method !== 'GET') await setTimeout(slow.ms)
    const posted = textOfPost(request, body)
    const result = untold.has(posted) ? untold.get(posted) : await answerOf(match, call, method)
    untold.delete(posted)
    if (method !== 'GET') kept?.changed()
    if (unheard?.test(pathname) && method !== 'GET') request.socket.destroy()
    if (!request.socket.destroyed) {
      send(response, result instanceof Reply ? result : new Reply(200, result))
    } else if (posted) untold.set(posted, result)
  }

  const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  function allowedAccount(request: IncomingMessage, { access }: Match) {
    const { method, headers } = request
    const account = accountOfToken(world(), headers.authorization)
    // Whoever sends a login wants to read what it opens.
    const isStranger = method !== 'GET' || headers.authorization === undefined
    if (!account && !(access === 'everyone' && isStranger)) {
      throw new Refusal(401, 'This login is no longer valid', 'invalid_token')
    }
    if (access === 'admin' && account?.role !== 'admin') {
      throw new Refusal(403, 'Only administrators may do this', 'forbidden')
    }
    return account
  }

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })

  return {
    address: address(),
    /** Makes the world before anybody asks for it, part by part so that requests get between. */
    async prepare() {
      for (const part of Object.keys(world())) {
        await setImmediate()
        Reflect.get(world(), part)
      }
    },
    /** What a launcher is started with to use this server. */
    environment: developmentEnvironment(address()),
    onFirstRequest: (listener: () => void) => void server.once('request', listener),
    /** What was asked since the start or the last reset: the latest, and without files. */
    requests,
    reset() {
      seeded = undefined
      requests.length = 0
      isReachable = true
      slow = null
      unheard = null
      untold.clear()
      game.offer('1.4.0')
      game.limitDownloads()
    },
    /** The terrain tiles that launchers have uploaded, survey by survey. */
    terrainTiles: (datasetKey: string) => tilesOfDataset(world(), datasetKey),
    /** The game's version in the feed; offer the older one first to show an update. */
    offerGame(version: GameVersion) {
      game.offer(version)
    },
    /** Answers only so many more downloads of game files, for tests that stop one half-way. */
    limitGameDownloads(count?: number) {
      game.limitDownloads(count)
    },
    /** The player has to sign in again. */
    expireLogin(email: string) {
      world().accounts.find(account => account.email === email)!.expiredLogins++
    },
    /** As the game does when a player's round ends: here it is one of the season's. */
    finishRound(email: string) {
      const { accounts, rounds } = world()
      const { id: ownerId } = accounts.find(account => account.email === email)!
      const played = rounds.find(({ completedAt, clips }) => completedAt && clips.length > 0)!
      rounds.push({ ...played, id: `${played.id}-of-${ownerId}`, ownerId })
    },
    /** Courses that are being made ready stay so until they are let go. */
    holdMaps(on: boolean) {
      for (const course of world().courses) course.mapPolls = on ? Number.NEGATIVE_INFINITY : 1
    },
    /** Takes its time over changes sent to such paths, a draft's saves for instance. */
    delayWrites(path: RegExp, ms: number) {
      slow = { path, ms }
    },
    /** Makes the changes sent to such paths, but the connection breaks before it says so. */
    loseAnswers(path: RegExp | null) {
      unheard = path
    },
    /** Off, every connection breaks, as if the server had gone. */
    setReachable(on: boolean) {
      isReachable = on
      if (!on) server.closeAllConnections()
    },
    /** Writes down what was changed last. */
    keep: () => kept?.save(),
    close() {
      return new Promise<void>(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      })
    },
  }
}

/** Empty for all that may be done twice. */
const textOfPost = ({ method, url, headers }: IncomingMessage, body: unknown) =>
  method === 'POST' && !(body instanceof Uint8Array)
    ? JSON.stringify([headers.authorization, url, body])
    : ''

async function answerOf({ answer }: Match, call: SignedInCall, method: string): Promise<unknown> {
  try {
    return await answer(call)
  } catch (error) {
    // Routes read what they need of the body, and fail so when there is none.
    const hasRecord = typeof call.body === 'object' && call.body !== null
    if (method === 'GET' || hasRecord || !(error instanceof TypeError)) throw error
    throw new Refusal(400, 'The request needs a JSON record as its body', 'bad_request')
  }
}

const pageOrigin = /^(https:\/\/launcher\.localhost|http:\/\/(localhost|127\.0\.0\.1)(:\d+)?)$/

function allowPages(request: IncomingMessage, response: ServerResponse) {
  const { origin } = request.headers
  if (!origin || !pageOrigin.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Vary', 'Origin')
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
  response.setHeader(
    'Access-Control-Allow-Headers',
    'Authorization, Content-Type, Range, X-Course-Publish, ngrok-skip-browser-warning',
  )
  // Otherwise the page cannot read how long to wait.
  response.setHeader('Access-Control-Expose-Headers', 'Retry-After')
}

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  const bytes = Buffer.concat(chunks)
  if (bytes.length === 0) return undefined
  const isFile = request.headers['content-type'] === 'application/octet-stream'
  if (isFile || request.url?.startsWith('/api/files/')) return bytes
  try {
    return JSON.parse(bytes.toString())
  } catch {
    throw new Refusal(400, 'The body is no JSON', 'bad_request')
  }
}

function send(response: ServerResponse, { status, body, headers }: Reply) {
  if (body === undefined) {
    response.writeHead(204, headers).end()
    return
  }
  if (body instanceof Uint8Array) {
    // Told also to those who only ask for the size.
    const file = { 'Content-Type': 'application/octet-stream', 'Content-Length': body.length }
    response.writeHead(status, { ...file, ...headers }).end(body)
    return
  }
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers })
  response.end(JSON.stringify(body))
}

function sendFailure(response: ServerResponse, error: unknown) {
  if (response.headersSent) {
    response.destroy()
    return
  }
  const refusal =
    error instanceof Refusal ? error : new Refusal(500, String(error), 'stand_in_failed')
  if (refusal !== error) console.error(error)
  const { status, message, code, details } = refusal
  send(response, new Reply(status, { error: { message, code, details } }))
}
