/** Writes the draft of a course for the running game, and follows when the game has taken it. */
import type { LivePayload } from '../../../bridge/types/game'
import { buildLivePayload, type LiveDraft, type LiveFiles } from '../../../course/live/live-payload'
import { latestOnlyRunner } from '../../draft/sync/latest-only-runner'
import { type LinkStateStore, messageOf } from './link-state'
import { type LiveRequest, neededBridge, packageFactsOf } from './package-facts'

/**
 * The times the bridge gave to the two layout files. A report from the game answers a write once
 * its own stamps have reached these.
 */
export type Stamps = { layoutStampMs: number; surfacesStampMs: number }

/**
 * What the game was last given; no files while a write is under way or after one that failed, as the
 * game may then have any part of it. It runs one course, and the files of one are many megabytes.
 */
let written: { courseId: string; files: LiveFiles | null } | null = null

/**
 * Another course's record is left alone. Once forgotten, the next write treats the course as never
 * written.
 */
export function forgetWrittenDraft(courseId: string): void {
  if (written?.courseId === courseId) written = null
}

/**
 * Compares the contents, since a rebuilt payload may hold equal bytes in new arrays.
 */
const sameBytes = (a: Uint8Array, b: Uint8Array) => {
  if (a === b) return true
  if (a.length !== b.length) return false
  for (let index = 0; index < a.length; index++) if (a[index] !== b[index]) return false
  return true
}

const samePart = (a: string | Uint8Array | null, b: string | Uint8Array | null) =>
  a === b || (a instanceof Uint8Array && b instanceof Uint8Array && sameBytes(a, b))

/**
 * `satisfies` checks each name against the studio files, but doesn't demand that all are listed: a
 * part left out here would change without being sent.
 */
const studioParts = [
  'ground',
  'shapes',
  'trees',
  'scenery',
  'rocks',
  'imagery',
  'waterEdges',
  'shapeNames',
] as const satisfies (keyof LiveFiles['studio'])[]

/** Null when nothing of the layout is new to the game. */
export async function writeLiveDraft(courseId: string, files: LiveFiles): Promise<Stamps | null> {
  const bridge = neededBridge()
  const known = written?.courseId === courseId ? written : null
  const last = known?.files
  // Cleared before the first wait, so that a write which throws midway leaves no files on record
  // and the next one sends everything again.
  written = { courseId, files: null }
  // Null files mean the game may hold anything, so the studio parts go out even when all are
  // empty, which is how an undone part is taken back. For a course not written before, a missing
  // part counts as null, and a draft without studio parts sends none.
  const isStudioNew =
    known?.files === null ||
    studioParts.some(part => !samePart(last?.studio[part] ?? null, files.studio[part]))
  if (isStudioNew) needed(await bridge.writeRuntimeLiveStudio(courseId, files.studio))
  // Without earlier files the first comparison is already true, so the two after it never read
  // from a missing `last`.
  const isLayoutNew =
    last?.layoutJson !== files.layoutJson ||
    !sameBytes(last.layoutShapes, files.layoutShapes) ||
    !sameBytes(last.layoutSvg, files.layoutSvg)
  if (!isLayoutNew) {
    written = { courseId, files }
    return null
  }
  const layout = needed(await bridge.writeRuntimeLiveLayout(courseId, files.layoutJson))
  const surfaces = needed(
    await bridge.writeRuntimeLiveSurfaces(courseId, files.layoutShapes, files.layoutSvg),
  )
  // Recorded only now that each file has arrived.
  written = { courseId, files }
  return { layoutStampMs: layout.stampMs, surfacesStampMs: surfaces.stampMs }
}

/**
 * Turns a refusal by the bridge into an exception, so that a failed file ends the write before the
 * next one starts.
 */
function needed<Result extends { ok: boolean }>(result: Result): Extract<Result, { ok: true }> {
  if (!result.ok) throw new Error((result as { error?: string }).error ?? 'It could not be written')
  return result as Extract<Result, { ok: true }>
}

export type Applied =
  | { state: 'unreported' | 'waiting' }
  | { state: 'under-way'; phase?: string; tilesDone?: number; tilesTotal?: number }
  | { state: 'done'; doneMs: number; tiles: number; error: string | null }

export async function readGameApplied(
  courseId: string,
  { layoutStampMs, surfacesStampMs }: Stamps,
): Promise<Applied> {
  // A failed read counts as no report, so one hiccup doesn't end the following.
  const report = await neededBridge()
    .getGameApplied(courseId)
    .catch(() => null)
  if (!report) return { state: 'unreported' }
  const { layout, surfaces, progress } = report
  // Later stamps count as well: with 400 awaited, a report stamped 500 already covers that write.
  // A missing stamp counts as 0.
  const isTaken = (part: { stampMs?: number } | undefined, stampMs: number) =>
    part !== undefined && (part.stampMs ?? 0) >= stampMs
  // Both files must have been taken. Until then, progress counts only if it belongs to this write;
  // progress from an earlier one reads as waiting.
  if (!isTaken(surfaces, surfacesStampMs) || !isTaken(layout, layoutStampMs)) {
    if (!isTaken(progress, surfacesStampMs)) return { state: 'waiting' }
    const { phase, tilesDone, tilesTotal } = progress!
    return { state: 'under-way', phase, tilesDone, tilesTotal }
  }
  // The change is done when the slower of the two files is, and an error in either counts, that of
  // the surfaces first.
  return {
    state: 'done',
    doneMs: Math.max(surfaces!.doneMs ?? 0, layout!.doneMs ?? 0),
    tiles: surfaces!.tiles ?? 0,
    error: surfaces!.error || layout!.error || null,
  }
}

