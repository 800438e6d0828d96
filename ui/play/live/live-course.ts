/** Brings together what the running game is given of a course, and what its edits may refer to. */

import { memoizeLatest } from '../../../course/basics/memoize-latest'
import { memoizePerRecord } from '../../../course/basics/memoize-per-record'
import { lookTreeMix } from '../../../course/catalogs/look/course-look'
import { onTurfTest, type TurfTest } from '../../../course/catalogs/surfaces/turf-test'
import { treePresetMix } from '../../../course/catalogs/trees/regional-planting-mixes'
import { layerOpsOnly } from '../../../course/draft/changes/change-keys'
import type { LayerChange, Offset, ShapeRow } from '../../../course/draft/changes/draft-change'
import { batchesInForce } from '../../../course/draft/changes/map-history'
import { applyRockEdits, type RockRecord, rockKey } from '../../../course/draft/plants/rock-edits'
import {
  mixSpeciesAfterEdits,
  nearestOf,
  treeEditsOf,
  treeLookupAfterEdits,
} from '../../../course/draft/plants/tree-tile-edits'
import { pointListRows } from '../../../course/draft/shapes/row-edits'
import { canvasBox } from '../../../course/geometry/canvas-geometry'
import type { Frame } from '../../../course/geometry/frame'
import type { Projector } from '../../../course/geometry/point'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import {
  bunkerLookFields,
  shapeBunkerLookFields,
} from '../../../course/live/game-edits/bunker-settings'
import type { StoredGround } from '../../../course/live/game-edits/draft-context'
import { withLiveNames, withSavedShaping } from '../../../course/live/live-layout'
import type { LiveDraft } from '../../../course/live/live-payload'
import { plantsForTheGame } from '../../../course/live/live-plants'
import { steadyList } from '../../../course/live/steady-list'
import { housesForTheGame, waterEdgesForTheGame } from '../../../course/live/studio-parts'
import { overlayOffsetsJson } from '../../../course/live/studio-records'
import { shapeNameKey } from '../../../course/live/svg-elements'
import { once } from '../../../course/once'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import { alignedFrame, datumConverter } from '../../../course/sources/trace/canvas-datum'
import type { TreeArea } from '../../../server/types/map-layers'
import type { CourseDraft } from '../../draft/course-draft'
import type { CourseMapEditor } from '../../studio/map/course-map-editor'
import { foldTreeAreaOps } from '../../studio/trees/stored/drawn-tree-areas'
import type { GameEditsPollerContext } from './game-edits-poller'
import { type NamedShape, namesInGame } from './names-in-game'

export type LiveCourse = {
  course: CourseMapEditor
  /** These are null until they are loaded. */
  ground: StoredGround | null
  rocks: readonly RockRecord[] | null
  treeAreas: readonly TreeArea[] | null
  /** Where the canopy's trees were laid, in metres east and north; only while the draft moves them. */
  canopyLaid: Offset | null
  /** False from a submit on until all of the course is read with it; meanwhile game and studio wait. */
  isRead: boolean
}

/** Changes whenever the game has to load the course anew. */
export function groundKeyOf({ doc }: CourseMapEditor): string | null {
  if (!doc) return null
  const { center, canvasSize, outerCanvasSize } = doc.frame
  return `${doc.canvas?.buildId ?? ''}@${center.join()},${canvasSize},${outerCanvasSize}`
}

const gameRowTables = new Set(['golf_shapes', 'water', 'land_cover'])

const rowsOf = memoizePerRecord(pointListRows)

function rowOfList(sources: PreparedSources, pointsId: string | null | undefined): ShapeRow | null {
  const row = pointsId ? rowsOf(sources).get(pointsId)?.row : undefined
  return row && gameRowTables.has(row.table) && (row.id || row.ref) ? row : null
}

/** Drafted alignments count: the game's places are laid onto the canvas as it is shown. */
const frameInForce = memoizeLatest(alignedFrame)

const toCanvasOf = memoizePerRecord((frame: Frame): Projector => {
  const { toCanvas } = datumConverter(frame, 'source')
  return (lon, lat) => toCanvas([lon, lat])
})

const canopyShift = memoizeLatest((offset: Offset | undefined, laid: Offset | null) =>
  offset && laid ? { east: offset.x - laid.x, north: offset.y - laid.y } : null,
)

const boxOf = memoizeLatest((canvasSize: number, outerCanvasSize: number) =>
  canvasBox(canvasSize, outerCanvasSize),
)

const mixOf = memoizeLatest(
  (treeMix: string | undefined, treePreset: string | undefined) =>
    lookTreeMix({ ...(treeMix && { treeMix }) }) ?? treePresetMix(treePreset ?? ''),
)

