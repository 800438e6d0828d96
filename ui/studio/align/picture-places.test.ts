import { expect, test } from 'vitest'
import { areAt, movedPlaces, placesOf, placesToRestore } from './picture-places'

const picture = (id: string, offsetX: number, offsetY: number, widthM?: number) => ({
  id,
  url: null,
  visible: true,
  opacity: 1,
  locked: false,
  offsetX,
  offsetY,
  ...(widthM && { custom: true, scale: widthM / 1000, aspect: 0.5 }),
})

const places = (...pictures: ReturnType<typeof picture>[]) => placesOf(pictures, 1000)

test('a picture that was resized after its move goes back to where its middle was', () => {
  const before = places(picture('own', 0, 0, 200))
  const now = places(picture('own', 50, 75, 100))
  expect(placesToRestore(before, now)).toEqual([{ id: 'own', offsetX: 50, offsetY: 25 }])
})

test('pictures that are back, or gone, have nothing to restore', () => {
  const before = places(picture('googleOverlay', 1, 2), picture('removed', 0, 0, 200))
  expect(placesToRestore(before, places(picture('googleOverlay', 1, 2)))).toEqual([])
})

test('resizing a picture is no move, nor is a picture that joins', () => {
  const before = places(picture('own', 0, 0, 200))
  const after = places(picture('own', 50, 25, 100), picture('new', 0, 0, 10))
  expect(movedPlaces(before, after, ['own', 'new'])).toEqual([[], []])
})

test('a move counts while its picture lies where it went', () => {
  const before = places(picture('googleOverlay', 0, 0), picture('own', 0, 0, 200))
  const after = places(picture('googleOverlay', 0, 0), picture('own', 5, 0, 200))
  const [from, to] = movedPlaces(before, after, ['googleOverlay', 'own'])
  expect(placesToRestore(from, after)).toEqual([{ id: 'own', offsetX: 0, offsetY: 0 }])
  expect([after, before, []].map(now => areAt(to, now, 0.01))).toEqual([true, false, false])
})
