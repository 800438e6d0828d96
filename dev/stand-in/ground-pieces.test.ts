import { expect, test } from 'vitest'
import { withLiveRows } from '../../course/draft/changeset'
import type { SourceEdit } from '../../course/draft/draft-change'
import type { Point } from '../../course/geometry/point'
import { ringArea } from '../../course/geometry/ring-area'
import { pointsIdOf } from '../../course/sources/document/source-refs'
import { sourcesFromRows } from '../../course/sources/trace/sources-from-rows'
import { applyChanges } from './apply-changes'
import { asStored } from './stored-places'
import { makeCourse, newClub } from './world/course/course'
import { box, lonLatOn } from './world/course/small-course'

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

test.each(['groundBands', 'osmCtx.landcoverRings'])(
  'a piece of %s is reshaped and removed by itself',
  async slot => {
    const piecesOf = ({ sources }: Awaited<ReturnType<typeof read>>) =>
      sources.units
        .filter(unit => unit.slot === slot)
        .map(unit => {
          const id = pointsIdOf((unit.value as { points: unknown }).points)
          return { unit, list: sources.pointLists.find(list => list.id === id)! }
        })
    const areas = async () =>
      piecesOf(await read())
        .map(({ list }) => Math.round(ringArea(list.points)))
        .sort((a, b) => a - b)
    const submit = async (edit: (piece: ReturnType<typeof piecesOf>[number]) => SourceEdit) => {
      const live = await read()
      const { changes } = withLiveRows([edit(piecesOf(live)[0]!)], live)
      applyChanges(course, asStored(changes, course, live), live)
      return areas()
    }
    expect(await areas()).toEqual([1800, 1800])
    const wider = await submit(({ list }) => {
      const middle = list.points.reduce((sum, [, y]) => sum + y, 0) / list.points.length
      const points = list.points.map(([x, y]): Point => [x, middle + (y - middle) * 2])
      return { op: 'points', pointsId: list.id, points }
    })
    expect(wider).toEqual([1800, 3600])
    expect(await submit(({ unit }) => ({ op: 'remove', unitId: unit.id }))).toHaveLength(1)
  },
)
