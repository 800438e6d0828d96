import { expect, test } from 'vitest'
import { utmDefinition } from './utm-definition'

test.each([
  [-122.3, 47.6, '+zone=10 +north'],
  [18.4, -33.9, '+zone=34 +south'],
  [180, -16.8, '+zone=60 +south'],
])('at %d, %d the ground is measured in %s', (lon, lat, zone) => {
  expect(utmDefinition({ lon, lat })).toContain(zone)
})
