/** Brings together what the running game is given of a course, and what its edits may refer to. */
import { layerOpsOnly } from '../../../course/draft/change-keys'
import type { ShapeRow } from '../../../course/draft/draft-change'
import { pointListRows } from '../../../course/draft/live-rows'
import { batchesInForce } from '../../../course/draft/map-history'
import { remembered } from '../../../course/draft/remembered'
import { rememberedOf } from '../../../course/draft/remembered-of'
import { courseBunkerLook } from '../../../course/draft/shape-keys'
import type { Frame } from '../../../course/geometry/frame'
import type { EditableLayout } from '../../../course/layout/records'
import {
  gameSettingKeys,
  shapeBunkerLookFields,
} from '../../../course/live/game-edits/bunker-settings'
import type { StoredGround } from '../../../course/live/game-edits/draft-context'
import type { LiveDraft } from '../../../course/live/live-payload'
import { housesForTheGame, waterEdgesForTheGame } from '../../../course/live/studio-parts'
import { overlayOffsetsJson } from '../../../course/live/studio-records'
import { svgId } from '../../../course/live/svg-elements'
import type { PreparedSources } from '../../../course/sources/document/document'
import type { CourseDraft } from '../../draft/course-draft'
import type { CourseMapEditor } from '../../studio/map/course-map-editor'
import { treeLookups } from '../../studio/map/tree-lookups'
import type { EditedCourse } from './game-edits-poller'

export type LiveCourse = {
  course: CourseMapEditor
  /** Null until it is loaded. */
  ground: StoredGround | null
}

/** Changes whenever the game has to load the course anew. */
export function groundKeyOf({ doc }: CourseMapEditor): string | null {
  if (!doc) return null
  const { center, canvasSize, outerCanvasSize } = doc.frame
  return `${doc.canvas?.buildId ?? ''}@${center.join()},${canvasSize},${outerCanvasSize}`
}

const gameRowTables = new Set(['golf_shapes', 'water', 'land_cover'])

const rowsOf = rememberedOf(pointListRows)

function rowOfList(sources: PreparedSources, pointsId: string | null | undefined): ShapeRow | null {
  const row = pointsId ? rowsOf(sources).get(pointsId)?.row : undefined
  return row && gameRowTables.has(row.table) && (row.id || row.ref) ? row : null
}

/** Drafted alignments count: the game's places are laid onto the canvas as it is shown. */
const frameOfDraft = ({ doc }: CourseMapEditor, draft: CourseDraft): Frame => ({
  ...doc!.frame,
  osmShiftMeters: draft.align.survey?.offset ?? doc!.frame.osmShiftMeters,
})

export function liveDrafts() {
  const houses = housesForTheGame()
  const waterEdges = waterEdgesForTheGame()
  const imagery = remembered(overlayOffsetsJson)
  return ({ course, ground }: LiveCourse, draft: CourseDraft): LiveDraft | null => {
    const { doc, shapes, stored, base, sources, layerChanges } = course
    if (!doc || !shapes || !stored) return null
    const frame = frameOfDraft(course, draft)
    const { features, scenery } = houses(shapes, base?.doc ?? stored, doc.scenery, frame)
    return {
      layout: { ...shapes, features },
      stored,
      layoutChanges: draft.slot('layout'),
      gameChanges: layerChanges,
      rowOf: id => (sources ? rowOfList(sources, shapes.sources.get(id)?.pointsId) : null),
      storedGround: ground?.blocks ?? null,
      parts: {
        trees: null,
        scenery,
        rocks: null,
        imagery: imagery(draft.align.overlays),
        waterEdges: sources
          ? waterEdges(sources, shapes, layerChanges, doc.frame.canvasSize)
          : null,
      },
    }
  }
}

const storedShapesOf = rememberedOf(({ features, sources }: EditableLayout) => {
  const lists = new Map<string, string>()
  for (const { id, name } of features) {
    const pointsId = sources.get(id)?.pointsId
    if (pointsId) lists.set(svgId(name), pointsId)
  }
  return lists
})

const bunkersOf = rememberedOf(({ features, sources }: EditableLayout) =>
  features.flatMap(({ id, name, surface }): [string, string][] => {
    const pointsId = surface === 'sand' && sources.get(id)?.pointsId
    return pointsId ? [[svgId(name), pointsId]] : []
  }),
)

const bunkerFields = remembered(
  (sources: PreparedSources, stored: EditableLayout, isDesert: boolean) => {
    const { style, lipCm, extraDepthM } = courseBunkerLook(
      sources,
      isDesert ? 'desert' : 'parkland',
    )
    const values = [style, lipCm, extraDepthM].map(String)
    return {
      ...Object.fromEntries(gameSettingKeys.map((key, index) => [key, values[index]!])),
      ...shapeBunkerLookFields(sources, bunkersOf(stored)),
    }
  },
)

/** The course's look with that of its bunkers, which the map's settings hold. */
export const gameLook = remembered(
  ({ look, sources, stored }: CourseMapEditor): Readonly<Record<string, string>> =>
    sources && stored
      ? { ...look, ...bunkerFields(sources, stored, look.ground === 'desert') }
      : look,
)

export function editedCourse(
  { course, ground }: LiveCourse,
  draft: CourseDraft,
): EditedCourse | null {
  const { doc, base, stored } = course
  if (!doc || !base || !stored) return null
  const shown = doc.look.shown
  const drafted = [...draft.look].map(([field, { value }]) => [field, value] as const)
  const look = { ...shown, ...Object.fromEntries(drafted) }
  const { treeAt, assignedSpeciesOf } = treeLookups(
    course.treeTiles?.tiles,
    layerOpsOnly(batchesInForce(draft.map).flat()),
    look,
  )
  const listOfShape = (shapeId: string) => storedShapesOf(stored).get(shapeId) ?? null
  return {
    draft,
    // The map's value follows the draft a little later.
    sources: course.latest().sources ?? null,
    frame: frameOfDraft(course, draft),
    storedGround: ground,
    look,
    setLook: course.setLook,
    listOfShape,
    rowOfShape: shapeId => rowOfList(base.sources, listOfShape(shapeId)),
    treeAt,
    assignedSpeciesOf,
    rockOf: () => null,
    rockAt: () => null,
  }
}
