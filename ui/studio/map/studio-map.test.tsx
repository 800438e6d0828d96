// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import type { ImageryOverlay } from '../../map/canvas-assets'
import type { ReadyCourseEditorDoc } from './course-editor-doc'
import { StudioMap } from './studio-map'

test("players' own pictures are on a map that opens after them", async () => {
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 404 }))
  const frame = { center: [9, 49], canvasSize: 1000, outputCrs: null, osmShiftMeters: null }
  const doc = { courseId: 'heath', frame, input: {} } as unknown as ReadyCourseEditorDoc
  const picture: ImageryOverlay = {
    id: 'reference-1',
    url: 'old-aerial.png',
    visible: true,
    opacity: 1,
    locked: false,
    offsetX: 400,
    offsetY: 600,
    custom: true,
  }
  const onOverlaysChange = vi.fn()
  const nothing = () => {}
  await openAt(
    '/',
    <StudioMap
      imageryOnly
      doc={doc}
      history={{ undo: nothing, redo: nothing, canUndo: false, canRedo: false }}
      overlays={[picture]}
      document={{ layers: [], features: [], holeLayouts: [] }}
      onOverlaysChange={onOverlaysChange}
    />,
    { accounts: [testAccount('a')] },
  )
  await vi.waitFor(() =>
    expect(onOverlaysChange).toHaveBeenCalledWith(expect.arrayContaining([picture])),
  )
})
