/**
 * Gives every shape a name that a player can find it by: its own, or one made of what it is and
 * the holes that it belongs to.
 */

import { byId } from '../../basics/by-id'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { furnitureTypeOf } from '../../catalogs/buildings/furniture'
import { isPlainObject } from '../../catalogs/json-value'
import { pointSegmentDistance, ringCentroid } from '../../geometry/canvas-geometry'
import { insideOrNear, passesThrough, toPoint } from '../../geometry/meets-ring'
import type { Point } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { landmarkTypeOf } from '../../layout/areas/landmarks-layer'
import type {
  FeatureSource,
  HoleLayout,
  LayoutDocument,
  LayoutFeature,
} from '../../layout/layout-document'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { pointListUsers } from '../../sources/document/source-refs'
import { bridgeNameKey } from '../../sources/map/bridges'
import { isCustomAssetTags, libraryObjectOf } from '../../sources/map/placed-objects'
import { groundSettingsOf } from './ground-settings-of'
import { shapeNamesMap, sourceKeyOf } from './shape-keys'

type Layout = Pick<LayoutDocument, 'features' | 'sources'>
type Names = ReadonlyMap<string, string>

const surfaceLabels: ReadonlyMap<string, string> = new Map([
  ['green', 'Green'],
  ['fringe', 'Fringe'],
  ['tee', 'Tee'],
  ['fairway', 'Fairway'],
  ['semi_rough', 'Semi-rough'],
  ['sand', 'Bunker'],
  ['rough', 'Rough'],
  ['deep_rough', 'Deep rough'],
  ['desert', 'Desert'],
  ['lake', 'Lake'],
  ['ocean', 'Sea'],
  ['river', 'Stream'],
  ['hazard', 'Penalty area'],
  ['out_of_bounds', 'Out of bounds'],
  ['trees', 'Tree area'],
  ['rocks', 'Rocks'],
  ['houses', 'Building'],
  ['road', 'Road'],
  ['path', 'Path'],
  ['cart_path', 'Cart path'],
  ['steps', 'Steps'],
  ['bridge', 'Bridge'],
  ['osm_sidewalk', 'Sidewalk'],
  ['fence', 'Fence'],
  ['railway', 'Railway'],
  ['power_line', 'Power line'],
  ['landcover', 'Ground'],
  ['concrete', 'Paving'],
  ['beach', 'Beach'],
  ['dune', 'Dunes'],
  ['pine_straw', 'Pine straw'],
  ['dirt', 'Dirt'],
])

/** What else players call a kind when they look for it. */
const otherKindWords: ReadonlyMap<string, string> = new Map([
  ['Bunker', 'sand trap'],
  ['Semi-rough', 'first cut'],
  ['Lake', 'water pond'],
  ['Sea', 'water ocean'],
  ['River', 'water stream'],
  ['Stream', 'water brook creek'],
  ['Penalty area', 'water hazard'],
  ['Building', 'house'],
  ['Path', 'cart path'],
  ['Paving', 'car park parking'],
  ['Sidewalk', 'footpath'],
  ['Out of bounds', 'ob'],
])

const shapeKindOrder = [
  'Green',
  'Fringe',
  'Tee',
  'Fairway',
  'Semi-rough',
  'Bunker',
  'Rough',
  'Deep rough',
  'Desert',
  'Pine straw',
]

const kindRank = (kind: string) => {
  const rank = shapeKindOrder.indexOf(kind)
  return rank < 0 ? shapeKindOrder.length : rank
}

const collator = new Intl.Collator('en', { numeric: true })

/** Puts "Bunker 2" before "Bunker 10". */
export const compareNames = collator.compare

const namesOfUnits = memoizePerRecord((units: PreparedSources['units']) => {
  const names = new Map<string, string>()
  for (const { id, value } of units) {
    if (!isPlainObject(value)) continue
    const tags = isPlainObject(value.tags) ? value.tags : value
    const name = tags[bridgeNameKey] ?? tags.name
    if (typeof name === 'string' && name.trim()) names.set(id, name.trim())
  }
  return names
})

