/** What the cells of a course's record are called, and whose they are. */
import { type CardDrafts, type DraftRowLabels, draftedTeeName } from '../card/card-rows'
import type { FieldChange } from '../changes/draft-change'

const ratingNouns = [
  ['CourseRating', 'rating'],
  ['SlopeRating', 'slope'],
  ['FrontRating', 'front rating'],
  ['FrontSlope', 'front slope'],
  ['BackRating', 'back rating'],
  ['BackSlope', 'back slope'],
] as const

/** By column; a column that is not listed goes by its own name. */
const cardFieldNouns: ReadonlyMap<string, string> = new Map([
  ['name', 'name'],
  ['address', 'address'],
  ['cityId', 'town'],
  ['lat', 'latitude'],
  ['lon', 'longitude'],
  ['clubId', 'club'],
  ['altitudeM', 'altitude'],
  ['windTowardDeg', 'prevailing wind'],
  ['designer', 'designer'],
  ['par', 'par'],
  ['handicap', 'stroke index'],
  ['parWomen', 'par (women)'],
  ['handicapWomen', 'stroke index (women)'],
  ['yardage', 'yardage'],
  ['playsFromTeeId', 'plays from'],
  ['isCombo', 'is a combo'],
  ['colorHex', 'colour'],
  ...['men', 'women'].flatMap(who =>
    ratingNouns.map(([column, noun]): [string, string] => [who + column, `${noun} (${who})`]),
  ),
  ['centerLat', 'centre (north)'],
  ['centerLon', 'centre (east)'],
  ['innerMeters', 'course square'],
  ['outerMeters', 'surroundings'],
  ['source', 'pinned by hand'],
  ['offsetXMeters', 'overlay alignment'],
  ['offsetYMeters', 'overlay alignment'],
  ['osmImageryOffsetEsriX', 'Esri alignment'],
  ['osmImageryOffsetEsriY', 'Esri alignment'],
  ['osmImageryOffsetBingX', 'Bing alignment'],
  ['osmImageryOffsetBingY', 'Bing alignment'],
  ['osmSurveyOffsetX', 'OpenStreetMap alignment'],
  ['osmSurveyOffsetY', 'OpenStreetMap alignment'],
  ['canopyOffsetEastM', 'canopy trees alignment'],
  ['canopyOffsetNorthM', 'canopy trees alignment'],
  ['offsetGoogleInnerX', 'Google (inner) alignment'],
  ['offsetGoogleInnerY', 'Google (inner) alignment'],
  ['offsetGoogleOuterX', 'Google (outer) alignment'],
  ['offsetGoogleOuterY', 'Google (outer) alignment'],
  ['offsetBingInnerX', 'Bing (inner) alignment'],
  ['offsetBingInnerY', 'Bing (inner) alignment'],
  ['offsetBingOuterX', 'Bing (outer) alignment'],
  ['offsetBingOuterY', 'Bing (outer) alignment'],
  ['geometry', 'shape'],
  ['surface', 'surface'],
])

/** For rows that no tee or hole names. */
const cardTableNouns: ReadonlyMap<string, string> = new Map([
  ['courses', 'course'],
  ['clubs', 'club'],
  ['tees', 'tee'],
  ['holes', 'hole'],
  ['hole_tees', 'yardage'],
  ['footprints', 'canvas'],
  ['terrain_builds', 'imagery'],
])

export const cardFieldNoun = (field: string) => cardFieldNouns.get(field) ?? field

export function cardValueWords(value: unknown): string {
  if (value === null || value === undefined || value === '') return 'nothing'
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  return typeof value === 'object' ? 'a new value' : String(value)
}

/** Cells that hold the id of something, which says nothing to a player. */
const idFields: ReadonlyMap<string, string> = new Map([
  ['cityId', 'another town'],
  ['clubId', 'another club'],
  ['playsFromTeeId', 'another tee'],
])

const metresPerFoot = 0.3048

export function cardCellWords(
  field: string,
  value: unknown,
  teeNames?: DraftRowLabels['teeNames'],
): string {
  // In the unit in which players read and type it.
  if (field === 'altitudeM' && typeof value === 'number') {
    return `${Math.round(value / metresPerFoot)} ft`
  }
  const unnamed = (value ?? '') === '' ? undefined : idFields.get(field)
  return unnamed ? (teeNames?.get(String(value)) ?? unnamed) : cardValueWords(value)
}

export type CellSubject = { tee: string | null; hole: number | null }

/** The tee and the hole that a cell belongs to. */
export function cardCellSubject(
  { table, rowId }: Pick<FieldChange, 'table' | 'rowId'>,
  { holeNumbers, teeNames, yardageRows }: DraftRowLabels,
  editedCells: CardDrafts,
): CellSubject {
  const teeName = (id: string) => teeNames.get(id) || draftedTeeName(editedCells, id) || null
  const hole = (id: string) => holeNumbers.get(id) ?? null
  if (table === 'holes') return { tee: null, hole: hole(rowId) }
  if (table === 'tees') return { tee: teeName(rowId), hole: null }
  const row = table === 'hole_tees' ? yardageRows.get(rowId) : undefined
  return row ? { tee: teeName(row.teeId), hole: hole(row.holeId) } : { tee: null, hole: null }
}

export function cardRowNoun(table: string, { tee, hole }: CellSubject): string {
  const teePart = tee === null ? 'tee' : `${tee} tee`
  const holePart = hole === null ? null : `hole ${hole}`
  if (table === 'hole_tees') return [teePart, holePart].filter(Boolean).join(' · ')
  if (table === 'holes') return holePart ?? 'hole'
  return table === 'tees' ? teePart : (cardTableNouns.get(table) ?? table)
}
