/*
 * Checks that ids in a path become `:id`, that queries and hashes are dropped, that readable names
 * stay, and that an empty path is `/`.
 */
import { expect, test } from 'vitest'
import { normaliseRoute } from './route'

test.each([
  [
    '/app/play/courses/0F8FAD5B-D9CB-469F-A165-70867728950E/edit/terrain',
    '/app/play/courses/:id/edit/terrain',
  ],
  ['/app/rounds/12345?from=stats', '/app/rounds/:id'],
  ['/app/assets/00ff00ff00ff00ff#top', '/app/assets/:id'],
  ['/app/courses/mountain-view', '/app/courses/mountain-view'],
  ['', '/'],
  ['?a=/b', '/'],
])('%s is told as %s', (path, route) => {
  expect(normaliseRoute(path)).toBe(route)
})
