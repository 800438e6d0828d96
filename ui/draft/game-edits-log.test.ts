// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { expiredLogin, forgetRefusedLogin } from '../frame/password-needed'
import { saveSession } from '../frame/session'
import {
  addGameEditsTaken,
  draftedGameEdits,
  markGameEditsTaken,
  readGameEditsTaken,
} from './game-edits-log'

beforeEach(() => localStorage.clear())
const taken = (seq: number, mapOps?: string[]) => ({ seq, state: 'draft' as const, mapOps })

test('the log of a course keeps its newest edits, and no more than fits', () => {
  const many = Array.from({ length: 510 }, (_, index) => taken(index))
  addGameEditsTaken('Course', many.reverse())
  expect([...readGameEditsTaken('course').keys()].slice(0, 2)).toEqual([10, 11])

  const large = [0, 1, 2, 3].map(seq => taken(seq, ['x'.repeat(900_000)]))
  addGameEditsTaken('other', large)
  expect([...readGameEditsTaken('other').keys()]).toEqual([2, 3])
})

test('in a full storage, the log of the course at hand takes the place of others', () => {
  addGameEditsTaken('last-year', [taken(1)])
  localStorage.setItem('other', 'kept')
  const storage = localStorage
  const setItem = (key: string, text: string) => {
    if (storage.length >= 2) throw new DOMException('full', 'QuotaExceededError')
    storage.setItem(key, text)
  }
  const full = new Proxy(storage, {
    get: (_, name) => (name === 'setItem' ? setItem : Reflect.get(storage, name).bind(storage)),
  })
  vi.stubGlobal('localStorage', full)
  addGameEditsTaken('now', [taken(1)])
  vi.unstubAllGlobals()
  expect([readGameEditsTaken('last-year').size, readGameEditsTaken('now').size]).toEqual([0, 1])
  expect(localStorage.getItem('other')).toBe('kept')
})

test('only what is in the draft changes with it, and a broken log counts as empty', () => {
  addGameEditsTaken('c', [taken(1), { seq: 2, state: 'undone' }])
  markGameEditsTaken('c', 'discarded')
  expect([...readGameEditsTaken('c').values()].map(({ state }) => state)).toEqual([
    'discarded',
    'undone',
  ])
  localStorage.setItem('teskgolf.gameEditsTaken.c', '[{"seq":"1"},null')
  expect(readGameEditsTaken('c').size).toBe(0)
})

test('what one player submits or throws away leaves the edits of another', () => {
  const signIn = (id: string) =>
    saveSession({
      user: { id, email: `${id}@tesk.test`, displayName: id, role: 'player' },
      tokens: { accessToken: id },
    })
  signIn('ann')
  addGameEditsTaken('c', [taken(1)])
  forgetRefusedLogin('ann')
  addGameEditsTaken('c', [taken(2)])
  signIn('ben')
  expiredLogin.set(null)
  expect([draftedGameEdits('c'), readGameEditsTaken('c').size]).toEqual([[], 0])
  markGameEditsTaken('c', 'discarded')
  signIn('ann')
  const states = [...readGameEditsTaken('c').values()].map(({ state }) => state)
  expect(states).toEqual(['draft', 'draft'])
})
