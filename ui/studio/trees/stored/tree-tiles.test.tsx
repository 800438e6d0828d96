// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, type ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import type { Frame } from '../../../../course/geometry/frame'
import { mapLayersApi } from '../../../frame/api/server'
import { openScreen } from '../../../kit/test-screen'
import { useTreeBlocks, useTreeTilesForFrame } from './tree-tiles'

const frame: Frame = {
  center: [9, 49],
  canvasSize: 1000,
  outerCanvasSize: 1000,
  osmShiftMeters: null,
}

function Course() {
  useTreeTilesForFrame('c', frame)
  return null
}

const TreeStep = () => `${useTreeBlocks('c', frame).length} blocks`

test('the trees are there also when their step is opened long after the course', async () => {
  const ask = vi.spyOn(mapLayersApi, 'treeBlock').mockResolvedValue({ tiles: [] })
  // Whatever nobody looks at is forgotten at once, instead of after five minutes.
  const cache = new QueryClient({ defaultOptions: { queries: { gcTime: 0 } } })
  const at = (step: ReactNode) => (
    <QueryClientProvider client={cache}>
      <Course />
      {step}
    </QueryClientProvider>
  )
  const screen = await openScreen(at(null))
  await act(() => new Promise(resolve => setTimeout(resolve, 50)))
  await screen.show(at(<TreeStep />))
  expect(ask).toHaveBeenCalled()
  expect(screen.text()).toBe(`${ask.mock.calls.length} blocks`)
  await screen.close()
})
