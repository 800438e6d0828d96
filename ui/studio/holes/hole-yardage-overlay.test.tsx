// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { Ring } from '../../../course/geometry/point'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import type { HoleElement, LayoutHole } from '../../../server/types/directory-course'
import { openScreen } from '../../kit/test-screen'
import { HoleYardageOverlay } from './hole-yardage-overlay'

//  spot ── 100 m ── near green ── 100 m ── far green, which the spot plays to
const projection = localMetreProjection({ lon: 0, lat: 0 })
const at = (metres: number) => projection.toLonLat([metres, 0])
const greenAt = (x: number): Ring => [
  [x, -10],
  [x + 20, -10],
  [x + 20, 10],
  [x, 10],
]

test('on a practice ground, a hitting spot is measured to the target that it plays to', async () => {
  const elements: HoleElement[] = [
    { key: 'spot', kind: 'teeBox', target: 'far', ...at(0) },
    { key: 'near', kind: 'pin', ...at(110) },
    { key: 'far', kind: 'pin', ...at(210) },
  ]
  const hole: LayoutHole = { holeNumber: 1, par: 3, cardYardages: {}, elements }
  const yardages = (isPractice: boolean) => (
    <svg>
      <title>Yardages</title>
      <HoleYardageOverlay
        {...{ hole, isPractice, projection }}
        greens={[greenAt(100), greenAt(200)]}
        placing={null}
        cursor={null}
        selectedKey="spot"
        px={1}
        toScene={projection.toMetres}
      />
    </svg>
  )
  const { text, show } = await openScreen(yardages(true))
  expect(text()).toContain('219 yds')
  await show(yardages(false))
  expect(text()).toContain('110 yds')
})
