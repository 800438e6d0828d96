// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { guideSteps } from '../../../course/draft/steps/studio-steps'
import { customAssetTags } from '../../../course/sources/map/placed-objects'
import { shape } from '../../editor/shapes.fixture'
import { openAt, testAccount } from '../../frame/test-app'
import type { CourseMapEditor } from '../map/course-map-editor'
import { useStudioContext } from './use-studio-context'

const osmTags = customAssetTags({ key: 'k', yawDeg: 0, scale: 1, contentHash: 'h', assetId: 'ab' })
const statue = shape('statue', { surface: 'houses', renderType: 'point', osmTags })
const source = { pointsId: null, unitIds: ['unit'], editable: true, role: 'landmark' }
const empty = { features: [], layers: [], layouts: [], sources: new Map() }
const sources = { version: 1, context: {}, units: [], pointLists: [] }
const course = {
  shapes: empty,
  stored: { ...empty, features: [statue], sources: new Map([['statue', source]]) },
  sources,
  doc: { sources },
} as unknown as CourseMapEditor

function Title() {
  const { namer } = useStudioContext('course', 'houses', guideSteps, course)
  return namer.shape({ key: 'unit', kind: 'removed', noun: 'Landmark' }).row.title
}

test('a model that the draft takes off the course keeps its name', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ items: [{ id: 'ab', name: 'Old Tom' }] }))
  const page = await openAt('/', <Title />, { accounts: [testAccount('a')] })
  await vi.waitFor(() => expect(page.text()).toBe('Old Tom'))
})