/** What the map itself calls the thing with that outline. */
export function mappedName({ units }: Pick<PreparedSources, 'units'>, pointsId: string) {
  const names = namesOfUnits(units)
  const named = pointListUsers(units)
    .get(pointsId)
    ?.find(id => names.has(id))
  return named && names.get(named)
}

/** By feature, the names that the map or a player gave the things themselves. */
export function shapeNamesFromTags(
  { sources: features }: Pick<LayoutDocument, 'sources'>,
  { units }: Pick<PreparedSources, 'units'>,
): Map<string, string> {
  const unitNames = namesOfUnits(units)
  const names = new Map<string, string>()
  if (unitNames.size === 0) return names
  for (const [id, { unitIds }] of features) {
    const named = unitIds.find(unitId => unitNames.has(unitId))
    if (named !== undefined) names.set(id, unitNames.get(named)!)
  }
  return names
}

export function shapeKindLabel(
  { surface, renderType = 'polygon', osmTags }: LayoutFeature,
  role?: string,
): string {
  if (role === 'green-collar' || role === 'collar') return 'Fringe'
  if (role === 'fairway-semi-rough' || role === 'semi-rough') return 'Semi-rough'
  if (surface === 'trees' && renderType === 'point') return 'Tree'
  if (role === 'landmark') {
    if (isCustomAssetTags(osmTags)) return 'Custom asset'
    const object = libraryObjectOf(osmTags)
    if (object) return furnitureTypeOf(object)!.name
    if (surface === 'houses') return 'Landmark'
  }
  if (surface === 'river' && renderType === 'polygon') return 'River'
  const words = surface.replaceAll('_', ' ')
  return surfaceLabels.get(surface) ?? words.charAt(0).toUpperCase() + words.slice(1)
}

/** For finding a shape, whatever its name: a tee may be called "Blue", and a hedge "Fence 12". */
export function shapeKindWords(feature: LayoutFeature, role?: string): string {
  const kind = shapeKindLabel(feature, role)
  const { houseType, fenceType, roadType, pathType } = feature
  const type = houseType ?? fenceType ?? roadType ?? pathType ?? landmarkTypeOf(feature) ?? ''
  return `${kind} ${otherKindWords.get(kind) ?? ''} ${type.replaceAll('_', ' ')}`
}

/** Metres between a line of play's end and the tee or green that it belongs to. */
const playLineReach = 12
/** Metres between a bunker and the line of play of its hole. */
const bunkerReach = 45
/** Metres between a green that was moved and the pins that it left. */
const movedGreenReach = 45

/** Only these can belong to a hole; a course has thousands of others. */
const surfacesOnHoles: ReadonlySet<string> = new Set(['green', 'tee', 'fairway', 'sand'])

export function holesOfShape(
  { surface, renderType = 'polygon', points }: LayoutFeature,
  role: string | undefined,
  layouts: readonly HoleLayout[],
): number[] {
  if (!surfacesOnHoles.has(surface) || renderType !== 'polygon' || points.length < 3) return []
  const holesWhere = (isMet: (layout: HoleLayout) => boolean) =>
    layouts.filter(isMet).map(({ holeNumber }) => holeNumber)
  const inside = insideOrNear(points)
  switch (surface) {
    case 'green':
      if (role === 'green-collar') return []
      return holesWhere(({ pins, playLine }) => {
        const end = playLine?.at(-1)
        return pins.some(pin => inside(toPoint(pin))) || (!!end && inside(end, playLineReach))
      })
    case 'tee':
      return holesWhere(({ teeBoxes, playLine }) => {
        const start = playLine?.[0]
        return (
          teeBoxes.some(tee => inside(toPoint(tee))) || (!!start && inside(start, playLineReach))
        )
      })
    case 'fairway':
      if (role !== 'golf-area') return []
      return holesWhere(({ playLine = [] }) => passesThrough(points)(playLine))
    case 'sand':
      return nearestHole(ringCentroid(points), layouts)
    default:
      return []
  }
}

