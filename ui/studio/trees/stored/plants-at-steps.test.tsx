// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, type ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import type { Frame } from '../../../../course/geometry/frame'
import { mapLayersApi } from '../../../frame/api/server'
import { openScreen } from '../../../kit/test-screen'
import type { CourseMapEditor } from '../../map/course-map-editor'
import { useRockCount } from './course-plants'
import { useTreeBlocks, useTreeTilesForFrame } from './tree-tiles'

const frame: Frame = {
  center: [9, 49],
  canvasSize: 1000,
  outerCanvasSize: 1000,
  osmShiftMeters: null,
}

/** Whatever nobody looks at is forgotten at once, instead of after five minutes. */
const forgetful = new QueryClient({ defaultOptions: { queries: { gcTime: 0 } } })
const within = (...children: ReactNode[]) => (
  <QueryClientProvider client={forgetful}>{children}</QueryClientProvider>
)
const answers = () => act(() => new Promise(resolve => setTimeout(resolve, 50)))

function Course() {
  useTreeTilesForFrame('c', frame)
  return null
}

const TreeStep = () => `${useTreeBlocks('c', frame).length} blocks`

test('the trees are there also when their step is opened long after the course', async () => {
  const ask = vi.spyOn(mapLayersApi, 'treeBlock').mockResolvedValue({ tiles: [] })
  const course = <Course key="course" />
  const screen = await openScreen(within(course))
  await answers()
  await screen.show(within(course, <TreeStep key="trees" />))
  expect(ask).toHaveBeenCalled()
  expect(screen.text()).toBe(`${ask.mock.calls.length} blocks`)
  await screen.close()
})

const removed = { op: 'rock', edit: { op: 'remove', id: 'b' } }
const edited = { doc: { courseId: 'c' }, layerChanges: [removed] } as unknown as CourseMapEditor
const GolfStep = () => `${useRockCount(edited, frame)} rocks`

test('rocks are counted at every step, with those that the draft has removed taken off', async () => {
  const rocks = ['a', 'b', 'c'].map(id => ({ id }))
  vi.spyOn(mapLayersApi, 'rocks').mockResolvedValue({ rocks } as never)
  const screen = await openScreen(within(<GolfStep key="golf" />))
  await answers()
  expect(screen.text()).toBe('2 rocks')
  await screen.close()
})
