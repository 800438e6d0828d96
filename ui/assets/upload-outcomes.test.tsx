/*
 * Checks how a failed upload turns into reasons to show, and how a thumbnail gets its quality.
 * Made-up encoders stand in for a real picture, so the sizes are exact.
 */
import { expect, test } from 'vitest'
import { AssetConvertError } from './convert/asset-convert-error'
import { encodeThumbnail } from './draw-asset-thumbnail'
import { uploadErrorReasons } from './upload-outcomes'

test.each([
  { error: new AssetConvertError(['a', 'b']), reasons: ['a', 'b'] },
  {
    error: Object.assign(new Error('x'), { details: { reasons: ['c', 'd'] } }),
    reasons: ['c', 'd'],
  },
  { error: Object.assign(new Error('x'), { details: null }), reasons: ['x'] },
  {
    error: new TypeError('Failed to fetch'),
    reasons: ["The server can't be reached. Check your connection."],
  },
  { error: undefined, reasons: ['Something went wrong.'] },
])('the reasons of a failed upload: $reasons', ({ error, reasons }) => {
  expect(uploadErrorReasons(error)).toEqual(reasons)
})

test('a thumbnail takes the best quality that is small enough', async () => {
  const sizes = new Map([
    [0.85, 600_000],
    [0.7, 400_000],
  ])
  const blob = (size: number) => new Blob([new Uint8Array(size)])
  // 0.85 gives 600,000 bytes and is passed over, and 0.7 gives 400,000 and is taken. Other
  // qualities would give 1 byte, so a search that went too far would show in the length.
  const thumbnail = await encodeThumbnail(async quality => blob(sizes.get(quality) ?? 1))
  expect(thumbnail.byteLength).toBe(400_000)
  await expect(encodeThumbnail(async () => blob(600_000))).rejects.toThrow('too large')
  await expect(encodeThumbnail(async () => null)).rejects.toThrow("couldn't be drawn")
})