function nearestHole(middle: Point, layouts: readonly HoleLayout[]): number[] {
  let nearest: number[] = []
  let least = Number.POSITIVE_INFINITY
  for (const { holeNumber, playLine = [] } of layouts) {
    for (let index = 1; index < playLine.length; index++) {
      const distance = pointSegmentDistance(middle, playLine[index - 1]!, playLine[index]!)
      if (distance >= least || distance > bunkerReach) continue
      least = distance
      nearest = [holeNumber]
    }
  }
  return nearest
}

/** The holes of any shape; what is grown from another shape has those of that one. */
function holeFinder({ features, sources }: Layout, layouts: readonly HoleLayout[]) {
  const known = holesBefore.get(layouts) ?? new WeakMap<LayoutFeature, number[]>()
  holesBefore.set(layouts, known)
  const ownHoles = (feature: LayoutFeature) => {
    let holes = known.get(feature)
    if (!holes) {
      holes = holesOfShape(feature, sources.get(feature.id)?.role, layouts)
      known.set(feature, holes)
    }
    return holes
  }
  const isGreen = ({ id, surface }: LayoutFeature) =>
    surface === 'green' && sources.get(id)?.role !== 'green-collar'
  let withGreen: Set<number> | undefined
  /** A hole without a green has the one that lies near its pins. */
  const holesLeft = ({ points }: LayoutFeature) => {
    withGreen ??= new Set(features.filter(isGreen).flatMap(ownHoles))
    const inside = insideOrNear(points)
    return layouts.flatMap(({ holeNumber, pins, playLine = [] }) => {
      const ends = [...pins.map(toPoint), ...playLine.slice(-1)]
      const isLeft = !withGreen!.has(holeNumber) && ends.some(end => inside(end, movedGreenReach))
      return isLeft ? holeNumber : []
    })
  }
  const holesOf = (feature: LayoutFeature) => {
    const holes = ownHoles(feature)
    return holes.length === 0 && isGreen(feature) ? holesLeft(feature) : holes
  }
  let drawnFrom: Map<string, LayoutFeature> | undefined
  return (feature: LayoutFeature): number[] => {
    const derived = sources.get(feature.id)?.derived
    if (derived?.kind !== 'collars' && derived?.kind !== 'semiRoughs') return holesOf(feature)
    drawnFrom ??= firstFeatureOfLists({ features, sources })
    const grownFrom = drawnFrom.get(derived.of)
    return grownFrom ? holesOf(grownFrom) : []
  }
}

/** Each edit names all shapes again, and nearly all of them are the same objects as before. */
const holesBefore = new WeakMap<readonly HoleLayout[], WeakMap<LayoutFeature, number[]>>()

function firstFeatureOfLists({ features, sources }: Layout): Map<string, LayoutFeature> {
  const found = new Map<string, LayoutFeature>()
  for (const feature of features) {
    const pointsId = sources.get(feature.id)?.pointsId
    if (pointsId && !found.has(pointsId)) found.set(pointsId, feature)
  }
  return found
}

/**
 * `onCourse` are the names of the shapes without the draft. They keep their numbers when others are
 * deleted, and no new shape gets the number of one that is gone, unless a player names it so.
 */
