import { expect, test } from 'vitest'
import {
  findGroundSetting,
  groundSettingDefaults,
  resolveGroundSettings,
  validGroundSettingValue,
} from './ground-settings'

test('a course without settings has its defaults', () => {
  const view = resolveGroundSettings(undefined)
  expect(view.bunker()).toEqual({ style: 'parkland', lipCm: 12, extraDepthM: 0 })
  expect(view.path('p1')).toEqual({ widthM: null, surface: null })
  expect(view.boundaryMode('p1')).toBe('outer')
  expect([view.boundaryStored, view.groundStored]).toEqual([false, false])
  const desert = resolveGroundSettings([], groundSettingDefaults('desert'))
  expect(desert.bunker()).toMatchObject({ style: 'desert', lipCm: 3 })
})

test('a bunker takes only what is valid in its look', () => {
  const view = resolveGroundSettings([])
  expect(view.bunker({ bunkerStyle: 'links', bunkerLipCm: 200 })).toMatchObject({ lipCm: 90 })
  expect(view.bunkerOwn({ bunkerLipCm: 200 }).lip).toBe(false)
  expect(view.bunker({ bunkerStyle: 'toString', bunkerLipCm: 0 })).toMatchObject({
    style: 'parkland',
    lipCm: 0,
  })
})

test('a path takes the width of the course but not its surface; the last setting counts', () => {
  const view = resolveGroundSettings([
    { key: 'paths.widthM', value: 2 },
    { key: 'paths.widthM', value: 3 },
    { key: 'paths.widthM', value: 0.5, shape: 'p1' },
    { key: 'paths.widthM', value: 4, shape: 'p2' },
    { key: 'paths.surface', value: 'gravel' },
    { key: 'boundary.mode', value: 'inner', shape: 'p2' },
    { key: 'boundary.mode', value: 'inner' },
  ])
  expect(view.path()).toEqual({ widthM: 3, surface: 'gravel' })
  expect(view.path('p1')).toEqual({ widthM: 3, surface: null })
  expect(view.path('p2')).toEqual({ widthM: 4, surface: null })
  expect(['p1', 'p2', null].map(shape => view.boundaryMode(shape))).toEqual([
    'outer',
    'inner',
    'outer',
  ])
})

test('desert cover follows the ground unless it was set', () => {
  const { desertCover } = resolveGroundSettings([])
  expect(desertCover({}, 'bare')).toEqual({ plantPct: 1, rockPct: 1.5, rockOwn: false })
  expect(desertCover({}, 'scrub')).toEqual({ plantPct: 5, rockPct: null, rockOwn: false })
  expect(desertCover({ plantCoverPct: 31, rockCoverPct: 0 }, 'bare')).toEqual({
    plantPct: 1,
    rockPct: 0,
    rockOwn: true,
  })
})

test('checking a value and finding a setting', () => {
  expect(validGroundSettingValue('bunkerDepthMode', 'Depth')).toBeNull()
  expect(validGroundSettingValue('bunkerLipCm', '12')).toBeNull()
  expect(validGroundSettingValue('bunkerStyle', 'anything')).toBe('anything')
  const own = { key: 'paths.widthM', value: 2, shape: 'p1' }
  expect(findGroundSetting([own], 'paths.widthM')).toBeUndefined()
  expect(findGroundSetting([own], 'paths.widthM', 'p1')).toBe(own)
})
