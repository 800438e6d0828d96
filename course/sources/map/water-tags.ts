/** What a water's own tags say about its penalty area, its shore and its kind. */

import type { OsmTags } from '../../catalogs/osm-element'
import type { Point } from '../../geometry/point'
import type {
  PenaltyAreaType,
  WaterBankType,
  WaterEdgeType,
  WaterKind,
  WaterRecord,
  WaterStretch,
} from '../document/prepared-sources'

export const waterTagKeys = {
  id: 'teskgolf:water',
  hazard: 'teskgolf:hazard',
  edge: 'teskgolf:edge',
  bank: 'teskgolf:bank',
  wall: 'teskgolf:wall',
  kind: 'teskgolf:kind',
  stretches: 'teskgolf:edges',
} as const

const penaltyAreaTypes = ['yellow', 'red'] as const satisfies PenaltyAreaType[]

export const penaltyAreaLabels: Record<PenaltyAreaType, string> = {
  yellow: 'Yellow penalty area',
  red: 'Red penalty area',
}

export const waterEdgeTypes = [
  'wall',
  'lined',
  'rocks',
  'reeds',
  'sand',
  'longGrass',
  'turf',
] as const satisfies WaterEdgeType[]

export const waterEdgeLabels: Record<WaterEdgeType, string> = {
  wall: 'Wall or bulkhead',
  lined: 'Lined channel',
  rocks: 'Rocks',
  reeds: 'Reeds',
  sand: 'Sand',
  longGrass: 'Long grass to the water',
  turf: 'Turf to the water',
}

export const waterEdgeHelp: Record<WaterEdgeType, string> = {
  wall: 'A stone, concrete or timber wall at the water, the turf running to its top',
  lined: 'A concrete or shotcrete channel',
  rocks: 'A rim of boulders and riprap in the shallows',
  reeds: 'Reeds and rushes standing in the shallows',
  sand: 'A bare sandy or muddy shore',
  longGrass:
    'Unmown grass and fescue right to the water: a steep, ragged bank with tufts hanging over it',
  turf: 'Turf mown right down to the water',
}

const waterBankTypes = [
  'mown',
  'fescue',
  'wooded',
  'bare',
  'mixed',
] as const satisfies WaterBankType[]

const waterKinds = ['lake', 'pond', 'river', 'stream', 'sea'] as const satisfies WaterKind[]

export const waterKindLabels: Record<WaterKind, string> = {
  lake: 'Lake',
  pond: 'Pond',
  river: 'River',
  stream: 'Stream',
  sea: 'Sea',
}

const isOneOf =
  <T extends string>(values: readonly T[]) =>
  (value: unknown): value is T =>
    values.includes(value as T)

export const isPenaltyAreaType = isOneOf<PenaltyAreaType>(penaltyAreaTypes)
export const isWaterEdgeType = isOneOf<WaterEdgeType>(waterEdgeTypes)
const isWaterBankType = isOneOf<WaterBankType>(waterBankTypes)
export const isWaterKind = isOneOf<WaterKind>(waterKinds)

/** Water rings go under "water", hazard shapes under "hazard". */
function waterKey(prefix: 'water' | 'hazard', id: string): string {
  return `${prefix}:${id}`
}

function defaultPenaltyType(tags: OsmTags): PenaltyAreaType {
  return tags.penalty_area === 'yellow' ? 'yellow' : 'red'
}

export function waterRecordFromTags(tags: OsmTags, osmRef?: string): WaterRecord {
  const id = tags[waterTagKeys.id]
  const hazard = tags[waterTagKeys.hazard]
  const edge = tags[waterTagKeys.edge]
  const bank = tags[waterTagKeys.bank]
  const kind = tags[waterTagKeys.kind]
  const keyId = osmRef || id
  return {
    ...(id && { id }),
    ...(keyId && { key: waterKey('water', keyId) }),
    hazardType: isPenaltyAreaType(hazard) ? hazard : defaultPenaltyType(tags),
    ...(isWaterEdgeType(edge) && { edgeType: edge }),
    ...(isWaterBankType(bank) && { bankType: bank }),
    ...(tags[waterTagKeys.wall] === 'masonry' && { wallMaterial: 'masonry' }),
    ...(isWaterKind(kind) && { kind }),
  }
}

/** As another water takes it over. */
export function withoutRow({ id: _, key: __, ...water }: WaterRecord): WaterRecord {
  return water
}

const ownKeys = new Set<string>(Object.values(waterTagKeys))

export function withoutWaterTags(tags: OsmTags): OsmTags {
  return Object.fromEntries(Object.entries(tags).filter(([key]) => !ownKeys.has(key)))
}

export type WaterGeometry = 'line' | 'area'

function waterKindFromTags(tags: OsmTags, geometry: WaterGeometry): WaterKind {
  const { water, waterway } = tags
  if (geometry === 'line') return waterway === 'river' ? 'river' : 'stream'
  if (water === 'ocean') return 'sea'
  if (water === 'river' || waterway === 'riverbank') return 'river'
  if (water === 'pond' || water === 'stream') return water
  return 'lake'
}

/** The kind its tag names, unless a line claims to be standing water. */
export function waterKindFor(
  kindTag: string | undefined,
  tags: OsmTags,
  geometry: WaterGeometry,
): WaterKind {
  const fits = geometry === 'area' || kindTag === 'river' || kindTag === 'stream'
  return fits && isWaterKind(kindTag) ? kindTag : waterKindFromTags(tags, geometry)
}

/**
 * Reads "edge/bank|edge/bank;…": one field per point of the ring. A ring whose points have
 * changed in number no longer fits its text and gets nothing.
 */
export function parseWaterStretches(
  value: string | undefined,
  points: readonly Point[],
): WaterStretch[] | undefined {
  if (!value) return undefined
  const fields = value.split(';')
  if (fields.length !== points.length) return undefined
  const stretches = fields.map((field, index): WaterStretch => {
    const [x, y] = points[index]!
    return { at: [x, y], banks: field.split('|').map(parseBank) }
  })
  return stretches.some(({ banks }) => banks.some(bank => bank !== null)) ? stretches : undefined
}

function parseBank(token: string): WaterStretch['banks'][number] {
  const [edge, bank] = token.split('/')
  if (!isWaterEdgeType(edge)) return null
  return isWaterBankType(bank) ? { edge, bank } : { edge }
}
