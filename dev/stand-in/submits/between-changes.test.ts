/** What changes of one submit mean for each other, and for what the course has already. */
import { expect, test } from 'vitest'
import type { OsmTags } from '../../../course/catalogs/osm-element'
import type { TreeEdit } from '../../../course/draft/changes/draft-change'
import type { LatLon, Point, Ring } from '../../../course/geometry/point'
import { libraryObjectTags } from '../../../course/sources/map/placed-objects'
import { datumConverter } from '../../../course/sources/trace/canvas-datum'
import { treeTile } from '../../../course/sources/trace/row-source-provider'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import type { TreeTileText } from '../../../course/sources/trace/trace-input'
import { treeIdAt } from '../../../course/sources/trees/tree-tile-grid'
import { playerAtStandIn } from '../player.fixture'
import { treesOn } from '../world/course/placed-things'

const { call, submit } = await playerAtStandIn()

const courseId = '00000000-0000-4000-8000-000100000001'

async function readTrees() {
  const { treeTiles } = await call(`/api/directory/${courseId}/shapes`)
  return treesOn((treeTiles as TreeTileText[]).flatMap(treeTile)).map(({ id }) => id)
}

const plant = (...edits: TreeEdit[]) =>
  submit(
    courseId,
    edits.map(edit => ({ op: 'tree', edit })),
  )
const idOf = ({ lon, lat }: LatLon) => treeIdAt(lon, lat)

test('trees go by their places: two drafts may call theirs alike, and a moved one outlives an area', async () => {
  const [here, there, away] = [8.95, 8.951, 8.96].map(lon => ({ lon, lat: 49.17 }))
  await plant({ op: 'add', ref: 'new:tree:1', tree: here! })
  await plant({ op: 'add', ref: 'new:tree:1', tree: there! })
  expect(await readTrees()).toEqual(expect.arrayContaining([idOf(here!), idOf(there!)]))

  const [west, east, south, north] = [8.9499, 8.9501, 49.1699, 49.1701]
  const around: Ring = [
    [west!, south!],
    [east!, south!],
    [east!, north!],
    [west!, north!],
  ]
  await plant(
    { op: 'move', id: idOf(here!), ...away! },
    { op: 'area', areaId: null, ref: 'new:area:1', polygons: [[around]], spacingM: 50, mix: null },
  )
  const trees = await readTrees()
  expect(trees).toContain(idOf(away!))
  expect(trees).not.toContain(idOf(here!))
})

async function readObjects() {
  const { input, frame } = await call(`/api/directory/${courseId}/editor`)
  const rows = await call(`/api/directory/${courseId}/shapes`)
  const traced = await sourcesFromRows(courseId, input, { ...rows, treeTiles: [] })
  const { toLonLat } = datumConverter(frame, 'ground')
  const objects = traced.sources.units.flatMap(({ slot, value }) => {
    const { point, tags } = value as { point: Point; tags: OsmTags }
    return slot === 'osmCtx.landmarks' ? { name: tags.name, at: toLonLat(point) } : []
  })
  return { traced, frame, objects }
}

test('a placed object keeps its name, and stays where it was put when the footprint moves along', async () => {
  const { traced, frame } = await readObjects()
  const placed = { key: 'k', yawDeg: 0, scale: 1 }
  const tags = { ...libraryObjectTags({ ...placed, objectType: 'bench' }), name: 'Old Tom' }
  const value = { type: 'object', point: [400, 300], tags }
  const model = { ...placed, instance: 'own', assetId: 'a', contentHash: 'h' }
  await submit(
    courseId,
    [
      { op: 'canvas', centerLat: 49.172, centerLon: 9, innerMeters: 1500, outerMeters: 3000 },
      { op: 'add', unitId: 'bench', slot: 'osmCtx.landmarks', value, pointLists: [] },
      { op: 'customAssets', placements: [{ ...model, canvasX: 420, canvasY: 300 }] },
    ],
    traced,
  )
  const { toLonLat } = datumConverter(frame, 'ground')
  const near = (degrees: number) => expect.closeTo(degrees, 6)
  const { objects } = await readObjects()
  expect(objects.map(({ name, at }) => [name, at])).toEqual([
    ['Old Tom', toLonLat([400, 300]).map(near)],
    [undefined, toLonLat([420, 300]).map(near)],
  ])
})