export function shapeDisplayNames(
  layout: Layout,
  ids: readonly string[],
  layouts: readonly HoleLayout[],
  namesByKey: Names,
  namesById: Names = new Map(),
  onCourse: Names = new Map(),
): Map<string, string> {
  const { sources } = layout
  const features = byId(layout.features)
  const holesOf = holeFinder(layout, layouts)
  const roleOf = (id: string) => sources.get(id)?.role
  const ownName = (id: string) =>
    namesByKey.get(sourceKeyOf(sources.get(id)) ?? '') ?? namesById.get(id)
  const nameByHoles = (feature: LayoutFeature) => {
    const holes = [...new Set(holesOf(feature))].sort((a, b) => a - b)
    return holes.length > 0
      ? `${shapeKindLabel(feature, roleOf(feature.id))} ${holes.join('/')}`
      : undefined
  }

  const listed = ids.flatMap(id => features.get(id) ?? [])
  const isIsland = ({ id }: LayoutFeature) => roleOf(id) === 'water-island'
  const others = listed.filter(feature => !isIsland(feature))
  const called = new Map(
    others.map(feature => [feature, ownName(feature.id) ?? nameByHoles(feature)]),
  )
  const known = new Set(onCourse.values())
  const taken = new Set([...called.values(), ...known])
  const gone = new Set([...onCourse].flatMap(([id, name]) => (features.has(id) ? [] : name)))

  const lastNumbers = new Map<string, number>()
  const numbered = (kind: string) => {
    let number = lastNumbers.get(kind) ?? 0
    do number++
    while (taken.has(`${kind} ${number}`))
    lastNumbers.set(kind, number)
    return `${kind} ${number}`
  }

  const names = new Map<string, string>()
  const uses = new Map<string, number>()
  /** Without a name of its own, a shape gets the next number of its kind. */
  const give = (feature: LayoutFeature, own: string | undefined) => {
    const { id } = feature
    const kind = shapeKindLabel(feature, roleOf(id))
    const before = onCourse.get(id)
    if (before !== undefined && isNumberOf(before, own, kind)) return void names.set(id, before)
    const name = own ?? numbered(kind)
    if (name === ownName(id) && gone.delete(name)) return void names.set(id, name)
    const used = (use: number) => (use > 1 ? `${name} (${use})` : name)
    let use = (uses.get(name) ?? 0) + 1
    while (known.has(used(use))) use++
    uses.set(name, use)
    names.set(id, used(use))
  }
  for (const feature of others) give(feature, called.get(feature))
  const islands = listed.filter(isIsland)
  const waters = islands.length > 0 ? layout.features.filter(isWaterArea) : []
  for (const island of islands) {
    const middle = ringCentroid(island.points)
    const water = waters.find(({ points }) => pointInRing(middle, points))
    const waterName = water && (names.get(water.id) ?? shapeKindLabel(water, roleOf(water.id)))
    give(island, ownName(island.id) ?? (waterName ? `Island in ${waterName}` : 'Island'))
  }
  return names
}

/** What players have drawn, and the names that they gave. */
const givenIn = memoizePerRecord((sources: PreparedSources) => ({
  drawn: new Set(
    sources.pointLists.flatMap(({ id, shape }) => (shape?.origin === 'player' ? id : [])),
  ),
  names: shapeNamesMap(groundSettingsOf(sources), sources.pointLists),
}))

/** The names of a course's shapes, with those that players gave them. `ownNames` are of what the sources know nothing of. */
export function shapeTitles(
  shapes: LayoutDocument,
  sources: PreparedSources,
  ids: readonly string[],
  ownNames: Names = new Map(),
  onCourse?: Names,
): Map<string, string> {
  const { drawn, names } = givenIn(sources)
  const isDrawn = (id: string) => drawn.has(shapes.sources.get(id)?.pointsId ?? '')
  return shapeDisplayNames(
    shapes,
    // As in the draft that added them, they take no number from the others.
    [...ids.filter(id => !isDrawn(id)), ...ids.filter(isDrawn)],
    shapes.layouts,
    names,
    new Map([...ownNames, ...shapeNamesFromTags(shapes, sources)]),
    onCourse,
  )
}

