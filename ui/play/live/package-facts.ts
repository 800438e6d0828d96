/** What the page knows of the packages that the running game has of courses. */
import { unzipSync } from 'fflate'
import type { Bridge } from '../../../bridge/operations'
import type { PackageFacts } from '../../../course/live/live-payload'
import { directoryApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'

export type LiveProgress =
  | { phase: 'building'; waitedMs: number; expectedLeftMs: number | null }
  | { phase: 'downloading' }
  | { phase: 'writing' }

export type LiveRequest = { signal?: AbortSignal; onProgress?: (progress: LiveProgress) => void }

const longestWaitMs = 300_000

export function neededBridge(): Bridge {
  const bridge = getBridge()
  if (!bridge) throw new Error('Showing the course in the game needs the desktop app')
  return bridge
}

function readMetadata(zip: Uint8Array): string | null {
  // Unpacks nothing else: a package holds the terrain too.
  const files = unzipSync(zip, { filter: ({ name }) => name === 'metadata.json' })
  const file = files['metadata.json']
  return file ? new TextDecoder().decode(file) : null
}

export async function fetchLivePackage(
  courseId: string,
  { signal, onProgress }: LiveRequest = {},
): Promise<PackageFacts> {
  const bridge = neededBridge()
  const { ready, downloadUrl } = await directoryApi.waitForRuntimePackage(courseId, null, {
    signal,
    timeoutMs: longestWaitMs,
    onWait: (waitedMs, retryAfterSeconds) =>
      onProgress?.({
        phase: 'building',
        waitedMs,
        expectedLeftMs: retryAfterSeconds === null ? null : retryAfterSeconds * 1000,
      }),
  })
  if (!ready || !downloadUrl) throw new Error("This course's package is not ready yet")
  onProgress?.({ phase: 'downloading' })
  const metadata = readMetadata(await bridge.fetchBytes(downloadUrl))
  if (signal?.aborted) throw new DOMException('Cancelled', 'AbortError')
  if (metadata === null) throw new Error('The course package is missing its layout')
  const { course } = JSON.parse(metadata) as { course?: Partial<PackageFacts> }
  if (!course?.projection) {
    throw new Error(
      "This course's package was built before live changes; it updates on its next rebuild",
    )
  }
  return { projection: course.projection }
}

const known = new Map<string, Promise<PackageFacts>>()

/** Asked for once; whoever asks first is told how it goes, and may stop it. */
export function packageFactsOf(courseId: string, request?: LiveRequest): Promise<PackageFacts> {
  const asked = known.get(courseId)
  if (asked) return asked
  const facts = fetchLivePackage(courseId, request)
  known.set(courseId, facts)
  facts.catch(() => {
    // By now others may have asked anew.
    if (known.get(courseId) === facts) known.delete(courseId)
  })
  return facts
}

/** For a course that gets a new package. */
export const forgetPackageFacts = (courseId: string) => void known.delete(courseId)
