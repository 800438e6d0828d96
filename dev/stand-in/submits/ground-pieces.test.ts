import { expect, test } from 'vitest'
import type { GroundSetting } from '../../../course/catalogs/surfaces/ground-settings'
import type { SourceEdit } from '../../../course/draft/changes/draft-change'
import { withRows } from '../../../course/draft/submit/changeset'
import type { Point } from '../../../course/geometry/point'
import { ringArea } from '../../../course/geometry/ring-area'
import type { PointList, SourceUnit } from '../../../course/sources/document/prepared-sources'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import { makeCourse, newClub } from '../world/course/course'
import { box, lonLatOn } from '../world/course/small-course'
import { applyChanges } from './apply-changes'
import { pointListOf } from './map-rows'
import { asStored } from './stored-places'

const course = makeCourse(900, newClub('club', 'Dunes'), 'Dunes', [3])
const toLonLat = lonLatOn(course.frame)

// ┌──────┬──────┐
// │     ┌┴┐     │   Ground with an opening is drawn in two pieces.
// │     └┬┘     │
// └──────┴──────┘
const whole = toLonLat(box([300, 300], 100, 40))
const opening = toLonLat(box([300, 300], 20, 20))
const geometry = (points: Point[]) => points.map(([lon, lat]) => ({ lon, lat }))
const member = (ref: number, role: string, points: Point[]) => ({
  type: 'way',
  ref,
  role,
  geometry: geometry(points),
})

course.golf.push({
  id: '00000000-0000-4000-8000-00000000ab01',
  kind: 'desert',
  rings: [
    { role: 'outer', points: whole },
    { role: 'inner', points: opening },
  ],
})
course.rows.map!.landcover!.elements.push({
  type: 'relation',
  id: 77,
  tags: { natural: 'heath' },
  members: [member(78, 'outer', whole), member(79, 'inner', opening)],
})

const read = async () => {
  const input = { ...course.frame, directoryId: course.id }
  return sourcesFromRows(course.id, input, { ...course.rows, golf: course.golf, revision: 1 })
}

type Piece = { unit: SourceUnit; list: PointList }

const piecesOf = ({ sources }: Awaited<ReturnType<typeof read>>, slot: string): Piece[] =>
  sources.units
    .filter(unit => unit.slot === slot)
    .map(unit => {
      const id = pointListOf(unit.value)
      return { unit, list: sources.pointLists.find(list => list.id === id)! }
    })

const areas = async (slot: string) =>
  piecesOf(await read(), slot)
    .map(({ list }) => Math.round(ringArea(list.points)))
    .sort((a, b) => a - b)

/** Edits the first piece, and answers how large all of them are then. */
async function submit(slot: string, edit: (piece: Piece) => SourceEdit) {
  const traced = await read()
  const { changes } = withRows([edit(piecesOf(traced, slot)[0]!)], traced)
  applyChanges(course, asStored(changes, course, traced), traced)
  return areas(slot)
}

function widen({ list }: Piece): SourceEdit {
  const middle = list.points.reduce((sum, [, y]) => sum + y, 0) / list.points.length
  const points = list.points.map(([x, y]): Point => [x, middle + (y - middle) * 2])
  return { op: 'points', pointsId: list.id, points }
}

const remove = ({ unit }: Piece): SourceEdit => ({ op: 'remove', unitId: unit.id })

test('pieces keep their names when one of them is edited', async () => {
  const listIds = async () => piecesOf(await read(), 'groundBands').map(({ list }) => list.id)
  course.units = (await listIds()).map(shape => {
    return {
      id: shape,
      slot: 'groundSettings',
      value: { key: 'shape.name', value: 'Dunes', shape },
    }
  })
  await submit('groundBands', ({ list: { id, points } }) => ({
    op: 'points',
    pointsId: id,
    points,
  }))
  const named = course.units.map(({ value }) => (value as GroundSetting).shape)
  expect(named.sort()).toEqual((await listIds()).sort())
})

test.each(['groundBands', 'osmCtx.landcoverRings'])(
  'a piece of %s is reshaped and removed by itself',
  async slot => {
    expect(await areas(slot)).toEqual([1800, 1800])
    expect(await submit(slot, widen)).toEqual([1800, 3600])
    expect(await submit(slot, remove)).toHaveLength(1)
  },
)

// ┌────────────┐
// │ ┌──┐       │   The shore and the larger island are mapped in two ways each.
// │ └──┘  □    │
// └────────────┘
test.each([
  { lake: 'a lake', shoreWays: 2 },
  { lake: 'a lake whose shore lacks a way', shoreWays: 1 },
])('$lake keeps its islands, and they keep their lake', async ({ shoreWays }) => {
  const halves = (ref: number, role: string, ring: Point[]) => [
    member(ref, role, ring.slice(0, 4)),
    member(ref + 1, role, ring.slice(3)),
  ]
  const members = [
    ...halves(1, 'outer', toLonLat(box([600, 300], 100, 60))).slice(0, shoreWays),
    ...halves(3, 'inner', toLonLat(box([580, 300], 20, 20))),
    member(5, 'inner', toLonLat(box([620, 300], 10, 10))),
  ]
  const tags = { natural: 'water' }
  course.rows.map!.water!.elements = [{ type: 'relation', id: 88, tags, members }]
  const [shore, islands] = ['osmCtx.waterRings', 'osmCtx.waterIslandRings'] as const
  expect(await submit(shore, widen)).toEqual([12_000])
  expect(await areas(islands)).toEqual([100, 400])
  expect((await submit(islands, widen)).reduce((sum, area) => sum + area)).toBeGreaterThan(500)
  expect(await submit(islands, remove)).toHaveLength(1)
  expect(await areas(shore)).toEqual([12_000])
})
