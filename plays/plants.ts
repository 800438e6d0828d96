/** The trees, rocks and tree areas of the course, as the studio's map shows them and lets them be edited. */

import { memoizeLatest } from '../course/basics/memoize-latest'
import { memoizePerRecord } from '../course/basics/memoize-per-record'
import type { DraftContent } from '../course/draft/content/draft-content'
import { applyRockEdits, rockKey } from '../course/draft/plants/rock-edits'
import { applyTreeEditsToTiles, treeEditsOf } from '../course/draft/plants/tree-tile-edits'
import type { Point, Projector } from '../course/geometry/point'
import type { TreeTileRow } from '../course/sources/trees/tree-tile-row'
import { layerChangesIn } from '../ui/studio/map/drafted-course'
import { bareSite } from '../ui/studio/trees/planting/plant-state'
import { createPlantStore } from '../ui/studio/trees/planting/plant-store'
import { courseTreeMix } from '../ui/studio/trees/species/course-tree-style'
import { speciesOfSet } from '../ui/studio/trees/species/shown-species'
import { plantPlaces } from '../ui/studio/trees/stored/course-plants'
import {
  areaSpacing,
  foldTreeAreaOps,
  treeAreaShapes,
} from '../ui/studio/trees/stored/drawn-tree-areas'
import { rockBox } from '../ui/studio/trees/stored/rocks-query'
import { treeSetFromTiles } from '../ui/studio/trees/stored/tree-set'
import { treeSetEditor } from '../ui/studio/trees/stored/tree-set-edits'
import { frameAtFirst } from './played-course'
import type { Thing } from './shown'
import { canopyOffsetIn } from './shown-ground'
import { placeOnFirst } from './shown-shapes'
import type { Studio } from './studio'

const placesOn = memoizePerRecord(plantPlaces)
const setOf = memoizePerRecord((tiles: readonly TreeTileRow[], toCanvas: Projector) =>
  treeSetFromTiles([...tiles], toCanvas),
)
const editTrees = memoizeLatest(treeSetEditor)()

export function plantsOf(studio: Studio, content?: DraftContent) {
  const { trees: tiles, rocks, areas } = studio.course()
  const places = placesOn(studio.frame(content))
  const changes = studio.drafted(content).flatMap(({ map }) => layerChangesIn(map))
  const sets = tiles.length > 0 ? [setOf(tiles, places.toCanvas)] : []
  return {
    places,
    changes,
    trees: editTrees(
      sets,
      changes.filter(({ op }) => op === 'tree'),
      places.toCanvas,
    ),
    rocks: applyRockEdits(
      rocks,
      changes.filter(({ op }) => op === 'rock'),
    ),
    areas: foldTreeAreaOps(
      areas,
      treeEditsOf(changes).filter(({ op }) => op.startsWith('area')),
    ),
  }
}

/** The step of the trees. */
export function plantStepOf(studio: Studio) {
  const store = createPlantStore()
  const edits = studio.mapEdits()
  const show = () => {
    const { places, changes, trees, rocks, areas } = plantsOf(studio)
    const thenShow =
      <Args extends unknown[]>(edit: (...args: Args) => unknown) =>
      (...args: Args) => {
        edit(...args)
        show()
      }
    store.show({
      ...bareSite,
      toLonLat: places.toLonLat,
      rockBox: rockBox(studio.frame()),
      trees,
      rocks: rocks.map(rock => {
        const [x, y] = places.toCanvas(rock.lon, rock.lat)
        return { kind: 'rock', x, y, d: rock.diameterM, rock }
      }),
      areas,
      storedAreas: studio.course().areas,
      areaShapes: treeAreaShapes(areas, places.toCanvas, 'areas'),
      mix: courseTreeMix(studio.look()),
      draft: changes,
      onEdit: thenShow(edits.applyLayer),
      onDrop: thenShow(edits.dropLayer),
      newRef: edits.newRef,
    })
  }
  show()
  return store
}

/** Trees are stored in steps of some centimetres. */
const reachM = 0.3

const roundTo = (metres: number, step: number) => Math.round(metres / step) * step

export function shownPlants(studio: Studio, content?: DraftContent): Thing[] {
  const place = placeOnFirst(studio.frame(content), frameAtFirst(studio.courseId))
  const { places, changes, rocks, areas, ...edited } = plantsOf(studio, content)
  const { trees: tiles, canopy } = studio.course()
  // The alignment step shows the trees that were seen from above where they are moved to.
  const lined = canopyOffsetIn(studio, content)
  const { laid = { x: 0, y: 0 } } = canopy
  const shift = lined && { east: lined.x - laid.x, north: lined.y - laid.y }
  const moved = shift && applyTreeEditsToTiles(tiles, changes, shift)
  const trees = moved ? [setOf(moved, places.toCanvas)] : edited.trees
  const mix = courseTreeMix(studio.look(content))
  const standing = trees.flatMap(set =>
    speciesOfSet(set, mix).map((species, index): Thing => {
      const { ids, x, y, height, crown, crownKnown } = set
      const at: Point = [x[index]!, y[index]!]
      const facts = {
        look: species,
        height: roundTo(height[index]!, 0.1),
        crown: crownKnown?.[index] ? roundTo(crown[index]!, 0.1) : undefined,
      }
      return {
        key: ids[index]!,
        kind: 'tree',
        points: [place(at)],
        reachM,
        facts,
      }
    }),
  )
  const lying = rocks.map((rock): Thing => {
    const { lon, lat, diameterM, heightM, yawDeg, kind } = rock
    const points = [place(places.toCanvas(lon, lat))]
    return { key: rockKey(rock), kind: 'rock', points, facts: { diameterM, heightM, yawDeg, kind } }
  })
  const filled = areas.flatMap((area): Thing[] =>
    treeAreaShapes([area], places.toCanvas, '').map(({ points }, index) => ({
      key: `${area.id} ${index}`,
      kind: 'tree area',
      points: points.map(place),
      isClosed: true,
      facts: { title: area.title, mix: area.mix, spacing: areaSpacing(area) },
    })),
  )
  // An area that was drawn and taken away again has felled what stood there, also what others have planted since.
  const cleared = treeEditsOf(changes).flatMap((edit): Thing[] => {
    const { polygons } = edit.op === 'area' ? edit : {}
    if (!polygons || areas.some(area => area.polygons === polygons)) return []
    return polygons.flatMap(([outer = []]) => {
      const points = outer.slice(0, -1).map(([lon, lat]) => place(places.toCanvas(lon, lat)))
      return { key: 'clearing', kind: 'derived clearing', points, isClosed: true, facts: {} }
    })
  })
  return [...standing, ...lying, ...filled, ...cleared]
}
