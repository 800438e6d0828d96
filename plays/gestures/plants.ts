/** What a player does with trees, rocks and tree areas. They stand close to each other, so that edits meet. */

import { emptyDraft } from '../../course/draft/content/draft-content'
import { rockKey } from '../../course/draft/plants/rock-edits'
import type { Point } from '../../course/geometry/point'
import { pointDistance } from '../../ui/editor/canvas/hit-tests'
import { square } from '../../ui/editor/shapes.fixture'
import { isLaidWood } from '../../ui/studio/trees/planting/plant-edits'
import { mixText } from '../../ui/studio/trees/species/mix-entries'
import { parseTreeAreaShapeId } from '../../ui/studio/trees/stored/drawn-tree-areas'
import type { Gesture, Outcome, PickOne } from '../gesture'
import { plantStepOf, plantsOf } from '../plants'
import { frameAtFirst } from '../played-course'
import type { Player } from '../player'
import { anything, type Thing } from '../shown'
import { placeOnFirst } from '../shown-shapes'

const places = Array.from(
  { length: 48 },
  (_, index): Point => [300 + 7 * (index % 8), 300 + 9 * Math.floor(index / 8)],
)
export const somewhere = (pick: PickOne) => pick(places)!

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
  return pick(own.filter(at => taken.every(other => pointDistance(at, other) > 0.5)))
}

type Step = ReturnType<typeof plantStepOf>
type Plant = ReturnType<Step['state']>['plants'][number]
type Area = ReturnType<Step['state']>['areas'][number]

/** On the canvas that things are shown on. */
export const placed = ({ studio }: Player, points: readonly Point[]) =>
  points.map(placeOnFirst(studio.frame(), frameAtFirst(studio.courseId)))

const thingOf = (plant: Plant) => ({
  key: plant.kind === 'tree' ? plant.id : rockKey(plant.rock),
  kind: plant.kind,
})

/** The course picks species by the place and size of a tree. */
const lookOf = ({ own, species }: Extract<Plant, { kind: 'tree' }>) => (own ? species : anything)

/** Of one plant, or of all round it. Answers with what becomes of each. */
const ofPlants =
  (act: (step: Step, pick: PickOne, player: Player) => (plant: Plant) => Outcome | []): Gesture =>
  (player, pick) => {
    const step = plantStepOf(player.studio)
    const { trees, rocks } = step.state()
    const single = trees.flatMap(({ ids, x, y }) =>
      ids.flatMap((id, index) => (id.startsWith('area:') ? [] : [{ x: x[index]!, y: y[index]! }])),
    )
    const one = pick([...single, ...rocks])
    if (!one) return
    const reach = pick([0.2, 0.2, 12])
    const [minX, maxX, minY, maxY] = [one.x - reach, one.x + reach, one.y - reach, one.y + reach]
    step.selectIn({ kind: 'box', minX, maxX, minY, maxY }, 'add')
    const { plants } = step.state()
    // Logs that were laid with the course stay as they are.
    if (plants.length > 0 && !plants.some(isLaidWood))
      return plants.flatMap(act(step, pick, player))
  }

/** Of one outline of an area. */
const ofArea =
  (
    act: (
      step: Step,
      shape: ReturnType<Step['state']>['areaShapes'][number],
      pick: PickOne,
      player: Player,
    ) => ReturnType<Gesture>,
  ): Gesture =>
  (player, pick) => {
    const step = plantStepOf(player.studio)
    const shape = pick(step.state().areaShapes)
    return shape && act(step, shape, pick, player)
  }

/** What is made of an area is planted as that is; its name goes on with one of them at most. */
const factsOf = (player: Player, shapeId: string) => {
  const { title, mix, spacing } = player.shown().find(({ key }) => key === keyOf(shapeId))!.facts
  return { heir: { title, mix, spacing }, other: { title: null, mix, spacing } }
}

/** An area has a thing for each of its outlines. */
const keyOf = (shapeId: string) => {
  const { areaId, polygon } = parseTreeAreaShapeId(shapeId)
  return `${areaId} ${polygon}`
}
const ofOutlines = ({ id, polygons }: Area, facts: Thing['facts']) =>
  polygons.map((_, polygon): Outcome => ({ key: `${id} ${polygon}`, facts }))

const oaks = [{ species: 'Tree_Red_Oak', weight: 1 }]
const pines = [{ species: 'Tree_Loblolly_Pine', weight: 1 }]

