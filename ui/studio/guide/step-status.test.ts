import { expect, test } from 'vitest'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import type { EditableCard } from '../../../server/types/directory-course'
import { newCourseCard } from '../card/record-cells'
import { stepStatusLines, terrainGateReason } from './step-status'

type CourseFields = Partial<EditableCard['course']>

const listed = (course: CourseFields, club: Partial<EditableCard['club']> = {}): EditableCard => ({
  ...newCourseCard,
  course: { ...newCourseCard.course, ...course },
  club: { ...newCourseCard.club!, ...club },
})

test.each([
  [undefined, null],
  [null, "Place the course's footprint, then build its terrain and imagery on the Terrain step"],
  [{ build: 'building' }, "The course's terrain is still being built"],
  [{ build: 'not_built' }, "Build the course's terrain and imagery on the Terrain step first"],
  [{ build: 'built' }, "Fetch the course's imagery on the Terrain step first"],
  [{ build: 'built', imagery: true }, null],
] as const)('terrain %o shuts the map steps: %s', (terrain, reason) => {
  expect(terrainGateReason(listed({ terrain }))).toBe(reason)
})

const nothing = { card: [], coverage: [], expectedHoles: 0, footprintDrafted: false }
const position = { lat: 1, lon: 2 }

test.each([
  { record: listed({}), club: 'todo No course name', terrain: 'todo Not placed' },
  { record: listed({ name: 'Heath', position }), club: 'todo No town', terrain: 'ok Placed' },
  {
    record: listed({ name: 'Heath', position, terrain: { build: 'built' } }, { cityId: 't' }),
    club: 'ok Heath',
    terrain: 'todo No imagery',
  },
  {
    record: listed({ name: 'Heath', terrain: { build: 'built' } }, { cityId: 't', name: 'GC' }),
    club: 'ok GC',
    terrain: 'todo Not placed',
  },
])('$club, $terrain', ({ record, club, terrain }) => {
  const lines = stepStatusLines({ ...nothing, record })
  const text = (id: string) => `${lines[id]?.tone} ${lines[id]?.text}`
  expect([text('club'), text('terrain')]).toEqual([club, terrain])
})

test('a drafted footprint says so whatever stands there', () => {
  const record = listed({ name: 'Heath', position, terrain: { build: 'not_built' } })
  const lines = stepStatusLines({ ...nothing, record, footprintDrafted: true })
  expect(lines.terrain).toEqual({ tone: 'info', text: 'In your draft' })
})

test("a town is the club's as soon as the draft has it", () => {
  const town = { table: 'clubs', rowId: 'gc', field: 'cityId', value: 'heathbridge' }
  const record = listed({ name: 'Heath', clubId: 'gc' }, { id: 'gc', name: 'GC' })
  const editedCells = new Map([[cardDraftKey(town), town]])
  expect(stepStatusLines({ ...nothing, record, editedCells }).club).toEqual({
    tone: 'ok',
    text: 'GC',
  })
})

test('the card and the map are counted', () => {
  const card = Array.from({ length: 17 }, (_, index) => ({
    number: index + 1,
    par: 4,
    yardages: index === 3 ? 0 : 2,
  }))
  const surfaces = ['sand', 'sand', 'rough', 'houses', 'path', 'out_of_bounds']
  const shapes: LayoutDocument = {
    layers: [],
    layouts: [],
    features: surfaces.map((surface, index) => ({ id: `${index}`, surface }) as LayoutFeature),
    // The second bunker was worked out from others.
    sources: new Map(
      surfaces.map((_, index) => [
        `${index}`,
        { pointsId: null, unitIds: [], role: '', editable: index !== 1 },
      ]),
    ),
  }
  const lines = stepStatusLines({ ...nothing, card, expectedHoles: 18, shapes, trees: 4200 })
  expect(Object.fromEntries(Object.entries(lines).map(([id, { text }]) => [id, text]))).toEqual({
    scorecard: '1 hole to do',
    teeCard: '1 hole to do',
    golf: '0 greens · 2 shapes',
    landcover: '0 land cover shapes',
    houses: '1 building',
    roads: '1 road or path',
    trees: '4,200 trees',
  })
})
