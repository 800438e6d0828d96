import { expect, test } from 'vitest'
import { seedState } from '../../state'
import { insights } from './insights'
import { searchLogs } from './search-logs'

const { courses, logs } = seedState()
const search = (query: Record<string, string>) =>
  searchLogs(logs, new URLSearchParams({ limit: '2000', ...query })).lines

test('a search keeps to its limit, window, level, app, job and players', () => {
  expect(search({})).toHaveLength(2000)
  expect(search({ limit: '9999' }).length).toBeGreaterThanOrEqual(2500)
  const dayAgo = new Date(Date.now() - 86_400_000).toISOString()
  const day = search({ from: dayAgo })
  expect(day.length).toBeGreaterThan(50)
  expect(day.every(({ time }) => time >= dayAgo)).toBe(true)
  const levels = new Set(search({ minLevel: 'error' }).map(({ level }) => level))
  expect([...levels].sort()).toEqual(['Error', 'Fatal'])
  expect(new Set(search({ app: 'shk' }).map(({ app }) => app))).toEqual(new Set(['shk']))
  const jobs = search({ app: 'jobs', job: 'nightly-handicaps' })
  expect(new Set(jobs.map(({ job }) => job))).toEqual(new Set(['nightly-handicaps']))
  expect(search({ app: 'game' }).some(({ channel }) => channel === 'dev')).toBe(true)
  const players = search({ app: 'game', hideTesting: 'true' })
  expect(players.every(({ channel }) => channel === 'prod')).toBe(true)
})

test('the logs tell of each match of the week, and of everything around a line', () => {
  for (const { matchId, startedAt } of insights(7, false, courses).matches) {
    expect(search({ matchId }).length, startedAt).toBeGreaterThan(3)
  }
  const { time } = logs[1200]!
  const around = search({ around: time, minutes: '5' })
  expect(around.map(line => line.time)).toContain(time)
  const distances = around.map(line => Math.abs(Date.parse(line.time) - Date.parse(time)))
  expect(Math.max(...distances)).toBeLessThanOrEqual(5 * 60_000)
})
