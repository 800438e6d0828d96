import { expect, test } from 'vitest'
import { coverOf } from './map-cover'
import { lonLatToScene, sceneScale, sceneToLonLat } from './map-scene'
import { panBy, zoomAbout } from './map-view'
import { type MapOpening, MapViewKeeper } from './map-view-keeper'

const opening: MapOpening = { origin: { lon: 8.9, lat: 49.1 }, centre: null, radiusM: 500 }
const size = (width: number, height = 400) => ({ width, height })

/** What a new size and key do, told by whether the view was fitted. */
function keeperAt(width = 600) {
  const keeper = new MapViewKeeper()
  return Object.assign(keeper, {
    first: keeper.fit(opening, 'a', size(width)),
    resize: (to: number, key = 'a') => keeper.fit(opening, key, size(to)),
  })
}

test('the map opens once it has a size, with the ground square on nine tenths of the short side', () => {
  const keeper = keeperAt(1)
  expect([keeper.first, keeper.controller.zoomPercent()]).toEqual([false, 100])
  expect(keeper.resize(600)).toBe(true)
  const { panX, panY, zoom } = keeper.view.get()
  expect([panX, panY]).toEqual([300, 200])
  const [east] = lonLatToScene(sceneToLonLat(180 / zoom, 0, opening.origin), opening.origin)
  expect(east * zoom).toBeCloseTo(180)
})

test('the opening view comes back after a clear resize or with a new key', () => {
  const keeper = keeperAt()
  expect(keeper.resize(648)).toBe(false)
  expect(keeper.resize(649)).toBe(true)
  keeper.isMovedByUser = true
  expect(keeper.resize(900)).toBe(false)
  expect(keeper.resize(900, 'b')).toBe(true)
  // Under a pressed pointer the map would take what is dragged along.
  keeper.isPressed = true
  expect(keeper.resize(900, 'c')).toBe(false)
})

test('the zoom is told against the opening view', () => {
  const keeper = keeperAt()
  let heard = 0
  const stop = keeper.controller.subscribe(() => heard++)
  keeper.view.set(zoomAbout(keeper.view.get(), 1.5, [0, 0]))
  expect(keeper.controller.zoomPercent()).toBe(150)
  keeper.controller.reset()
  expect(keeper.controller.zoomPercent()).toBe(100)
  stop()
  keeper.view.set(panBy(keeper.view.get(), 1, 1))
  expect(heard).toBe(2)
})

test('a place is in sight until the map leaves it', () => {
  const keeper = keeperAt()
  expect(keeper.controller.isInSight(opening.origin)).toBe(true)
  keeper.view.set(panBy(keeper.view.get(), 301, 0))
  expect(keeper.controller.isInSight(opening.origin)).toBe(false)
})

test('a zoom holds the point under the pointer, and ends at its limits', () => {
  const view = { panX: 40, panY: -10, zoom: 2 }
  const next = zoomAbout(view, 1.15, [30, 20])
  expect(next.panX + 30 * next.zoom).toBeCloseTo(100)
  expect(next.panY + 20 * next.zoom).toBeCloseTo(30)
  expect(zoomAbout(view, 1e9, [0, 0]).zoom).toBe(1000)
  expect(zoomAbout(view, 1e-9, [0, 0]).zoom).toBe(0.05)
})

test('a turned map has tiles in its corners too', () => {
  const { view } = keeperAt(1200)
  const cover = (deg: number) =>
    coverOf(view.get(), size(1200), opening.origin, 20, deg ? { deg, centre: [0, 0] } : null)
  const rows = (deg: number) => new Set(cover(deg).map(({ y }) => y)).size
  expect(rows(90)).toBeGreaterThan(rows(0))
  expect(cover(90)[0]!.z).toBe(cover(0)[0]!.z)
})

test('a map on the date line goes on beyond it', () => {
  const origin = { lon: 179.999, lat: -16.8 }
  const east = { lon: -179.999, lat: -16.8 }
  const [x, y] = lonLatToScene(east, origin)
  expect(x).toBeCloseTo((0.002 / 360) * sceneScale)
  expect(sceneToLonLat(x, y, origin).lon).toBeCloseTo(east.lon)
  const view = { panX: 300, panY: 200, zoom: 1 }
  const columns = coverOf(view, size(600), origin, 16, null).map(tile => tile.x)
  expect(columns).toEqual(expect.arrayContaining([2 ** 14 - 1, 0]))
})
