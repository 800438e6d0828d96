/** Tells in a line what a course's history, its sources or the map record as a value. */
import { isPlainObject } from '../../../course/catalogs/json-value'
import { recordedEntry } from './recorded-shape'

const typedMembers = new Map([
  ['text', 'valueText'],
  ['number', 'valueNumber'],
  ['boolean', 'valueBoolean'],
  ['list', 'valueList'],
])

const drawnMembers = ['geometry', 'coordinates', 'type']

/** Without what a picture shows better; undefined when nothing is left to tell. */
export function provenanceValue(value: unknown): unknown {
  if (!isPlainObject(value)) return value
  if ('value' in value) return provenanceValue(value.value)
  if (typeof value.kind === 'string') {
    const member = typedMembers.get(value.kind)
    return member && value[member]
  }
  if (Array.isArray(value.fields) && 'deleted' in value) {
    const { fields, deleted } = value
    const text = (name: string) => {
      const recorded = provenanceValue(recordedEntry(fields, name))
      return typeof recorded === 'string' ? recorded : undefined
    }
    return {
      name: text('tag/name'),
      surface: text('surface')?.replaceAll('_', ' '),
      status: deleted ? 'Removed' : 'Present',
    }
  }
  const rest = Object.entries(value).filter(([key]) => !drawnMembers.includes(key))
  return rest.length > 0 ? Object.fromEntries(rest) : undefined
}

export function valueText(value: unknown): string {
  if (value === null) return 'None'
  if (value === undefined) return 'Not recorded'
  if (isPlainObject(value) && 'value' in value) return valueText(value.value)
  return typeof value === 'string' ? value : JSON.stringify(value)
}

export const isRemovedRecord = (value: unknown): boolean =>
  isPlainObject(value) && (value.deleted === true || isRemovedRecord(value.value))
