/** The search for log lines. All of it lives in the address, so it can be linked and gone back to. */
import type { LogIdKey, LogLine, LogSearch } from '../../../server/types/telemetry'
import { writtenTime } from '../shared/written-time'

/** In the order in which ids are looked for and sent. */
export const logIdKeys = [
  { key: 'roundId', label: 'Round' },
  { key: 'matchId', label: 'Match' },
  { key: 'sessionId', label: 'Session' },
  { key: 'installId', label: 'Install' },
  { key: 'courseId', label: 'Course' },
  { key: 'shkDevice', label: 'Launch monitor' },
] as const satisfies readonly { key: LogIdKey; label: string }[]

export const logApps = [
  { value: '', label: 'All apps' },
  { value: 'game', label: 'Game' },
  { value: 'launcher', label: 'Launcher' },
  { value: 'shk', label: 'SHK' },
  { value: 'backend', label: 'Backend API' },
  { value: 'jobs', label: 'Scheduled jobs' },
  { value: 'web', label: 'Web' },
]

export const logLevels = [
  { value: 'all', label: 'All levels' },
  { value: 'warning', label: 'Warnings and errors' },
  { value: 'error', label: 'Errors only' },
]

export const logTesting = [
  { value: '', label: 'Players and testing' },
  { value: 'hide', label: 'Players only' },
]

export const logWindows = [
  { value: '1', label: 'Last 1 hour' },
  { value: '24', label: 'Last 24 hours' },
  { value: '72', label: 'Last 3 days' },
  { value: '168', label: 'Last 7 days' },
]

export const mostLines = 2000
const usualHours = 24
const usualMinutes = 10
const hourMs = 3_600_000

/** A hand-made address may hold anything; a year is longer than any log is kept. */
function span(text: string | null, usual: number): number {
  const number = Number(text)
  return number > 0 && number <= 366 * 24 * 60 ? number : usual
}

export const hoursOf = (params: URLSearchParams): number => span(params.get('hours'), usualHours)
export const minutesOf = (params: URLSearchParams): number =>
  span(params.get('minutes'), usualMinutes)

/** The id the search is for, as the form shows it. */
export function idFilterOf(params: URLSearchParams): { key: LogIdKey; id: string } {
  const key = logIdKeys.find(({ key }) => params.get(key))?.key ?? 'matchId'
  return { key, id: params.get(key) ?? '' }
}

/** Level, testing and time alone would search for everything. */
export const isSearch = (params: URLSearchParams): boolean =>
  [...logIdKeys.map(({ key }) => key), 'text', 'app', 'job'].some(name => params.get(name))

export function logSearchOf(params: URLSearchParams, now = Date.now()): LogSearch {
  const ids = logIdKeys.flatMap(({ key }) => {
    const id = params.get(key)
    return id ? [[key, id] as const] : []
  })
  const around = params.get('around')
  return {
    minLevel: params.get('minLevel') || 'all',
    text: params.get('text') || undefined,
    app: params.get('app') || undefined,
    job: params.get('job') || undefined,
    hideTesting: params.get('testing') === 'hide',
    limit: mostLines,
    ...Object.fromEntries(ids),
    ...(around
      ? { around, minutes: minutesOf(params) }
      : // A round is searched from its start to its end.
        !params.get('roundId') && {
          from: new Date(now - hoursOf(params) * hourMs).toISOString(),
        }),
  }
}

export type LogParams = Partial<
  Record<LogIdKey | 'text' | 'app' | 'job' | 'minLevel' | 'testing' | 'hours', string>
> & { around?: string; minutes?: string }

export function withLogParams(params: URLSearchParams, changes: LogParams): URLSearchParams {
  const next = new URLSearchParams(params)
  for (const [name, value] of Object.entries(changes)) {
    if (value) next.set(name, value)
    else next.delete(name)
  }
  return next
}

/** Only one id at a time is searched for. */
export const onlyId = (key: LogIdKey, id: string): LogParams => ({
  ...Object.fromEntries(logIdKeys.map(({ key }) => [key, ''])),
  [key]: id,
})

// Made once: one for each of 2,000 lines would take a quarter of a second.
const clock = new Intl.DateTimeFormat('en-GB', {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
})

export function lineTime(time: string): string {
  const written = writtenTime(clock, time)
  return written === time ? time : `${written}.${/\.(\d{3})/.exec(time)?.[1] ?? '000'}`
}

export type LevelTone = 'error' | 'warning' | 'muted' | 'plain'

const levelTones: Record<string, LevelTone> = {
  Error: 'error',
  Fatal: 'error',
  Warning: 'warning',
  Verbose: 'muted',
  Debug: 'muted',
  Log: 'muted',
}

export const levelTone = (level: string): LevelTone => levelTones[level] ?? 'plain'

/** Players' builds say "prod". */
export const isTesting = ({ channel }: LogLine): boolean => Boolean(channel) && channel !== 'prod'
