import type { LayoutOp, ShapeSettingChange } from '../course/draft/changes/draft-change'
import type { Point } from '../course/geometry/point'
import { LayoutBuilds } from '../course/layout/layout-builds'
import type { LayoutDocument } from '../course/layout/layout-document'
import { type GridBlock, groundCellOf } from '../course/live/ground-grid'
import {
  buildLivePayload,
  type LiveDraft,
  type LiveFiles,
  noStudioParts,
} from '../course/live/live-payload'
import { housesForTheGame, waterEdgesForTheGame } from '../course/live/studio-parts'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import type { Figure } from './figure'

const edits = 30
const groundBlocks = 2000

/** What an edit costs the page before the game's files are on their way, and how much is sent. */
export async function run(): Promise<Figure[]> {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const builds = new LayoutBuilds()
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  builds.receive({ type: 'course', courseKey: 1, course })
  const { patch } = builds.receive({ type: 'build', courseKey: 1, seq: 1, ops: [] })!
  const { sources: origins, ...built } = structuredClone(patch)!
  const stored = { ...built, sources: new Map(origins) } as unknown as LayoutDocument
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters } = input
  const projection = {
    center,
    outputCrs,
    osmShiftMeters,
    canvasSizeMeters: canvasSize,
    outerCanvasSizeMeters: outerCanvasSize,
  }
  const facts = { projection, holeLayouts: [] }
  const draft: LiveDraft = {
    layout: { ...stored, layouts: stored.layouts ?? [] },
    namesInGame: stored.features,
    layoutChanges: [] satisfies LayoutOp[],
    gameChanges: [] satisfies ShapeSettingChange[],
    rowOf: () => null,
    storedGround: reshaped(center),
    parts: noStudioParts,
  }

  const houses = housesForTheGame()
  const waters = waterEdgesForTheGame()
  const time = (next: LiveDraft): [number, LiveFiles] => {
    const start = performance.now()
    const { features, scenery } = houses(next.layout, stored, null, input)
    const drawn = { ...stored, ...next.layout }
    const waterEdges = waters(sources, drawn, next.gameChanges, canvasSize)
    const parts = { ...noStudioParts, scenery, waterEdges }
    const files = buildLivePayload(
      courseId,
      { ...next, layout: { ...next.layout, features: [...features] }, parts },
      facts,
    )
    return [performance.now() - start, files]
  }
  const [first, files] = time(draft)
  console.log(
    `the whole course, ${stored.features.length} shapes and ${groundBlocks} blocks of ground: ${first.toFixed(0)} ms`,
  )
  const fairway = stored.features.findIndex(({ surface }) => surface === 'fairway')
  const moved = report('a fairway moved', edits, index => {
    const features = [...draft.layout.features]
    const points = features[fairway]!.points.map(([x, y]): Point => [x + index, y])
    features[fairway] = { ...features[fairway]!, points }
    return time({ ...draft, layout: { ...draft.layout, features } })
  })
  report('a block of ground reshaped', edits, index => {
    const storedGround = [...draft.storedGround!]
    const block = storedGround[900]!
    storedGround[900] = { ...block, deltasCm: block.deltasCm.map(delta => delta + index) }
    return time({ ...draft, storedGround })
  })
  const unchanged = report('nothing changed', edits, () => time({ ...draft }))
  console.log(
    `sent: shapes ${kB(files.layoutShapes.length)}, drawing ${kB(files.layoutSvg.length)}; after an edit of the ground ${kB(files.studio.ground!.length)}`,
  )
  return [
    { what: 'edit to game, a fairway', value: moved, aim: 20, unit: 'ms' },
    { what: 'edit to game, nothing changed', value: unchanged, aim: 10, unit: 'ms' },
  ]
}

const kB = (length: number) => `${(length / 1000).toFixed(0)} kB`

function report(what: string, count: number, edit: (index: number) => [number, LiveFiles]) {
  const times = Array.from({ length: count }, (_, index) => edit(index + 1)[0]).sort(
    (a, b) => a - b,
  )
  console.log(`${what}: ${times[count >> 1]!.toFixed(1)} ms (${times[0]!.toFixed(1)} at best)`)
  return times[count >> 1]!
}

function reshaped([lon, lat]: Point): GridBlock[] {
  const { row, col } = groundCellOf(lon, lat)
  return Array.from({ length: groundBlocks }, (_, index) => ({
    row: row + Math.floor(index / 50),
    col: col + (index % 50),
    terrainId: 'survey',
    deltasCm: Array.from({ length: 256 }, (_, sample) => ((sample * 7 + index) % 300) / 10),
  }))
}
