import { afterEach, expect, test, vi } from 'vitest'
import { OverlayPictures, TilePictures } from './tile-pictures'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['tile', TilePictures],
  ['picture', OverlayPictures],
])('a %s that a broken line kept back is asked for again', async (_, Pictures) => {
  vi.useFakeTimers()
  let isOnline = false
  vi.stubGlobal(
    'Image',
    class {
      complete = false
      naturalWidth = 0
      set src(_: string) {
        this.complete = true
        this.naturalWidth = isOnline ? 256 : 0
        queueMicrotask(() => (isOnline ? this.onload() : this.onerror()))
      }
      onload() {}
      onerror() {}
    },
  )
  const pictures = new Pictures(() => pictures.get('a'))
  pictures.get('a')
  await vi.advanceTimersByTimeAsync(1000)
  isOnline = true
  await vi.advanceTimersByTimeAsync(30_000)
  expect(pictures.get('a')).not.toBeNull()
})
