/** Opens a course in the running game's editor, and follows whether the game has it open. */
import type { GameEditSession, LivePayload } from '../../../bridge/types/game'
import { failureText } from '../../frame/failure-text'
import { isLoginRefused, retryAfterSignIn } from '../../frame/password-needed'
import type { LinkStateStore } from './link-state'
import {
  failOpening,
  loadingText,
  newOpening,
  type OpeningStep,
  preparationNews,
  runStep,
  type StepNews,
} from './opening-progress'
import { type LiveRequest, neededBridge } from './package-facts'

const watchMs = 1000

type Attempt = {
  startedAt: number
  cancel: AbortController
  launched: boolean
  /** The game has begun to load the course. */
  isLoading: boolean
}

type Opening = {
  courseId: string
  state: LinkStateStore
  /** The draft for the game to begin with; null to open without. */
  prepare(request: LiveRequest): Promise<LivePayload | null>
  /** Before the draft is prepared anew. */
  forget(): void
  /** `ours` when it was opened from here. */
  onStanding(ours: boolean): void
  /** The game no longer has the course open. */
  onClosed(session: GameEditSession): void
}

export function gameOpening({ courseId, state, prepare, forget, onStanding, onClosed }: Opening) {
  const { patch, setError } = state
  let attempt: Attempt | null = null

  function run(key: OpeningStep['key'], step: string, news?: StepNews) {
    const { progress } = state.get()
    patch({ step, progress: progress && runStep(progress, key, Date.now(), news) })
  }

  function fail(error: string, errorDetail = error) {
    attempt = null
    const { progress } = state.get()
    patch({
      opening: false,
      step: null,
      error,
      errorDetail,
      progress: progress && failOpening(progress, Date.now(), error, errorDetail),
    })
  }

  const askGame = () =>
    neededBridge()
      .getGameEditSession(courseId)
      .catch((): GameEditSession => ({ state: null }))

  async function open() {
    if (attempt) return
    const own: Attempt = {
      startedAt: Date.now(),
      cancel: new AbortController(),
      launched: false,
      isLoading: false,
    }
    attempt = own
    const isOver = () => attempt !== own
    const { signal } = own.cancel
    patch({
      opening: true,
      error: null,
      errorDetail: null,
      step: "Building the course's package…",
      progress: newOpening(own.startedAt),
    })
    try {
      const bridge = neededBridge()
      const session = await askGame()
      if (isOver()) return
      // Another player may have the course open there, and still needs what would be forgotten.
      applySession(session)
      if (isOver()) return
      forget()
      const request: LiveRequest = {
        signal,
        onProgress(progress) {
          if (isOver()) return
          const { key, text, news } = preparationNews(progress)
          run(key, text, news)
        },
      }
      const live = await retryAfterSignIn(() => prepare(request)).catch(error => {
        // The game would open signed out.
        if (isLoginRefused(error)) throw error
        // The game opens the course without the draft; the next change says what is wrong.
        if (!signal.aborted) console.warn('The draft could not be written for the game:', error)
        return null
      })
      if (isOver()) return
      run('start', 'Starting the game…')
      const { launched, error } = await bridge.launchGame({
        directoryCourseId: courseId,
        editMode: true,
        viewOnly: true,
        ...(live && { live }),
      })
      if (isOver()) return
      if (!launched) return fail(error || couldNotOpen)
      own.launched = true
      run('wait', waiting, { detail: 'Waiting for the game to start' })
    } catch (error) {
      if (!isOver()) fail(failureText(error, couldNotOpen))
    }
  }

  function cancel() {
    attempt?.cancel.abort()
    attempt = null
    patch({ opening: false, step: null, progress: null })
  }

  function applySession(session: GameEditSession) {
    const standing = session.state === 'ready'
    const wasStanding = state.get().standing
    if (wasStanding && !standing && !attempt) setError(null)
    if (standing) {
      const ours = attempt?.launched ?? false
      attempt = null
      patch({ standing, opening: false, step: null, progress: null })
      if (!wasStanding) onStanding(ours)
      return
    }
    patch({ standing })
    if (wasStanding) onClosed(session)
    if (session.state === 'failed') {
      if (!attempt) patch({ opening: false, step: null })
      else if (attempt.startedAt <= (session.writtenAtMs ?? 0)) {
        fail(session.reason || 'The game could not open the course')
      }
    } else if (!attempt) {
      const isLoading = session.state === 'loading'
      patch({ opening: isLoading, step: isLoading ? loadingText(session) : null })
    } else if (attempt.launched) followAttempt(attempt, session)
  }

  function followAttempt(own: Attempt, session: GameEditSession) {
    const { process } = session
    if (process && !process.running) {
      const code = process.exitCode ? ` (exit code ${process.exitCode})` : ''
      fail(`${closedBefore}${code}`)
    } else if (session.state === 'loading') {
      own.isLoading = true
      const text = loadingText(session)
      run('wait', text, { detail: text, percent: session.percent ?? null })
    } else if (own.isLoading && !process) fail(closedBefore)
    else if (!own.isLoading) patch({ step: waiting })
  }

  return {
    open,
    cancel,
    dismiss() {
      if (state.get().progress?.error) patch({ progress: null })
    },
    /** Until the returned function is called. */
    watch() {
      let isOver = false
      let timer: ReturnType<typeof setTimeout> | undefined
      async function look() {
        const asked = attempt
        const wasLaunched = asked?.launched
        const session = await askGame()
        if (isOver) return
        // Otherwise it may tell of the game that ran before.
        if (attempt === asked && asked?.launched === wasLaunched) applySession(session)
        timer = setTimeout(look, watchMs)
      }
      void look()
      return () => {
        isOver = true
        clearTimeout(timer)
        cancel()
        // Whatever is still under way then ends by itself.
        patch({ standing: false })
      }
    },
  }
}

const couldNotOpen = 'Could not open the game'
const closedBefore = 'The game closed before the course was open'
const waiting = 'Waiting for the game to start…'