const isNumberOf = (name: string, own: string | undefined, kind: string) =>
  own === undefined
    ? name.replace(/ \d+$/, '') === kind
    : name === own || name.replace(/ \(\d+\)$/, '') === own

const isWaterArea = ({ surface, renderType = 'polygon', points }: LayoutFeature) =>
  renderType === 'polygon' && points.length >= 3 && ['lake', 'ocean', 'river'].includes(surface)

export type ShapeGroup = { id: string; label: string; ids: string[] }

/** By hole where any of the shapes lies on one, else by what they are. */
export function shapeGroups(
  layout: Layout,
  ids: readonly string[],
  layouts: readonly HoleLayout[],
  names: Names,
): ShapeGroup[] {
  const features = byId(layout.features)
  const holesOf = holeFinder(layout, layouts)
  const entries = ids.flatMap(id => {
    const feature = features.get(id)
    if (!feature) return []
    const kind = shapeKindLabel(feature, layout.sources.get(id)?.role)
    const holes = holesOf(feature)
    const hole = holes.length > 0 ? Math.min(...holes) : undefined
    return [{ id, kind, hole, title: names.get(id) ?? kind }]
  })
  const hasHoles = entries.some(({ hole }) => hole !== undefined)
  const groupOf = ({ kind, hole }: (typeof entries)[number]) => {
    if (!hasHoles) return { id: `kind:${kind}`, label: kind, rank: kindRank(kind) }
    return hole === undefined
      ? { id: 'hole:none', label: 'Not on a hole', rank: Number.POSITIVE_INFINITY }
      : { id: `hole:${hole}`, label: `Hole ${hole}`, rank: hole }
  }
  const groups = new Map<string, ReturnType<typeof groupOf> & { entries: typeof entries }>()
  for (const entry of entries) {
    const group = groupOf(entry)
    const known = groups.get(group.id)
    if (known) known.entries.push(entry)
    else groups.set(group.id, { ...group, entries: [entry] })
  }
  const inOrder = (a: number, b: number) => (a === b ? 0 : a - b)
  return [...groups.values()]
    .sort((a, b) => inOrder(a.rank, b.rank) || compareNames(a.label, b.label))
    .map(({ id, label, entries: members }) => ({
      id,
      label,
      ids: members
        .sort((a, b) => kindRank(a.kind) - kindRank(b.kind) || compareNames(a.title, b.title))
        .map(member => member.id),
    }))
}

const workedOut = 'Worked out from the course'
const drawnHere = 'Drawn in Greenloft'

const shapeOriginLabels: ReadonlyMap<string, string> = new Map([
  ['generated', workedOut],
  ['groundTile', 'Measured from satellite imagery'],
  ['player', drawnHere],
])

/** Where shapes come from, told by the course as it is stored. */
export function shapeOriginLabel(
  stored: Pick<PreparedSources, 'units' | 'pointLists'> | null | undefined,
): (source: FeatureSource | undefined) => string | null {
  const lists = new Map(stored?.pointLists.map(list => [list.id, list]))
  const units = new Map(stored?.units.map(unit => [unit.id, unit.value]))
  return source => {
    if (!source || source.derived) return workedOut
    const { pointsId, unitIds } = source
    if (!stored || (pointsId === null && unitIds.length === 0)) return null
    const list = pointsId === null ? undefined : lists.get(pointsId)
    const { origin } = list?.shape ?? {}
    const label = origin && shapeOriginLabels.get(origin)
    if (label) return label
    if (list?.predicted) return 'Predicted from the imagery'
    const isMapped =
      !!list?.osmSource ||
      !!list?.osmRef ||
      (!!list?.shape && !origin) ||
      unitIds.some(id => {
        const value = units.get(id)
        return isPlainObject(value) && typeof value.osmRef === 'string'
      })
    if (isMapped) return 'OpenStreetMap'
    return list || unitIds.some(id => units.has(id)) ? null : drawnHere
  }
}