const quietMs = 400
const appliedPollMs = 250
const longestSilenceMs = 15_000

/**
 * Each change restarts a short pause, after which the runner writes the newest draft and the
 * game's report is polled until it has an outcome. The link's state is where errors and progress
 * are shown.
 */
export function draftSender(
  courseId: string,
  state: LinkStateStore,
  /** Null while the course is not built. */
  latest: () => LiveDraft | null,
) {
  const { patch, setError } = state
  // Writes that overlap could leave the older draft with the game.
  const runner = latestOnlyRunner()
  let timer: ReturnType<typeof setTimeout> | undefined
  let editedAt: number | null = null
  let isUrgent = false
  let stopFollowing = () => {}

  async function write() {
    if (!state.get().standing) return
    // The time runs from the first edit that this write covers. Clearing `editedAt` lets an edit
    // made during the write start a time of its own.
    const began = editedAt ?? Date.now()
    editedAt = null
    try {
      const facts = await packageFactsOf(courseId)
      // The draft as it is after the wait.
      const draft = latest()
      // The link may have dropped while the package was read, so it is checked again after each
      // wait.
      if (!draft || !state.get().standing) return
      const stamps = await writeLiveDraft(courseId, buildLivePayload(courseId, draft, facts))
      if (!state.get().standing) return
      setError(null)
      // No stamps means the layout was already with the game, and an earlier following goes on
      // undisturbed.
      if (stamps) follow(stamps, began)
    } catch (error) {
      // Stops the polls first, as one still running would put its old state over the error.
      stopFollowing()
      patch({ applied: null })
      setError(messageOf(error))
    }
  }

  function follow(stamps: Stamps, began: number) {
    // Only the newest write is followed.
    stopFollowing()
    let isOver = false
    let next: ReturnType<typeof setTimeout> | undefined
    const since = Date.now()
    patch({ applied: { state: 'applying' } })
    async function look() {
      const report = await readGameApplied(courseId, stamps)
      // Clearing the timer can't call back a read already on its way, so its answer is dropped
      // here.
      if (isOver) return
      if (report.state === 'done') {
        const { error, doneMs, tiles } = report
        patch({
          applied: error
            ? { state: 'refused', error }
            : { state: 'applied', ms: Math.max(0, doneMs - began), tiles },
        })
        return
      }
      // Only a game that reports nothing is given up after 15 seconds; one that is waiting or
      // working is polled on.
      if (report.state === 'unreported' && Date.now() - since >= longestSilenceMs) {
        patch({ applied: null })
        return
      }
      if (report.state === 'under-way') {
        const { state: _state, ...progress } = report
        patch({ applied: { state: 'applying', progress } })
      }
      // The next look is set after the answer, so slow reads never pile up.
      next = setTimeout(look, appliedPollMs)
    }
    void look()
    stopFollowing = () => {
      isOver = true
      clearTimeout(next)
    }
  }

  return {
    /** After each change of the draft. */
    changed() {
      if (!state.get().standing || !latest()) return
      // Keeps the first edit of a burst: edits at 0 and 300 ms are timed from 0.
      editedAt ??= Date.now()
      clearTimeout(timer)
      timer = setTimeout(() => runner.run(write), isUrgent ? 0 : quietMs)
      // The urgency serves one change; the next waits for quiet again.
      isUrgent = false
    },
    /** The next change goes out without a pause. */
    sendNow() {
      isUrgent = true
    },
    /** The files that the game starts with. */
    async prepare(request: LiveRequest): Promise<LivePayload | null> {
      if (!latest()) return null
      const facts = await packageFactsOf(courseId, request)
      request.onProgress?.({ phase: 'writing' })
      const draft = latest()
      if (!draft) return null
      const files = buildLivePayload(courseId, draft, facts)
      // Recorded as given before the game has them, so the caller must start the game with these
      // files. Later writes skip whatever equals them.
      written = { courseId, files }
      return files
    },
    /** The game has closed, or the page is left. */
    stop() {
      clearTimeout(timer)
      stopFollowing()
      editedAt = null
      // With the polls stopped, "applying" would stand forever. An outcome already reached stays
      // visible.
      if (state.get().applied?.state === 'applying') patch({ applied: null })
    },
  }
}
