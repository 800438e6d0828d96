import { expect, test } from 'vitest'
import { contentPolicy } from './content-policy'

test('a worker, which takes strangers’ files apart, reaches neither the bridge nor anybody outside', () => {
  const bridge = 'ws://127.0.0.1:5000'
  const needs = { own: 'https://own', outside: ['https:'], bridge, liveReload: false }
  const reached = (place: 'page' | 'worker') =>
    /connect-src ([^;]*)/.exec(contentPolicy({ ...needs, for: place }))?.[1]?.split(' ')
  expect(reached('page')).toEqual(expect.arrayContaining(['https:', bridge]))
  expect(reached('worker')).toEqual(['https://own', 'blob:', 'data:'])
})
