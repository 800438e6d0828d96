/** What a player changes in the running game while the course is open in the studio. */
import { lookChoicesFor } from '../../course/catalogs/look/course-look'
import { draftedHoleOrder } from '../../course/draft/content/draft-content'
import { rockKey } from '../../course/draft/plants/rock-edits'
import type { Point } from '../../course/geometry/point'
import { groundKeeper } from '../../course/live/game-edits/draft-context'
import { canvasToGame, type GameEdit } from '../../course/live/game-edits/game-edit'
import { square } from '../../ui/editor/shapes.fixture'
import { gameAreas } from '../../ui/play/live/game-areas'
import { takeGameEdits } from '../../ui/play/live/game-edits-poller'
import { editedCourse } from '../../ui/play/live/live-course'
import type { CourseMapEditor } from '../../ui/studio/map/course-map-editor'
import type { Done, Gesture } from '../gesture'
import { plantsOf } from '../plants'
import { anything } from '../shown'
import type { Studio } from '../studio'
import { elementsOf, outcomeOf } from './holes'
import { lookFields } from './look'
import { freePlace, placed, somewhere } from './plants'

/** Answers with the outcome once the draft has the edit. */
export function takeFromGame(studio: Studio, edit: Omit<GameEdit, 'seq'>, outcome?: Done): Done {
  const { doc, shapes, trees, rocks, areas, ground: blocks } = studio.course()
  const map = studio.map()
  const course = {
    ...studio.mapEdits(),
    ...map,
    doc,
    stored: shapes,
    base: studio.base(),
    treeTiles: { tiles: trees },
    look: studio.look(),
    latest: () => map,
  } as unknown as CourseMapEditor
  const isRead = studio.isUpToDate()
  const live = { course, ground: { blocks }, rocks, treeAreas: areas, canopyLaid: null, isRead }
  const open = editedCourse(live, studio.draft(), undefined)
  const { canvasSize, outerCanvasSize, ...frame } = doc.frame
  const projection = {
    ...frame,
    canvasSizeMeters: canvasSize,
    outerCanvasSizeMeters: outerCanvasSize,
  }
  const run = [{ ...edit, seq: Date.now() } as GameEdit]
  const ownAreas = gameAreas(studio.courseId)
  const dropped =
    open && takeGameEdits(studio.courseId, run, open, { projection }, groundKeeper(), ownAreas)
  return dropped?.length === 0 ? outcome : []
}

/** The game has the map lined up as the studio shows it. */
const placeInGame = (studio: Studio, at: Point) =>
  canvasToGame(at, studio.course().doc.frame.canvasSize)

export const gameGestures: Record<string, Gesture> = {
  'plant in the game': (player, pick) => {
    const { studio } = player
    const at = freePlace(player, pick)
    if (!at) return
    const worldLocation = placeInGame(studio, at)
    const tree = pick([{}, { species: 'Tree_Red_Oak', heightM: 9 }])
    const { species: look, heightM: height } = { species: anything, heightM: anything, ...tree }
    return takeFromGame(
      studio,
      { kind: 'add', category: 'Trees', worldLocation, ...tree },
      { kind: 'tree', points: placed(player, [at]), facts: { look, height } },
    )
  },
  'move a plant in the game': (player, pick) => {
    const { studio } = player
    const { trees, rocks, places } = plantsOf(studio)
    const single = trees.flatMap(({ ids, x, y }) =>
      ids.flatMap((id, index) =>
        id.startsWith('area:') ? [] : { id, category: 'Trees', x: x[index]!, y: y[index]! },
      ),
    )
    const stones = rocks.map(rock => {
      const [x, y] = places.toCanvas(rock.lon, rock.lat)
      return { id: rockKey(rock), category: 'Rocks', x, y }
    })
    const [one, to] = [pick([...single, ...stones]), freePlace(player, pick)]
    if (!one || !to) return
    const fromWorldLocation = placeInGame(studio, [one.x, one.y])
    const worldLocation = placeInGame(studio, to)
    const known = pick([{ sourceId: one.id }, {}])
    const isMove = pick([true, false])
    const edit = isMove
      ? { kind: 'move', worldLocation, fromWorldLocation }
      : { kind: 'remove', worldLocation: fromWorldLocation }
    const facts = one.category === 'Trees' ? { look: anything } : {}
    const outcome = isMove ? { points: placed(player, [to]), facts } : { isGone: true as const }
    return takeFromGame(
      studio,
      { ...edit, ...known, category: one.category },
      { key: one.id, ...outcome },
    )
  },
  'fill an area in the game': ({ studio }, pick) => {
    const area = pick([null, ...plantsOf(studio).areas])
    if (area && pick([true, false])) {
      const outlines = area.polygons.map((_, outline) => `${area.id} ${outline}`)
      return takeFromGame(
        studio,
        { kind: 'treeAreaRemove', areaId: area.id },
        outlines.map(key => ({ key, isGone: true })),
      )
    }
    const at = somewhere(pick)
    const outline = square(pick([11.3, 20.3]), at)
    const drawn = !area || pick([true, false]) ? { polygons: [[outline]] } : {}
    const name = area ? { areaId: area.id } : { ref: `area ${Date.now()}` }
    const mix = pick(['', 'mix:Tree_Red_Oak=1'])
    return takeFromGame(studio, {
      kind: 'treeArea',
      ...name,
      ...drawn,
      spacingM: pick([5, 7]),
      mix,
    })
  },
  'move a marker in the game': (player, pick) => {
    const { studio } = player
    const one = pick(elementsOf(player).filter(({ key }) => !key.startsWith('new:')))
    // The game goes by the stored numbers until the course is stored with new ones.
    if (!one || studio.drafted().some(draftedHoleOrder)) return
    const [x, y] = plantsOf(studio).places.toCanvas(one.lon, one.lat)
    const [canvasX, canvasY] = [x + 9, y - pick([4, 9])]
    return takeFromGame(
      studio,
      { kind: 'moveElement', elementKey: one.key, canvasX, canvasY },
      outcomeOf(player, one, { points: placed(player, [[canvasX, canvasY]]) }),
    )
  },
  'change the look in the game': ({ studio }, pick) => {
    const field = pick(lookFields)
    const value = pick(lookChoicesFor(field))
    const outcome = { key: 'the look', facts: { [field]: value } }
    return takeFromGame(studio, { kind: 'courseLook', field, value }, outcome)
  },
}