export function createLiveDraftBuilder() {
  const houses = housesForTheGame()
  const waterEdges = waterEdgesForTheGame()
  const plants = plantsForTheGame()
  const imagery = memoizeLatest(overlayOffsetsJson)
  return (live: LiveCourse, draft: CourseDraft): LiveDraft | null => {
    const { doc, shapes, stored, base, sources, layerChanges, treeTiles, look } = live.course
    if (!live.isRead || !doc || !shapes || !stored) return null
    const frame = frameInForce(doc.frame, draft.align.survey?.offset)
    const { canvasSize, outerCanvasSize } = frame
    const { features, scenery } = houses(shapes, base?.doc ?? stored, doc.scenery, frame)
    const planted = {
      trees: treeTiles?.tiles ?? null,
      rocks: live.rocks,
      mix: mixOf(look.treeMix, look.treePreset),
      toCanvas: toCanvasOf(frame),
      canvasSize,
      shift: canopyShift(draft.align.canopy?.offset, live.canopyLaid),
      box: boxOf(canvasSize, outerCanvasSize),
    }
    return {
      layout: {
        ...shapes,
        features: sources ? withSavedShaping(features, shapes.sources, sources) : features,
      },
      namesInGame: namesInGame(doc.courseId, stored),
      layoutChanges: draft.slot('layout'),
      gameChanges: layerChanges,
      rowOf: id => (sources ? rowOfList(sources, shapes.sources.get(id)?.pointsId) : null),
      storedGround: live.ground?.blocks ?? null,
      parts: {
        ...plants(planted, layerChanges, shapes.features),
        scenery,
        imagery: imagery(draft.align.overlays),
        waterEdges: sources ? waterEdges(sources, shapes, layerChanges, canvasSize) : null,
      },
    }
  }
}

/** The point lists of the shapes that the game has, by what it calls these. */
const gameShapes = memoizeLatest(
  ({ features, sources }: LayoutDocument, names: readonly NamedShape[]) => {
    const lists = new Map<string, string>()
    const bunkers: [nameKey: string, pointsId: string][] = []
    for (const { id, name, surface } of withLiveNames(features, names)) {
      const pointsId = sources.get(id)?.pointsId
      if (!pointsId) continue
      const nameKey = shapeNameKey(name)
      lists.set(nameKey, pointsId)
      if (surface === 'sand') bunkers.push([nameKey, pointsId])
    }
    return { lists, bunkers }
  },
)

const bunkerFields = memoizeLatest(
  (
    sources: PreparedSources,
    shapes: LayoutDocument,
    names: readonly NamedShape[],
    isDesert: boolean,
  ) => ({
    ...bunkerLookFields(sources, isDesert ? 'desert' : 'parkland'),
    ...shapeBunkerLookFields(sources, gameShapes(shapes, names).bunkers),
  }),
)

/**
 * The course's look with that of its bunkers, which the map's settings hold. Null until these are
 * known, also after a submit: the game would reshape every bunker, and again a moment later.
 */
export function gameLook(course: CourseMapEditor): Readonly<Record<string, string>> | null {
  const { doc, stored } = course
  return lookWithBunkers(course, doc && stored ? namesInGame(doc.courseId, stored) : null)
}

const lookWithBunkers = memoizeLatest(
  (course: CourseMapEditor, names: readonly NamedShape[] | null) => {
    const { doc, look, shapes, base, stored, buildError } = course
    const sources = course.sources ?? base?.sources
    if (!doc || !((shapes && stored) || buildError)) return null
    return sources && stored && names
      ? { ...look, ...bunkerFields(sources, shapes ?? stored, names, look.ground === 'desert') }
      : look
  },
)

const treeChanges = steadyList<LayerChange>()
const treeLookup = memoizeLatest(treeLookupAfterEdits)

export function editedCourse(
  live: LiveCourse,
  draft: CourseDraft,
  /** Those of a game that has closed. */
  shapeNames: readonly NamedShape[] | undefined,
): GameEditsPollerContext | null {
  const { course, ground, rocks, treeAreas, canopyLaid } = live
  const { doc, base, stored, treeTiles } = course
  if (!live.isRead || !doc || !base || !stored) return null
  const drafted = [...draft.look].map(([field, { value }]) => [field, value] as const)
  const look = { ...doc.look.shown, ...Object.fromEntries(drafted) }
  const changes = layerOpsOnly(batchesInForce(draft.map).flat())
  const tiles = treeTiles?.tiles ?? []
  const shift = canopyShift(draft.align.canopy?.offset, canopyLaid)
  const frame = frameInForce(doc.frame, draft.align.survey?.offset)
  const trees = () =>
    treeLookup(tiles, treeChanges(changes.filter(({ op }) => op === 'tree')), shift)
  const mixSpecies = once(() => {
    const mix = mixOf(look.treeMix, look.treePreset)
    const onTurf = onTurfTest((course.shapes ?? stored).features, mix)
    const toCanvas = toCanvasOf(frame)
    const isOnTurf: TurfTest | null = onTurf && (([lon, lat]) => onTurf(toCanvas(lon, lat)))
    return mixSpeciesAfterEdits(tiles, changes, shift, mix, isOnTurf)
  })
  const standing = () => applyRockEdits(rocks ?? [], changes)
  const names = shapeNames ?? namesInGame(doc.courseId, stored)
  const { lists } = gameShapes(course.shapes ?? stored, names)
  const listOfShape = (shapeId: string) => lists.get(shapeId) ?? null
  return {
    draft,
    // The map's value follows the draft a little later.
    sources: course.latest().sources ?? null,
    frame,
    storedGround: ground,
    areas: treeAreas && (() => foldTreeAreaOps(treeAreas, treeEditsOf(changes))),
    holeLayouts: (course.shapes ?? stored).layouts,
    look,
    setLook: course.setLook,
    listOfShape,
    rowOfShape: shapeId => rowOfList(base.sources, listOfShape(shapeId)),
    treeAt: (lon, lat) => trees().at(lon, lat),
    hasTree: id => !treeTiles || trees().has(id),
    assignedSpeciesOf: id => mixSpecies()(id),
    rockOf: id => standing().find(rock => rockKey(rock) === id) ?? null,
    rockAt: (lon, lat) =>
      nearestOf(
        standing().map(rock => [rock, rock] as const),
        { lon, lat },
        rockReach,
      ),
  }
}

const rockReach = 1.5
