import { expect, test } from 'vitest'
import type { SourceUnit } from '../../course/sources/document/prepared-sources'
import {
  movedReferenceImages,
  type ReferenceImage,
  referenceImageOverlays,
  referenceImagesFromDraft,
  validateReferenceImage,
} from './reference-images'

const image: ReferenceImage = {
  key: 'abc/reference-images/1.png',
  label: 'Old aerial',
  center: [8.9, 49.1],
  widthM: 400,
  rotationDeg: 30,
  aspect: 0.5,
}

test.each([
  [[], 'a reference image is a record'],
  [{ ...image, key: 'abc/reference-images/../x' }, "the image isn't one of this course's"],
  [
    { ...image, label: 'x'.repeat(121) },
    'a reference image needs a name of at most 120 characters',
  ],
  [{ ...image, center: [181, 0] }, "a reference image's middle is a longitude and a latitude"],
  [{ ...image, widthM: 19.9 }, 'a reference image is 20 to 5000 m wide'],
  [{ ...image, rotationDeg: '3' }, "a reference image's turn is a number of degrees"],
  [{ ...image, aspect: 25 }, "a reference image's shape is out of range"],
])('a wrong record is refused with its reason (%#)', (value, reason) => {
  expect(validateReferenceImage(value, 'ABC')).toBe(reason)
})

test('a picture lies about its middle, and a drag moves that middle', () => {
  const units: SourceUnit[] = [
    { id: 'u1', slot: 'referenceImages', value: { ...image, label: ' Old ', rotationDeg: -90 } },
    { id: 'u2', slot: 'referenceImages', value: { ...image, widthM: 0 } },
  ]
  const images = referenceImagesFromDraft({ units }, 'abc')
  expect(images).toEqual([{ unitId: 'u1', image: { ...image, label: 'Old', rotationDeg: 270 } }])

  const frame = { center: [8.9, 49.1] as [number, number], canvasSize: 1000 }
  const urls = new Map([[image.key, 'blob:1']])
  const [overlay] = referenceImageOverlays(frame, images, urls, { movable: true })
  expect(overlay).toMatchObject({ id: 'reference-u1', url: 'blob:1', scale: 0.4, locked: false })
  expect([overlay!.offsetX, overlay!.offsetY].map(Math.round)).toEqual([300, 400])

  expect(movedReferenceImages(frame, images, [overlay!])).toEqual([])
  const [moved] = movedReferenceImages(frame, images, [{ ...overlay!, offsetX: 310 }])
  expect(moved!.image.center[0]).toBeGreaterThan(8.9001)
})
