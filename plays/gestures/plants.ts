/** What a player does with trees, rocks and tree areas. They stand close to each other, so that edits meet. */
import { emptyDraft } from '../../course/draft/content/draft-content'
import type { Point, Ring } from '../../course/geometry/point'
import type { Gesture, PickOne } from '../gesture'
import { plantStepOf, plantsOf } from '../plants'
import type { Player } from '../player'
import { distance } from '../shown'

const places = Array.from(
  { length: 48 },
  (_, index): Point => [300 + 7 * (index % 8), 300 + 9 * Math.floor(index / 8)],
)
export const somewhere = (pick: PickOne) => pick(places)!

export const square = ([x, y]: Point, side: number): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

/** What stands on one step of the grid that trees are stored in has one name there. */
export function freePlace({ studio, isB, treesAtFirst }: Player, pick: PickOne): Point | undefined {
  const { trees, rocks } = plantStepOf(studio).state()
  const taken = [
    // Trees go by their places: nobody could tell one from another that has stood there.
    ...[...trees, ...plantsOf(studio, emptyDraft).trees].flatMap(({ x, y }) =>
      Array.from(x, (east, index): Point => [east, y[index]!]),
    ),
    ...treesAtFirst,
    ...rocks.map(({ x, y }): Point => [x, y]),
  ]
  const own = isB ? places.map(([x, y]): Point => [x + 2, y + 2]) : places
  return pick(own.filter(at => taken.every(other => distance(at, other) > 0.5)))
}

/** Of one plant, or of all round it. */
const ofPlants =
  (act: (step: ReturnType<typeof plantStepOf>, pick: PickOne) => unknown): Gesture =>
  ({ studio }, pick) => {
    const step = plantStepOf(studio)
    const { trees, rocks } = step.state()
    const single = trees.flatMap(({ ids, x, y }) =>
      ids.flatMap((id, index) => (id.startsWith('area:') ? [] : [{ x: x[index]!, y: y[index]! }])),
    )
    const one = pick([...single, ...rocks])
    if (!one) return
    const reach = pick([0.2, 0.2, 12])
    const [minX, maxX, minY, maxY] = [one.x - reach, one.x + reach, one.y - reach, one.y + reach]
    step.selectIn({ kind: 'box', minX, maxX, minY, maxY }, 'add')
    if (step.state().plants.length > 0) act(step, pick)
  }

/** Of one outline of an area. */
const ofArea =
  (
    act: (
      step: ReturnType<typeof plantStepOf>,
      shape: ReturnType<ReturnType<typeof plantStepOf>['state']>['areaShapes'][number],
      pick: PickOne,
    ) => unknown,
  ): Gesture =>
  ({ studio }, pick) => {
    const step = plantStepOf(studio)
    const shape = pick(step.state().areaShapes)
    if (shape) act(step, shape, pick)
  }

const oaks = [{ species: 'Tree_Red_Oak', weight: 1 }]
const pines = [{ species: 'Tree_Loblolly_Pine', weight: 1 }]

export const plantGestures: Record<string, Gesture> = {
  plant: (player, pick) => {
    const step = plantStepOf(player.studio)
    step.set({
      species: pick([null, 'Tree_Red_Oak']),
      heightM: pick([null, 12]),
      rockM: pick([null, 2]),
    })
    const at = freePlace(player, pick)
    if (at) step.tap(...at, 1, pick(['tree', 'tree', 'rock']))
  },
  'move plants': ofPlants((step, pick) => {
    const [plant] = step.state().plants
    const [east, south] = pick([
      [7, 0],
      [0, -9],
      [14, 9],
      [1, 1],
    ])
    step.drag(plant!.x + east, plant!.y + south, plant!)
  }),
  'resize plants': ofPlants((step, pick) => step.resize(pick([3, 8]))),
  // No course's look gives these: a species that a tree seems to have already would be set, and not show.
  'change the species': ofPlants((step, pick) =>
    step.retype(pick(['Tree_Dead_Pine', 'Tree_European_Aspen', null])),
  ),
  'copy plants': ofPlants(step => step.duplicate()),
  'remove plants': ofPlants(step => step.remove()),

  'fill an area': ({ studio }, pick) => {
    const step = plantStepOf(studio)
    step.set({ spacingM: pick([5, 7]), areaMix: pick([null, oaks]) })
    const [x, y] = somewhere(pick)
    // No tree stands on its edge: nobody could tell on which side.
    step.editAreas([], [], [square([x + 3.3, y + 2.3], pick([15, 25]))])
  },
  'split an area': ofArea((step, { id, points }) => {
    const [a, b, c, d] = points as [Point, Point, Point, Point]
    if (points.length !== 4) return
    const middle = (p: Point, q: Point): Point => [(p[0] + q[0]) / 2, (p[1] + q[1]) / 2]
    const [top, bottom] = [middle(a, b), middle(c, d)]
    step.editAreas(
      [],
      [id],
      [
        [a, top, bottom, d],
        [top, b, c, bottom],
      ],
    )
  }),
  'merge areas': ofArea((step, shape, pick) => {
    const other = pick(step.state().areaShapes.filter(one => one !== shape))
    if (other) step.editAreas([], [shape.id, other.id], [square(shape.points[0]!, 30)])
  }),
  'reshape an area': ofArea((step, shape, pick) => {
    const [east, south] = pick([
      [4, 0],
      [-3, 5],
    ])
    const count = pick([1, shape.points.length])
    const points = shape.points.map(
      ([x, y], index): Point => (index < count ? [x + east, y + south] : [x, y]),
    )
    step.editAreas([{ ...shape, points }], [])
  }),
  'copy an area': ofArea((step, { points }) =>
    step.editAreas([], [], [points.map(([x, y]): Point => [x + 4, y + 2])]),
  ),
  'delete an area': ofArea((step, { id }) => step.editAreas([], [id])),
  'change an area': ofArea((step, shape, pick) => {
    const area = step.state().areas.find(({ id }) => shape.id.includes(id))
    const change = pick([{ spacingM: 4 }, { spacingM: 9 }, { mix: null }, { mix: pines }])
    if (area) step.changeArea(area, change as { spacingM?: number })
  }),
  'name an area': ofArea((step, { id }, pick) => {
    const has = step.state().areas.find(area => id.includes(area.id))?.title ?? ''
    step.renameArea(id, pick(['Copse', 'Grove', ''].filter(title => title !== has))!)
  }),
}
