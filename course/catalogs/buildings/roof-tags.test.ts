/*
 * Pins how roof tags are read, edited, compared and put into words. Tag records go through
 * readRoofTags and applyRoofEdit, and an edited record is then compared with its source by
 * roofTagsDiffer. The last test follows single values: who set them, and how they are shown.
 */
import { expect, test } from 'vitest'
import { applyRoofEdit, readRoofTags, roofTagsDiffer, roofValueOrigin } from './roof-tags'
import { roofTagValueText } from './roof-words'

// A row names just the facts it is about. 85 is already too steep to count, WSW is the eleventh
// step of 22.5 degrees, and 'constructor' must not find an inherited object member.
test.each([
  [{ 'roof:angle': '85' }, { pitchDeg: null }],
  [{ 'roof:angle': '-5' }, { pitchDeg: null }],
  [{ 'roof:angle': '12,5 deg' }, { pitchDeg: 12.5 }],
  [{ 'building:levels': '3;4' }, { levels: 3 }],
  [{ 'roof:direction': 'WSW' }, { directionDeg: 247.5 }],
  [{ 'roof:direction': '-90' }, { directionDeg: 270 }],
  [{ 'roof:direction': 'north' }, { directionDeg: null }],
  [
    { height: '0', 'roof:height': '0' },
    { heightM: null, roofHeightM: 0 },
  ],
  [{ 'roof:shape': ' Mansard ' }, { shape: 'hipped' }],
  [{ 'roof:shape': 'constructor' }, { shape: 'flat' }],
])('%o reads as %o', (tags, facts) => {
  expect(readRoofTags(tags as Record<string, string>)).toMatchObject(facts)
})

test('an edit drops the tags that would contradict it', () => {
  const gabled = {
    building: 'yes',
    'roof:shape': 'gabled',
    'roof:angle': '30',
    'roof:direction': '90',
    'roof:height': '2',
  }
  // Angle, direction and height all describe a slope, so none of them survives a flat shape.
  expect(applyRoofEdit(gabled, { shape: 'flat' })).toEqual({
    building: 'yes',
    'roof:shape': 'flat',
  })
  // 359.6 is rounded after it is wrapped, so it becomes 360 and not 0. Removing the pitch also
  // removes roof:height.
  const turned = applyRoofEdit(gabled, { heightM: 7.04, pitchDeg: null, directionDeg: 359.6 })
  expect(turned).toEqual({
    building: 'yes',
    height: '7',
    'roof:shape': 'gabled',
    'roof:direction': '360',
  })
  // The building tag is not among the compared keys.
  expect(roofTagsDiffer(gabled, { ...gabled, building: 'house' })).toBe(false)
  expect(roofTagsDiffer(gabled, turned)).toBe(true)
})

test('where a value comes from, and its words', () => {
  const building = { edited: ['height'], measured: ['height', 'roof:shape'] }
  const tags = { height: '5', 'roof:shape': 'flat', 'roof:angle': '3' }
  // Height is in both lists, and the player's edit wins.
  expect(roofValueOrigin('height', tags, building)).toBe('player')
  expect(roofValueOrigin('roof:shape', tags, building)).toBe('measured')
  expect(roofValueOrigin('roof:angle', tags, building)).toBe('mapped')
  expect(roofValueOrigin('roof:height', tags, building)).toBe('default')

  expect(roofTagValueText('height', '7.04')).toBe('7 m')
  expect(roofTagValueText('height', "20'")).toBe("20'")
  expect(roofTagValueText('roof:shape', 'half_dome')).toBe('half dome')
  expect(roofTagValueText('roof:direction', '338')).toBe('338° (N)')
  expect(roofTagValueText('roof:angle', undefined)).toBe('(none)')
})
