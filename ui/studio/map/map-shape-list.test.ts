import { expect, test } from 'vitest'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import { applySourceEdits } from '../../../course/sources/document/apply-source-edits'
import { encodePreparedSources } from '../../../course/sources/document/encode-sources'
import { libraryObjectTags } from '../../../course/sources/map/placed-objects'
import { mapShapeList, renameEdits } from './map-shape-list'

test('an object keeps its name in its tags, as its id follows from its place', () => {
  const tags = libraryObjectTags({ objectType: 'bench', key: 'k', yawDeg: 0, scale: 1 })
  const bench = { type: 'bench', point: [50, 50] as [number, number], tags }
  const input = {
    center: [8.9, 49.1] as [number, number],
    canvasSize: 1000,
    outerCanvasSize: 1000,
    osmShiftMeters: null,
    title: '',
    holes: [],
  }
  let sources = encodePreparedSources({ osmCtx: { landmarks: [bench] } })
  const rename = (name: string) => {
    const shapes = projectSourcesToLayout(sources, { input })
    const { id } = shapes.features.find(({ osmTags }) => osmTags?.key === 'k')!
    sources = applySourceEdits(
      sources,
      renameEdits(shapes, sources, id, name, () => 'new'),
    )
    const named = projectSourcesToLayout(sources, { input })
    return mapShapeList(named, sources, [id]).titles.get(id)
  }
  expect(rename("Founders' bench")).toBe("Founders' bench")
  expect(sources.units).toMatchObject([{ value: { tags: { ...tags, name: "Founders' bench" } } }])
  expect(rename('')).toBe('Bench 1')
})