export const plantGestures: Record<string, Gesture> = {
  plant: (player, pick) => {
    const step = plantStepOf(player.studio)
    const [species, heightM] = [pick([null, 'Tree_Red_Oak']), pick([null, 12])]
    const rockM = pick([null, 2])
    step.set({ species, heightM, rockM })
    const at = freePlace(player, pick)
    const kind = pick(['tree', 'tree', 'rock'])
    if (!at) return
    step.tap(...at, 1, kind)
    const ofTree = { ...(species && { look: species }), ...(heightM && { height: heightM }) }
    const facts = kind === 'tree' ? ofTree : rockM ? { diameterM: rockM } : {}
    return { kind, points: placed(player, [at]), facts }
  },
  'move plants': ofPlants((step, pick, player) => {
    const [plant] = step.state().plants
    const [east, south] = pick([
      [7, 0],
      [0, -9],
      [14, 9],
      [1, 1],
    ])
    step.drag(plant!.x + east, plant!.y + south, plant!)
    return plant => ({
      ...thingOf(plant),
      points: placed(player, [[plant.x + east, plant.y + south]]),
      // Where another stands, it takes the next place to its east.
      reachM: 2,
      facts: plant.kind === 'tree' ? { look: lookOf(plant) } : {},
    })
  }),
  'resize plants': ofPlants((step, pick) => {
    const size = pick([3, 8])
    step.resize(size)
    return plant => ({
      ...thingOf(plant),
      facts:
        plant.kind === 'tree'
          ? { height: size, crown: anything, look: lookOf(plant) }
          : { diameterM: size, heightM: anything },
    })
  }),
  // No course's look gives these: a species that a tree seems to have already would be set, and not show.
  'change the species': ofPlants((step, pick) => {
    const species = pick(['Tree_Dead_Pine', 'Tree_European_Aspen', null])
    step.retype(species)
    return plant =>
      plant.kind === 'tree' ? { ...thingOf(plant), facts: { look: species ?? anything } } : []
  }),
  'copy plants': ofPlants((step, _, player) => {
    const { length } = step.state().plants
    const shown = player.shown()
    step.duplicate()
    return plant => {
      const { key, kind } = thingOf(plant)
      const original = shown.find(thing => thing.key === key)
      // It is going to lie elsewhere, with the canopy that was lined up.
      if (!original) return []
      const { points, facts } = original
      // Of several, nobody could tell which is whose: they lie to the east, behind copies that are there already.
      const found = plant.kind === 'tree' && {
        crown: anything,
        ...(!plant.own && { look: anything }),
        ...(!plant.heightM && { height: anything }),
      }
      return length > 1 ? [] : { kind, points, reachM: 40, facts: { ...facts, ...found } }
    }
  }),
  'remove plants': ofPlants(step => {
    step.remove()
    return plant => ({ ...thingOf(plant), isGone: true })
  }),

  'fill an area': (player, pick) => {
    const step = plantStepOf(player.studio)
    const [spacingM, areaMix] = [pick([5, 7]), pick([null, oaks])]
    step.set({ spacingM, areaMix })
    const [x, y] = somewhere(pick)
    // No tree stands on its edge: nobody could tell on which side.
    const outline = square(pick([15, 25]), [x + 3.3, y + 2.3])
    step.editAreas([], [], [{ points: outline }])
    const facts = { spacing: spacingM, mix: areaMix }
    return { kind: 'tree area', points: placed(player, outline), facts }
  },
  'split an area': ofArea((step, { id, points }, _, player) => {
    const [a, b, c, d] = points as [Point, Point, Point, Point]
    // Nobody could tell halves of half a metre from each other.
    if (points.length !== 4 || pointDistance(a, b) < 2) return
    const middle = (p: Point, q: Point): Point => [(p[0] + q[0]) / 2, (p[1] + q[1]) / 2]
    const [top, bottom] = [middle(a, b), middle(c, d)]
    const halves = [
      [a, top, bottom, d],
      [top, b, c, bottom],
    ]
    const { heir, other } = factsOf(player, id)
    const parts = halves.map(half => ({ points: half, madeOf: [id] }))
    step.editAreas([], [id], parts)
    return [
      { key: keyOf(id), isGone: true },
      ...halves.map((half, index) => ({
        kind: 'tree area',
        points: placed(player, half),
        facts: index === 0 ? heir : other,
      })),
    ]
  }),
  'merge areas': ofArea((step, shape, pick, player) => {
    const other = pick(step.state().areaShapes.filter(one => one !== shape))
    if (!other) return
    const [[x, y]] = shape.points as [Point]
    // Nobody could tell it from one that was merged there before.
    const outline = square(30, [x + 1, y + 1])
    const { heir } = factsOf(player, shape.id)
    const madeOf = [shape.id, other.id]
    step.editAreas([], madeOf, [{ points: outline, madeOf }])
    return [
      ...madeOf.map(id => ({ key: keyOf(id), isGone: true as const })),
      { kind: 'tree area', points: placed(player, outline), facts: heir },
    ]
  }),
  'reshape an area': ofArea((step, shape, pick, player) => {
    const [east, south] = pick([
      [4, 0],
      [-3, 5],
    ])
    const count = pick([1, shape.points.length])
    const points = shape.points.map(
      ([x, y], index): Point => (index < count ? [x + east, y + south] : [x, y]),
    )
    step.editAreas([{ ...shape, points }], [])
    return { key: keyOf(shape.id), points: placed(player, points) }
  }),
  'copy an area': ofArea((step, { id, points }, _, player) => {
    const copy = points.map(([x, y]): Point => [x + 4, y + 2])
    const { other } = factsOf(player, id)
    step.editAreas([], [], [{ points: copy, madeOf: [id] }])
    return { kind: 'tree area', points: placed(player, copy), facts: other }
  }),
  'delete an area': ofArea((step, { id }) => {
    step.editAreas([], [id])
    return { key: keyOf(id), isGone: true }
  }),
  'change an area': ofArea((step, shape, pick) => {
    const { areas, mix: ofCourse } = step.state()
    const area = areas.find(({ id }) => shape.id.includes(id))
    const change = pick([{ spacingM: 4 }, { spacingM: 9 }, { mix: null }, { mix: pines }])
    if (!area) return
    step.changeArea(area, change as { spacingM?: number })
    if ('spacingM' in change) return ofOutlines(area, { spacing: change.spacingM })
    // Trees that the course has anyway are no choice.
    const isPine = mixText(ofCourse) === mixText(pines)
    return ofOutlines(area, { mix: isPine ? anything : change.mix })
  }),
  'name an area': ofArea((step, { id }, pick) => {
    const area = step.state().areas.find(area => id.includes(area.id))
    const title = pick(['Copse', 'Grove', ''].filter(title => title !== (area?.title ?? '')))!
    if (!area) return
    step.renameArea(id, title)
    return ofOutlines(area, { title })
  }),
}
