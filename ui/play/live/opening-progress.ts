/** The steps by which a course opens in the game, and the words for where they stand. */
import type { GameEditSession } from '../../../bridge/types/game'
import type { LiveProgress } from './package-facts'

export type OpeningStep = {
  key: 'build' | 'download' | 'write' | 'start' | 'wait'
  label: string
  status: 'waiting' | 'running' | 'done' | 'failed'
  percent: number | null
  detail: string | null
  startedAt: number | null
  endedAt: number | null
}

export type OpeningProgress = {
  startedAt: number
  steps: OpeningStep[]
  error: string | null
  errorDetail: string | null
}

const labels = {
  build: "Building the course's package",
  download: 'Downloading the package',
  write: 'Writing the draft for the game',
  start: 'Starting the game',
  wait: 'Opening the course in the game',
} as const

export const stepStatusWords = {
  waiting: 'Waiting',
  running: 'Under way',
  done: 'Done',
  failed: 'Failed',
} as const

export type StepNews = { percent?: number | null; detail?: string | null }

export function newOpening(now: number): OpeningProgress {
  const keys = Object.keys(labels) as OpeningStep['key'][]
  const steps = keys.map(
    (key): OpeningStep => ({
      key,
      label: labels[key],
      status: 'waiting',
      percent: null,
      detail: null,
      startedAt: null,
      endedAt: null,
    }),
  )
  const opening = { startedAt: now, steps, error: null, errorDetail: null }
  return runStep(opening, 'build', now, { detail: 'Asking the server for it' })
}

/** The steps before it are done by now. */
export function runStep(
  opening: OpeningProgress,
  key: OpeningStep['key'],
  now: number,
  { percent = null, detail = null }: StepNews = {},
): OpeningProgress {
  const running = opening.steps.findIndex(step => step.key === key)
  const steps = opening.steps.map((step, index): OpeningStep => {
    if (index > running || (index < running && step.status === 'done')) return step
    const startedAt = step.startedAt ?? now
    if (index === running) return { ...step, status: 'running', startedAt, percent, detail }
    const full = step.percent === null ? null : 100
    return { ...step, status: 'done', startedAt, endedAt: now, percent: full, detail: null }
  })
  return { ...opening, steps }
}

export function failOpening(
  opening: OpeningProgress,
  now: number,
  error: string,
  errorDetail: string,
): OpeningProgress {
  const failed =
    opening.steps.find(({ status }) => status === 'running') ??
    opening.steps.find(({ status }) => status === 'waiting')
  const steps = opening.steps.map(step =>
    step === failed
      ? { ...step, status: 'failed' as const, startedAt: step.startedAt ?? now, endedAt: now }
      : step,
  )
  return { ...opening, steps, error, errorDetail }
}

const mostBuildPercent = 95

/** How a report of the opening's preparation shows: the step it belongs to and a short text. */
export function preparationNews(progress: LiveProgress): {
  key: OpeningStep['key']
  text: string
  news: StepNews
} {
  switch (progress.phase) {
    case 'building': {
      const { waitedMs, expectedLeftMs: leftMs } = progress
      const totalMs = waitedMs + (leftMs ?? 0)
      const isKnown = leftMs !== null && totalMs > 0
      const percent = isKnown
        ? Math.min(mostBuildPercent, Math.round((100 * waitedMs) / totalMs))
        : null
      const left = leftMs === null ? '' : `, ${timeLeftText(leftMs)}`
      return {
        key: 'build',
        text: "Building the course's package…",
        news: { percent, detail: `The server is building it${left}` },
      }
    }
    case 'downloading':
      return { key: 'download', text: 'Downloading the course…', news: {} }
    default:
      return { key: 'write', text: 'Writing the draft for the game…', news: {} }
  }
}

export function timeLeftText(ms: number): string {
  const seconds = Math.max(1, Math.round(ms / 1000))
  return seconds < 60 ? `about ${seconds}s left` : `about ${Math.round(seconds / 60)} min left`
}

export function loadingText({ phase, percent }: GameEditSession): string {
  const doing = phase?.replace(/[.…\s]+$/, '').trim()
  if (!doing) return 'The game is building the course…'
  return `${doing}…${percent === undefined ? '' : ` ${percent}%`}`
}

export function elapsedText(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`
}

export const openingElapsedMs = ({ startedAt, steps, error }: OpeningProgress, now: number) =>
  (error === null ? now : Math.max(...steps.map(({ endedAt }) => endedAt ?? startedAt))) - startedAt

/** How the game takes the changes that it is sent. */
export type AppliedState =
  | { state: 'applying'; progress?: { phase?: string; tilesDone?: number; tilesTotal?: number } }
  | { state: 'applied'; ms: number; tiles: number }
  | { state: 'refused'; error: string }

export function gameAppliedText(applied: AppliedState | null): string | null {
  if (!applied) return null
  switch (applied.state) {
    case 'refused':
      return `The game didn't take the last change: ${applied.error}`
    case 'applied':
      return `In the game ${(applied.ms / 1000).toFixed(1)} s after your edit`
    default: {
      const { phase, tilesDone = 0, tilesTotal = 0 } = applied.progress ?? {}
      if (phase === 'reading' || !(tilesTotal > 0)) return 'Updating the game…'
      const done = Math.min(tilesDone, tilesTotal)
      return `Updating the game: ${done} of ${tilesTotal} ${tilesTotal === 1 ? 'tile' : 'tiles'} done…`
    }
  }
}

const withoutFullStop = (text: string) => text.trim().replace(/\.$/, '')
const longestShortError = 48

export function shortError(error: string): string {
  const text = withoutFullStop(error)
  return text.length > longestShortError
    ? `${text.slice(0, longestShortError - 1).trimEnd()}…`
    : text
}

export const errorSentence = withoutFullStop
