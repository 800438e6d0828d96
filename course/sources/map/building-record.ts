/** The program's own data of a building, kept as JSON text in its tag "teskgolf:building". */
import { type RoofTagKey, roofTagKeys } from '../../catalogs/buildings/roof-tags'
import { isPlainObject, type JsonRecord, parseJson } from '../../catalogs/json-value'
import { isUuidText } from '../document/uuid-text'

/** Every course that shares the footprint reads it. */
export type BuildingRecord = {
  id: string
  /** What was measured of its roof, and what a person has changed since. */
  measured?: RoofTagKey[]
  edited?: RoofTagKey[]
  title?: string
  mesh?: string
  scheme?: string
  type?: string
  spacingCm?: number
}

const longestWord = 64
const spacingRange = { min: 1, max: 100_000 }

export function readBuildingRecord(text: string | undefined): BuildingRecord | undefined {
  const stored = parseJson(text)
  if (!isPlainObject(stored)) return undefined
  const { id, title, spacingCm } = stored
  if (!isUuidText(id)) return undefined
  const hasSpacing =
    typeof spacingCm === 'number' && spacingCm >= spacingRange.min && spacingCm <= spacingRange.max
  const trimmedTitle = typeof title === 'string' ? title.trim() : ''
  return {
    id: id.toLowerCase(),
    ...buildingMeasuredKeys(stored, 'measured'),
    ...buildingMeasuredKeys(stored, 'edited'),
    ...(trimmedTitle && { title: trimmedTitle }),
    ...word(stored, 'mesh'),
    ...word(stored, 'scheme'),
    ...word(stored, 'type'),
    ...(hasSpacing && { spacingCm: Math.round(spacingCm) }),
  }
}

function buildingMeasuredKeys(stored: JsonRecord, field: 'measured' | 'edited') {
  const list = stored[field]
  const known = Array.isArray(list) ? list.filter(key => roofTagKeys.includes(key)) : []
  return known.length > 0 ? { [field]: known } : {}
}

function word(stored: JsonRecord, field: 'mesh' | 'scheme' | 'type') {
  const value = stored[field]
  const fits = typeof value === 'string' && value.trim() && value.length <= longestWord
  return fits ? { [field]: value } : {}
}
