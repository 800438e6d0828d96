// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PlantSpot, PlantTap } from '../stored/plant-scene'
import { handlePlantGestures } from './plant-gestures'

const tree: PlantSpot = { kind: 'tree', x: 0, y: 0, d: 4 }

/** A map with one tree in its middle; `clicks` are those that reach the map itself. */
function testMap(onTap: (tap: PlantTap) => void, scale = 1) {
  const map = document.body.appendChild(document.createElement('div'))
  const surface = map.appendChild(document.createElement('div'))
  map.setPointerCapture = () => {}
  const tool: { tap: PlantTap | null } = { tap: 'pick' }
  const clicks: number[] = []
  const drags: string[] = []
  surface.addEventListener('click', event => clicks.push(event.clientX))
  surface.addEventListener('pointermove', () => drags.push('map'))
  const end = handlePlantGestures(map, {
    scene: () => ({
      trees: [],
      isSearched: false,
      rocks: [],
      picked: [],
      plantAt: x => (Math.abs(x) < 5 ? tree : null),
      onTap: (_x, _y, _reach, tap) => onTap(tap),
      onDrag: () => drags.push('tree') > 0,
    }),
    tap: () => tool.tap,
    place: ({ clientX, clientY }) => ({ point: [clientX, clientY], scale }),
    showDrag() {},
    keepDrag() {},
  })
  onTestFinished(end)
  const send = (type: string, clientX: number) => {
    const Sent = type.startsWith('pointer') ? PointerEvent : MouseEvent
    const place = { clientX, clientY: 0, button: 0, bubbles: true }
    surface.dispatchEvent(new Sent(type, { ...place, isPrimary: true } as PointerEventInit))
  }
  return {
    tool,
    clicks,
    click(x: number) {
      for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'])
        send(type, x)
    },
    /** Answers what moved. */
    drag() {
      send('pointerdown', 0)
      send('pointermove', 40)
      send('pointerup', 40)
      return drags
    },
  }
}

test('a size being typed is taken before the press picks another plant', () => {
  const happened: string[] = []
  const map = testMap(tap => happened.push(tap))
  const field = document.body.appendChild(document.createElement('input'))
  field.addEventListener('blur', () => happened.push('taken'))
  field.focus()
  map.click(0)
  expect(happened).toEqual(['taken', 'pick'])
})

test('each press does what the tool of that moment is for', () => {
  const taps: PlantTap[] = []
  const map = testMap(tap => taps.push(tap))
  map.tool.tap = 'rock'
  map.click(50)
  map.tool.tap = null
  map.click(60)
  expect([taps, map.clicks]).toEqual([['rock'], [60]])
})

test.each([
  { where: 'near by', scale: 1, moved: 'tree', picked: ['pick'] },
  { where: 'from afar, where no single tree is seen', scale: 0.4, moved: 'map', picked: [] },
])('a drag on a tree $where moves the $moved', ({ scale, moved, picked }) => {
  const taps: PlantTap[] = []
  expect(testMap(tap => taps.push(tap), scale).drag()).toEqual([moved])
  expect(taps).toEqual(picked)
})

test("a drag with the tool that plants is the map's", () => {
  const taps: PlantTap[] = []
  const map = testMap(tap => taps.push(tap))
  map.tool.tap = 'tree'
  expect([map.drag(), taps]).toEqual([['map'], []])
})

test('the map hears clicks again after a tree could not be planted', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const map = testMap(() => {
    throw new Error('no place')
  })
  map.tool.tap = 'tree'
  expect(() => map.click(50)).toThrow('no place')
  vi.runAllTimers()
  map.tool.tap = 'pick'
  expect(map.clicks).toEqual([])
  map.tool.tap = null
  map.click(70)
  expect(map.clicks).toEqual([70])
})
