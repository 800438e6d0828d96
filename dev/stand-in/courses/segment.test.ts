import { expect, test } from 'vitest'
import type { SignedInCall } from '../routing'
import { decodePng } from './decode-png'
import { encodePng } from './encode-png'
import { segmentRoutes } from './segment'

test('a click on a green patch gives a mask of that patch', () => {
  const width = 8
  const isGreen = (pixel: number) => pixel % width > 3 && pixel >= width * 2
  const colours = Array.from({ length: width * 6 }, (_, pixel) =>
    isGreen(pixel) ? [40, 160, 60] : [200, 180, 120],
  )
  const picture = encodePng(new Uint8Array(colours.flat()), width, 6)
  const body = {
    imageBase64: Buffer.from(picture).toString('base64'),
    points: [{ x: 6, y: 4, label: 1 }],
  }
  const answer = segmentRoutes.everyone!['POST /api/terrain/segment']!({ body } as SignedInCall)
  const { mask } = answer as { mask: string }
  const { pixels } = decodePng(Buffer.from(mask.split(',')[1]!, 'base64'))
  expect(colours.map((_, pixel) => pixels[pixel * 3] === 255)).toEqual(
    colours.map((_, pixel) => isGreen(pixel)),
  )
})
