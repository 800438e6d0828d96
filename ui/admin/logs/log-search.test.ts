import { expect, test } from 'vitest'
import { idFilterOf, isSearch, lineTime, logSearchOf, onlyId, withLogParams } from './log-search'

const now = Date.parse('2026-01-08T12:00:00Z')
const search = (query: string) => logSearchOf(new URLSearchParams(query), now)
const basics = { minLevel: 'all', hideTesting: false, limit: 2000 }

test.each([
  ['app=game', { ...basics, app: 'game', from: '2026-01-07T12:00:00.000Z' }],
  ['matchId=m&hours=168', { ...basics, matchId: 'm', from: '2026-01-01T12:00:00.000Z' }],
  ['roundId=r&hours=1', { ...basics, roundId: 'r' }],
  ['app=web&around=T&roundId=', { ...basics, app: 'web', around: 'T', minutes: 10 }],
  ['text=a&testing=hide&around=T&minutes=5', { around: 'T', minutes: 5, hideTesting: true }],
  // What somebody wrote by hand.
  ['app=web&hours=soon', { from: '2026-01-07T12:00:00.000Z' }],
  ['app=web&hours=1e99', { from: '2026-01-07T12:00:00.000Z' }],
  ['app=web&around=T&minutes=x', { minutes: 10 }],
])('%s searches for %o', (query, expected) => {
  expect(search(query)).toMatchObject(expected)
  expect('from' in search(query)).toBe('from' in expected)
})

test('a level, a kind of build or a time alone is no search', () => {
  const searches = ['minLevel=error&testing=hide&hours=1&around=T', 'roundId=', 'job=j', 'text=x']
  expect(searches.map(query => isSearch(new URLSearchParams(query)))).toEqual([
    false,
    false,
    true,
    true,
  ])
})

test('a chip looks for its id alone and keeps the other filters', () => {
  const params = new URLSearchParams('roundId=r&installId=&text=lost&hours=72&around=T&minutes=5')
  expect(idFilterOf(params)).toEqual({ key: 'roundId', id: 'r' })
  const next = withLogParams(params, { ...onlyId('sessionId', 's 1'), around: '' })
  expect(next.toString()).toBe('text=lost&hours=72&minutes=5&sessionId=s+1')
  expect(idFilterOf(new URLSearchParams('text=a'))).toEqual({ key: 'matchId', id: '' })
})

test('a line tells its time to the millisecond, or what stands in its place', () => {
  expect(lineTime('yesterday')).toBe('yesterday')
  expect(lineTime('2026-01-08T23:59:58.007Z')).toMatch(/^\d\d:\d\d:58\.007$/)
})
