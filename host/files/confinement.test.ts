import { resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import { isFileNameComponent } from './file-name-component'
import { resolveInside } from './resolve-inside'

describe('a path read from outside stays in its folder', () => {
  test.each([
    ['clips/a.mp4', '/game/clips/a.mp4'],
    ['a/../b', '/game/b'],
    ['/game/b', '/game/b'],
    ['', undefined],
    ['.', undefined],
    ['../game-old/b', undefined],
    ['a/../../b', undefined],
    ['/gamer/b', undefined],
  ])('%j', (path, expected) => {
    expect(resolveInside('/game', path)).toBe(expected && resolve(expected))
  })
})

test('an id that would leave its folder is no file name', () => {
  const ids = ['course-1', '..course', 'Conifer', '', '.', '..', 'a/b', 'a\\b', 'a\0']
  const devices = ['CON', 'nul.zip', 'Com1', 'a:b']
  expect([...ids, ...devices].filter(isFileNameComponent)).toEqual([
    'course-1',
    '..course',
    'Conifer',
  ])
})
