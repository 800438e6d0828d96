/** The content that is installed: a tiny game in two versions, and the editor project. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { FeedServer } from '../feed-server'
import type { RouteGroup } from './routing'

export type GameVersion = '1.3.0' | '1.4.0'

/** Writes down how it was started, one argument a line, and ends as the environment says. */
const script = `#!/bin/sh
file="\${TESKGOLF_STAND_IN_GAME_LOG:-$(dirname "$0")/last-start.txt}"
printf '%s\\n' "$@" > "$file.part" && mv "$file.part" "$file"
exit "\${TESKGOLF_STAND_IN_GAME_EXIT:-0}"
`

const chunkSize = 256 * 1024

/** Of its four chunks only the last differs between versions. */
const gameData = (version: GameVersion) =>
  Buffer.concat(['greens', 'fairways', 'trees', version].map(fill => Buffer.alloc(chunkSize, fill)))

export async function createGameFeed() {
  const feed = new FeedServer()
  for (const version of ['1.3.0', '1.4.0'] as const) {
    await feed.publish({
      version,
      content: {
        'TeskGolf.sh': script,
        'Content/courses.pak': gameData(version),
        'version.txt': version,
      },
      entrypoint: 'TeskGolf.sh',
      modes: { 'TeskGolf.sh': 0o755 },
      chunkSize,
    })
  }

  let blobsLeft = Number.POSITIVE_INFINITY
  let held: (() => void)[] = []

  return {
    /** Makes this the version that launchers of every channel are offered. */
    offer(version: GameVersion) {
      feed.pointTo(version, 'latest')
      feed.pointTo(version, 'dev')
    },
    /** Answers only so many more downloads; the rest wait until this is called again. */
    limitDownloads(count = Number.POSITIVE_INFINITY) {
      blobsLeft = count
      const waiting = held
      held = []
      for (const goOn of waiting) goOn()
    },
    async handle(request: IncomingMessage, response: ServerResponse, path: string) {
      if (path.startsWith('/game-blobs/')) {
        while (blobsLeft <= 0) await new Promise<void>(resolve => held.push(resolve))
        blobsLeft--
      }
      await feed.handle(request, response, path)
    },
  }
}

export async function createProjectFeed() {
  const feed = new FeedServer()
  const manifest = await feed.publish({
    version: '0.9.0',
    content: { 'Plotwright.uproject': '{ "FileVersion": 3 }\n' },
  })
  const routes: RouteGroup = {
    signedIn: {
      'GET /api/tooling/plotwright/manifest/latest': () => manifest,
      'POST /api/tooling/blobs/presign-batch': ({ body, address }) => ({
        urls: Object.fromEntries(
          (body.hashes as string[]).map(hash => [hash, `${address}/project/game-blobs/${hash}`]),
        ),
      }),
    },
  }
  return { feed, routes }
}
