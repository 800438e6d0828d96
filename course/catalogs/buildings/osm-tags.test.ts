import fc from 'fast-check'
import { expect, test } from 'vitest'
import {
  isGolfFeature,
  isGoneFeature,
  meaningfulOsmTags,
  osmTagsAttribute,
  readOsmTagsAttribute,
} from './osm-tags'

test('tags that mean nothing to a course are dropped', () => {
  expect(
    meaningfulOsmTags({ name: 'Old Barn', 'name:en': 'x', Source: 'x', 'tiger:county': 'x' }),
  ).toEqual({ name: 'Old Barn' })
  expect(meaningfulOsmTags({ note: 'x', $pts: 'x' })).toBeUndefined()
})

test('every tag survives the trip through the drawing', () => {
  const attribute = / data-osm-tags="([^"<>]*)"/
  const unescaped = (text: string) =>
    text
      .replaceAll('&quot;', '"')
      .replaceAll('&gt;', '>')
      .replaceAll('&lt;', '<')
      .replaceAll('&amp;', '&')
  fc.assert(
    fc.property(fc.dictionary(fc.string(), fc.string(), { minKeys: 1 }), tags => {
      const value = attribute.exec(osmTagsAttribute(tags))?.[1]
      expect(readOsmTagsAttribute(unescaped(value!))).toEqual({ ...tags })
    }),
  )
  expect(osmTagsAttribute({})).toBe('')
})

test('a damaged attribute gives no tags', () => {
  for (const value of ['', '{', 'null', '["a"]', '{"levels":3}']) {
    expect(readOsmTagsAttribute(value)).toBeUndefined()
  }
  expect(readOsmTagsAttribute('{"levels":3,"building":"yes"}')).toEqual({ building: 'yes' })
})

test('golf features and features that are gone', () => {
  expect(isGolfFeature({ leisure: 'golf_course' })).toBe(true)
  expect(isGolfFeature({ golf: 'clubhouse' })).toBe(false)
  expect(isGoneFeature({ building: 'demolished' })).toBe(true)
  expect(isGoneFeature({ railway: 'abandoned' })).toBe(true)
  expect(isGoneFeature({ highway: 'abandoned' })).toBe(false)
})
