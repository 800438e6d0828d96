import { expect, test } from 'vitest'
import type { Line, Point } from '../../../course/geometry/point'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import { applySourceEdits } from '../../../course/sources/document/apply-source-edits'
import { encodePreparedSources } from '../../../course/sources/document/encode-sources'
import type { OsmCtx, TracedBridge } from '../../../course/sources/map/map-context'
import { libraryObjectTags } from '../../../course/sources/map/placed-objects'
import { mapShapeList, renameEdits } from './map-shape-list'

const objectTags = libraryObjectTags({ objectType: 'bench', key: 'k', yawDeg: 0, scale: 1 })
const bench = { type: 'bench', source: '', point: [50, 50] as Point, tags: objectTags }
const points: Line = [
  [10, 10],
  [30, 10],
]
const road = { sourceIndex: 0, fromM: 0, toM: 20, tags: { name: 'Mill Lane' } }
const bridge: TracedBridge = {
  surface: 'bridge',
  kind: 'road_bridge',
  origin: 'synth',
  points,
  ...road,
}

test.each<[string, Partial<OsmCtx>, object, string]>([
  ['an object', { landmarks: [bench] }, { ...objectTags, name: 'Old Tom' }, 'Bench 1'],
  ['a bridge', { bridges: [bridge] }, { ...road.tags, 'bridge:name': 'Old Tom' }, 'Mill Lane'],
])('%s keeps its name in its tags, as its id follows from its place', (_, osmCtx, tags, usual) => {
  const input = {
    center: [8.9, 49.1] as Point,
    canvasSize: 1000,
    outerCanvasSize: 1000,
    osmShiftMeters: null,
    title: '',
    holes: [],
  }
  let sources = encodePreparedSources({ osmCtx })
  const rename = (name: string) => {
    const shapes = projectSourcesToLayout(sources, { input })
    const id = shapes.features.find(({ surface }) => surface !== 'road')!.id
    sources = applySourceEdits(
      sources,
      renameEdits(shapes, sources, id, name, () => 'new'),
    )
    const named = projectSourcesToLayout(sources, { input })
    return mapShapeList(named, sources, [id]).titles.get(id)
  }
  expect(rename('Old Tom')).toBe('Old Tom')
  expect(sources.units).toMatchObject([{ value: { tags } }])
  expect(rename('')).toBe(usual)
})
