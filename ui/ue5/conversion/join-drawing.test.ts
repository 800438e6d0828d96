/*
 * Checks the logic behind the conversion screens without rendering anything: order, rings and
 * paint of the drawn shapes, grouping of changes, the split of the world into two layers, the size
 * of the tree picture, the sentences and the reading of the export log. The first two tests share
 * one small map of six shapes; the others bring their own input.
 */
import { expect, test } from 'vitest'
import type { JoinMap, JoinPreview, WorldMap } from '../../../server/types/directory-ue5'
import type { Ring } from '../../../server/types/place'
import { afterExportLine, exportStarting, exportWords } from './export-progress'
import { changeGroups, shapePaint, shapesToDraw } from './join-drawing'
import { joiningWords, summaryWords } from './join-words'
import { placeDots } from './tree-dots-image'
import { worldShapes } from './world-layer'

const ring: Ring = [
  [0, 0],
  [1, 0],
  [1, 1],
]
/**
 * Differs from ring in two corners, so a test can tell the old outline of a shape from its new
 * one.
 */
const before: Ring = [
  [0, 0],
  [2, 0],
  [2, 2],
]
const shape = (id: string, kind: string, change: JoinMap['shapes'][number]['change']) => ({
  id,
  kind,
  change,
  rings: [ring],
})
/**
 * The shapes are listed in another order than they are drawn in, so the tests notice a missing
 * sort. sand1 and sand2 agree in kind and change; their order comes from the sort being stable.
 */
const map: JoinMap = {
  shapes: [
    shape('hut', 'building', 'kept'),
    shape('own', 'bunker', 'added'),
    { ...shape('cut', 'fairway', 'cut'), was: [before] },
    shape('gone', 'green', 'replaced'),
    shape('sand1', 'bunker', 'replaced'),
    shape('sand2', 'bunker', 'replaced'),
  ],
  holes: { now: [], after: [] },
}

test('each view has its own shapes, and what goes lies below what comes', () => {
  const now = shapesToDraw(map, 'now')
  // "own" is missing because an added shape isn't on the course yet. The replaced shapes come
  // first, and the building comes last even though kept and cut have the same rank.
  expect(now.map(({ id }) => id)).toEqual(['sand1', 'sand2', 'gone', 'cut', 'hut'])
  // Index 3 is the cut fairway, which shows its former outline now and its new one after joining.
  expect(now[3]!.rings).toEqual([before])
  const after = shapesToDraw(map, 'after')
  expect(after.map(({ id }) => id)).toEqual(['sand1', 'sand2', 'gone', 'cut', 'own', 'hut'])
  expect(after[3]!.rings).toEqual([ring])
})

test('changes are grouped, and what is looked at stands out', () => {
  // The kept building is in no group. Two replaced bunkers go before one replaced green because
  // the larger group comes first.
  const groups = changeGroups(map)
  expect(groups.map(({ change, kind, ids }) => `${change} ${kind} ${ids.length}`)).toEqual([
    'added bunker 1',
    'replaced bunker 2',
    'replaced green 1',
    'cut fairway 1',
  ])
  // Relies on the drawing order of the test above; the gap skips sand2.
  const [sand, , green, cut] = shapesToDraw(map, 'after')
  // Group 1 is the replaced bunkers, so sand1 gets the white edge of a picked shape while the
  // green is dimmed.
  const picked = new Set(groups[1]!.ids)
  expect(shapePaint(sand!, { focus: null, picked })).toMatchObject({ stroke: '#ffffff' })
  expect(shapePaint(green!, { focus: null, picked })).toMatchObject({ opacity: 0.4 })
  expect(shapePaint(cut!, { focus: 'cut', picked: null })).toMatchObject({ dash: [6, 3] })
  // With neither a focus nor a pick, a filled shape has no edge at all.
  expect(shapePaint(cut!, { focus: null, picked: null })).not.toHaveProperty('stroke')
})

test('a fence lies over the course as a line, a lake below it as an area', () => {
  const world: WorldMap = {
    box: { minLon: 0, minLat: 0, maxLon: 1, maxLat: 1 },
    features: ['fence', 'lake', 'tee_area', 'tree_area'].map(surface => ({
      surface,
      rings: [ring],
    })),
    points: [],
    trees: [],
  }
  // tee_area is in the set of surfaces to leave out, so it appears in neither part.
  const drawn = (part: 'under' | 'over') =>
    worldShapes(world, { lon: 0, lat: 0 }, new Set(['tee_area']), part).map(
      ({ surface, renderType }) => `${surface} ${renderType}`,
    )
  expect(drawn('over')).toEqual(['fence line'])
  expect(drawn('under')).toEqual(['lake polygon', 'trees polygon'])
})

test('the picture of the trees is as large as it may be', () => {
  expect(placeDots([], { lon: 0, lat: 0 }, 1)).toBeNull()
  // A single tree at the origin fills the picture: a centre at 2048 with a radius of 2048 reaches
  // from 0 to 4096.
  const { pixels } = placeDots([[0, 0, 8]], { lon: 0, lat: 0 }, 1)!
  expect(pixels).toMatchObject({ width: 4096, height: 4096, circles: [{ x: 2048, radius: 2048 }] })
})

test('what joining does is told in sentences', () => {
  // Holds just the fields that the two sentences need, hence the cast.
  const preview = {
    filed: 'draft',
    missing: ['a', 'b', 'c', 'd'],
    layoutChanges: 1,
    trees: { theirs: 1200, replaced: 3 },
    buildings: 2,
  } as JoinPreview
  // Three of the four missing things are named, and an ellipsis stands for the rest.
  expect(joiningWords(preview)).toMatch(/submit \(still to do: a; b; c; …\)\.$/)
  expect(summaryWords(preview)).toBe(
    "1 tee, pin and aim point change. 1,200 of your trees come over; 3 of the course's on the same spots go. 2 of your buildings come over; the rest are houses already on the map.",
  )
})

test('the log of the editor tells how far its export is', () => {
  const lines = [
    'PY_CUSTOM_ASSETS_STEP opening',
    'PY_CUSTOM_ASSETS: 240 actors, 3 the creator’s',
    'PY_CUSTOM_ASSETS_MESH 2/5 Starter hut ',
    'LogPython: something else',
  ]
  // The last line is unknown and leaves the progress as it was, so the words still tell of mesh 2.
  const last = lines.reduce(afterExportLine, exportStarting)
  expect(exportWords(last)).toBe('Exporting Starter hut (2 of 5)')
})
