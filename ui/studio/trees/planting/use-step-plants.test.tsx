// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { LayerChange } from '../../../../course/draft/changes/draft-change'
import type { Frame } from '../../../../course/geometry/frame'
import { InNewCourse } from '../../../draft/new-course-draft.fixture'
import { mapLayersApi } from '../../../frame/api/server'
import { openScreen } from '../../../kit/test-screen'
import { useStepPlants } from './use-step-plants'

const frame: Frame = {
  center: [9, 49],
  canvasSize: 1000,
  outerCanvasSize: 1000,
  osmShiftMeters: null,
}
const planted = (species: string, index: number): LayerChange => ({
  op: 'tree',
  edit: { op: 'add', ref: `new:tree:${index}`, tree: { lon: 9, lat: 49, species } },
})

function TreesOnMap({ draft }: { draft: LayerChange[] }) {
  const { plants } = useStepPlants('c', frame, { draft, countSpecies: true })
  const onlyOaks = () => plants.store.set({ filter: { species: 'Tree_Red_Oak', source: null } })
  return (
    <button type="button" onClick={onlyOaks}>
      {plants.trees.reduce((sum, { count }) => sum + count, 0)}
    </button>
  )
}

test('the trees of one type are shown alone until the last of them is another', async () => {
  vi.spyOn(mapLayersApi, 'treeBlock').mockResolvedValue({ tiles: [] })
  vi.spyOn(mapLayersApi, 'treeAreas').mockResolvedValue({ areas: [] })
  vi.spyOn(mapLayersApi, 'rocks').mockResolvedValue({ rocks: [] })
  const client = new QueryClient()
  const map = (...species: string[]) => (
    <QueryClientProvider client={client}>
      <InNewCourse>
        <TreesOnMap draft={species.map(planted)} />
      </InNewCourse>
    </QueryClientProvider>
  )
  const counted = () => act(() => new Promise(resolve => setTimeout(resolve, 50)))

  const screen = await openScreen(map('Tree_Paper_Birch', 'Tree_Red_Oak'))
  await counted()
  await screen.click(screen.button('2'))
  expect(screen.text()).toBe('1')
  await screen.show(map('Tree_Paper_Birch', 'Tree_Paper_Birch'))
  await counted()
  expect(screen.text()).toBe('2')
  await screen.close()
})
