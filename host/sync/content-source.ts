/*
 * Gives a sync its content manifest and the addresses of its blobs, either from a public static
 * feed or from a server that wants a sign-in. Requests for JSON go through `ask`, which limits the
 * wait for an answer, and `requestWithRetry`, which runs the attempt. A refused answer becomes an
 * `HttpStatusError` that carries its status and whether that status may pass. The feed's blob
 * addresses are put together without a request, while the server is asked for its own.
 */
import type { ReleaseChannel } from '../../bridge/build-config'
import { statusWords } from '../../bridge/status-words'
import type { ApiAuth } from '../../bridge/types/sync'
import { apiHeaders } from '../../server/api-headers'
import type { RequestOptions } from '../../server/server-client'
import { toolingEndpoints } from '../../server/tooling'
import {
  type HttpAnswer,
  type HttpRequest,
  httpRequest,
  TransportFailure,
} from '../network/http-request'
import { parseAnswer, refusalText } from '../network/server-answer'
import { signedInClient } from '../network/signed-in-client'
import { feedPointerFileName } from '../state/folders'
import type { ContentManifest } from './content-manifest'
import {
  HttpStatusError,
  isTransientFeedStatus,
  isTransientServerStatus,
  requestWithRetry,
} from './download/retry'

/** Where a sync gets its content from. */
export interface ContentSource {
  fetchManifest(signal?: AbortSignal): Promise<ContentManifest>
  /** The address of each blob, by hash. Addresses may expire, so retries ask again. */
  blobUrls(hashes: string[], signal?: AbortSignal): Promise<Record<string, string>>
}

export type GamePlatformName = 'Windows' | 'Mac' | 'Linux'

export function gamePlatformName(platform: NodeJS.Platform = process.platform): GamePlatformName {
  // Whatever is neither Windows nor macOS counts as Linux, so 'freebsd' gives 'Linux' too.
  if (platform === 'win32') return 'Windows'
  return platform === 'darwin' ? 'Mac' : 'Linux'
}

export type GameFeed = {
  feedUrl: string
  platform: GamePlatformName
  channel: ReleaseChannel
}

/** The game's public feed: a static tree of manifests and blobs. */
export function gameFeedSource({ feedUrl, platform, channel }: GameFeed): ContentSource {
  const base = withoutTrailingSlashes(feedUrl)
  const manifests = `${base}/game-manifests/${platform}`
  return {
    // Takes two requests in order: the channel's pointer names a version, and the version names
    // the manifest. With a feed address that ends in 'feed//', platform 'Mac' and version '7', the
    // second one asks for 'feed/game-manifests/Mac/7.json'.
    async fetchManifest(signal) {
      // Checked here and not when the source is made, so a launcher without a feed can still build
      // one. An address of nothing but slashes ends up empty as well.
      if (!base) {
        throw new Error(
          "This launcher has no game feed configured, so it can't install or update the game.",
        )
      }
      const pointer = await fetchFeedJson<{ version: string } | null>(
        `${manifests}/${feedPointerFileName(channel)}`,
        'game latest pointer',
        signal,
      )
      if (!pointer?.version) throw new Error('game latest pointer: it names no version')
      return fetchFeedJson(`${manifests}/${pointer.version}.json`, 'game manifest', signal)
    },
    async blobUrls(hashes) {
      return Object.fromEntries(hashes.map(hash => [hash, `${base}/game-blobs/${hash}`]))
    },
  }
}

function fetchFeedJson<T>(url: string, label: string, signal?: AbortSignal): Promise<T> {
  const request = async () => {
    const answer = await ask(url, { signal })
    if (!answer.ok) {
      answer.discard()
      const message = `${label} fetch failed (${answer.status}) at ${url}`
      throw new HttpStatusError(message, answer.status, isTransientFeedStatus(answer.status))
    }
    return parseAnswer<T>(await answer.text(), label)
  }
  // Sits outside the retries, so it sees only the error that ended them. Other statuses, cancels
  // and network failures pass through unchanged.
  return requestWithRetry(label, url, request, signal).catch(error => {
    if (!(error instanceof HttpStatusError && isTransientServerStatus(error.status))) throw error
    // The log has the address. A player can only wait.
    throw new Error(statusWords(error.status), { cause: error })
  })
}

/** The editor project, served by the maker's server to signed-in people. */
export function projectToolingSource({ apiBaseUrl, accessToken }: ApiAuth): ContentSource {
  const base = withoutTrailingSlashes(apiBaseUrl)
  const headers = apiHeaders({ apiBaseUrl, accessToken })
  // Made anew for each call, because the label and the signal belong to one call while the address
  // and the headers are shared.
  const server = (label: string, signal?: AbortSignal) =>
    toolingEndpoints(
      signedInClient(<Reply>(path: string, { method, body }: RequestOptions = {}) => {
        const url = base + path
        const request = { method, headers, signal, ...(body && { body: JSON.stringify(body) }) }
        // Reading the body is part of the attempt, so an answer that breaks off halfway fails
        // inside the retry too.
        const read = async () => readServerJson<Reply>(await ask(url, request), label)
        return requestWithRetry(label, url, read, signal)
      }),
    )
  return {
    fetchManifest: signal => server('fetch manifest', signal).latestManifest<ContentManifest>(),
    blobUrls: async (hashes, signal) =>
      (await server('presign blobs', signal).presignBlobs(hashes)).urls,
  }
}

const longestSilenceMs = 30_000

/** `httpRequest`, which on its own waits five minutes for a server that never answers. */
async function ask(url: string, request: HttpRequest): Promise<HttpAnswer> {
  const silence = new AbortController()
  const cause = new Error('the server is silent')
  // The abort reason is a `TransportFailure`, which tells this apart from a cancel by the caller.
  const giveUp = () => silence.abort(new TransportFailure('fetch failed', { cause }))
  const patience = setTimeout(giveUp, longestSilenceMs)
  const signals = request.signal ? [request.signal, silence.signal] : [silence.signal]
  try {
    return await httpRequest(url, { ...request, signal: AbortSignal.any(signals) })
  } finally {
    // Cleared as soon as the request settles, so this limit doesn't cover a body that is read
    // afterwards.
    clearTimeout(patience)
  }
}

async function readServerJson<T>(answer: HttpAnswer, label: string): Promise<T> {
  if (answer.ok) return parseAnswer(await answer.text(), label)
  const message = await refusalText(answer, label)
  throw new HttpStatusError(message, answer.status, isTransientServerStatus(answer.status))
}

function withoutTrailingSlashes(url: string) {
  return url.replace(/\/+$/, '')
}
