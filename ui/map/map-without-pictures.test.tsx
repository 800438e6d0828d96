// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../frame/test-app'
import { useCourseCanvasAssets } from './course-canvas-assets'
import { frameFit } from './frame-fit'
import { hillshadeHint, pictureAddress } from './hillshade'

afterEach(() => void vi.useRealTimers())

type Doc = Parameters<typeof useCourseCanvasAssets>[0]
const course = { courseId: 'heath', frame: { center: [8, 49], canvasSize: 1000 } } satisfies Doc

function CourseMap() {
  return useCourseCanvasAssets(course) ? 'an open map' : 'Loading the map…'
}

const Hillshade = ({ doc }: { doc: Doc }) => useCourseCanvasAssets(doc)?.files.hillshade

test('a map whose pictures could not be read stays open while they are asked for again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  const asked = vi.fn(async () => new Response('', { status: 502 }))
  vi.stubGlobal('fetch', asked)
  const page = await openAt('/', <CourseMap />, { accounts: [testAccount('a')] })
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  expect(page.text()).toContain('an open map')
  asked.mockReturnValue(new Promise(() => {}))
  const before = asked.mock.calls.length
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  expect(asked.mock.calls.length).toBeGreaterThan(before)
  expect(page.text()).toContain('an open map')
})

test('a map opens without its hillshade, and the ground is read once that is shown', async () => {
  const asked = vi.fn(async (_address: string) => new Response('', { status: 404 }))
  vi.stubGlobal('fetch', asked)
  const groundReads = () => asked.mock.calls.filter(([address]) => /pack-tile/.test(address)).length
  const { frame } = course
  const tile = { pack: 'https://pack.test', offset: 0, length: 1, hash: 'h' }
  const canvas = {
    fit: frameFit(frame),
    canvasSizeMeters: frame.canvasSize,
    terrainTiles: { tiles: [tile] },
  } as unknown as NonNullable<Doc['canvas']>
  const doc = { ...course, canvas }
  const page = await openAt('/', <Hillshade doc={doc} />, { accounts: [testAccount('a')] })
  await page.shows('hillshade:')
  expect(groundReads()).toBe(0)
  expect(await pictureAddress(page.text().trim())).toBeNull()
  expect(hillshadeHint.get()).toBe('ground unreadable')
  expect(groundReads()).toBe(1)
})
