// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt } from '../../frame/test-app'
import { useNearPoint } from './near-point'

function NearPoint() {
  const near = useNearPoint()
  return near === undefined ? 'locating' : (near?.lat ?? 'nowhere')
}

test('the directory waits a second for a position, and uses one that comes later', async () => {
  let find = (_position: object) => {}
  const geolocation = { getCurrentPosition: (found: typeof find) => void (find = found) }
  vi.stubGlobal('navigator', { geolocation })
  const page = await openAt('/', <NearPoint />)
  expect(page.text()).toBe('locating')
  await page.shows('nowhere')
  find({ coords: { latitude: 51, longitude: 8 } })
  await page.shows('51')
})
