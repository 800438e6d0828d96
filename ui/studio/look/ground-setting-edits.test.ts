import { expect, test } from 'vitest'
import type { GroundSetting } from '../../../course/catalogs/surfaces/ground-settings'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import { clearForCourse, clearForShapes, effectiveLooks } from './ground-setting-edits'

const key = 'bunkers.lipCm'

/** Two bunkers, of which the first brings a lip of its own. */
function course(...settings: GroundSetting[]): PreparedSources {
  const ring = (id: string, look?: object) => ({ id, points: [], ...(look && { look }) })
  return {
    version: 1,
    context: {},
    pointLists: [ring('own', { bunkerLipCm: 30 }), ring('plain')] as PreparedSources['pointLists'],
    units: settings.map((value, index) => ({ id: `s${index}`, slot: 'groundSettings', value })),
  }
}
const added = (setting: GroundSetting) => expect.objectContaining({ op: 'add', value: setting })

test('a shape goes back to the course only when its own value is ruled out', () => {
  const set = course({ key, value: 50, shape: 'own' }, { key, value: 60, shape: 'plain' })
  expect(effectiveLooks(set).get('plain')).toEqual({ bunkerLipCm: 60 })
  expect(clearForShapes(set, [key], ['own', 'plain'])).toEqual([
    { op: 'unit', unitId: 's0', value: { key, value: null, shape: 'own' } },
    { op: 'remove', unitId: 's1' },
  ])
  expect(clearForShapes(course(), [key], ['own', 'plain'])).toEqual([
    added({ key, value: null, shape: 'own' }),
  ])
})

test("the course's setting goes, or rules out what shapes bring", () => {
  expect(clearForCourse(course({ key, value: 50 }), key, ['own'])).toEqual([
    { op: 'remove', unitId: 's0' },
  ])
  expect(clearForCourse(course(), key, ['own'])).toEqual([added({ key, value: null })])
  expect(clearForCourse(course(), key, ['plain'])).toEqual([])
})
