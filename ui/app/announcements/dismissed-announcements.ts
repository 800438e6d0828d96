import { parseJson } from '../../../course/catalogs/json-value'
import { keepText, keptText } from '../../frame/kept-text'

const key = 'dismissedAnnouncements'

export function readDismissed(): string[] {
  const stored = parseJson(keptText(key))
  return Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : []
}

export function storeDismissed(ids: string[]) {
  // Another tab may have dismissed more since this one read the list.
  const all = new Set([...readDismissed(), ...ids])
  keepText(key, JSON.stringify([...all]))
}
