/*
 * Checks both ways of finding a course's region, by position and by name, including the fallback
 * for input that cannot be used.
 */
import { expect, test } from 'vitest'
import { regionAt, regionOfName } from './course-region'

test.each([
  [36.57, -121.95, 'california'],
  [33.5, -111.9, 'desert'],
  [21.3, -157.8, 'tropical'],
  [27.9, -82.5, 'gulf'],
  [39.6, -106.4, 'rockies'],
  [47.6, -122.3, 'northwest'],
  [51.2, -115.6, 'rockies'],
  [51.0, -114.0, 'midwest'],
  [42.4, -71.1, 'northeast'],
  [32.8, -97, 'texas'],
  [33.7, -84.4, 'southeast'],
  [56.3, -2.8, 'british'],
  [41.9, 12.5, 'mediterranean'],
  [48.1, 11.6, 'europe'],
  [25.2, 55.3, 'desert'],
  [35.7, 139.7, 'asia'],
  [-36.8, 174.8, 'newzealand'],
  [-33.9, 151.2, 'australia'],
  [-33.9, 18.4, 'africa'],
  [-34.6, -58.4, 'europe'],
  [-33.4, -70.6, 'mediterranean'],
  [1.3, 103.8, 'tropical'],
  [undefined, 10, 'northeast'],
  [50, Number.NaN, 'northeast'],
])('%s, %s lies in %s', (lat, lon, region) => {
  expect(regionAt(lat, lon)).toBe(region)
})

// Desert wins over Florida because its row comes earlier in the word table.
test.each([
  ['Pinehurst, North Carolina', 'southeast'],
  ['Old Course, St Andrews, Scotland', 'links'],
  ['DESERT Springs, Florida', 'desert'],
  ['Somewhere', 'northeast'],
  [undefined, 'northeast'],
])('%s reads as %s', (name, region) => {
  expect(regionOfName(name)).toBe(region)
})
