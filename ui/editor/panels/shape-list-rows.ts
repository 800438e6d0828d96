/** What the list of a step's shapes shows: the groups, and their shapes that match the search. */

import type { ShapeListInput } from '../editor-inputs'

export interface ShapeGroup {
  id: string
  label: string
  ids: readonly string[]
}

export type ShapeListRow =
  | { kind: 'group'; group: ShapeGroup; count: number; folded: boolean }
  | { kind: 'shape'; id: string; title: string; origin: string | null }

const originShortLabels: ReadonlyMap<string, string> = new Map([
  ['OpenStreetMap', 'OSM'],
  ['Predicted from the imagery', 'Predicted'],
  ['Drawn in Greenloft', 'Drawn'],
  ['Worked out from the course', 'Generated'],
  ['Measured from satellite imagery', 'Satellite'],
])

export const originLabel = (origin: string) => originShortLabels.get(origin) ?? origin

export type ListedShapes = Pick<
  ShapeListInput,
  'ids' | 'titles' | 'groups' | 'origin' | 'kindWords'
>

type ShapeListInputs = ListedShapes & {
  find: string
  folded: ReadonlySet<string>
}

export function shapeListRows({
  ids,
  titles,
  groups,
  origin,
  kindWords,
  find,
  folded,
}: ShapeListInputs): ShapeListRow[] {
  // Without a plural's s: the list has "Bunker 9".
  const terms = find
    .toLowerCase()
    .split(/s?(?:\s|$)/)
    .filter(Boolean)
  const isGrouped = !!groups?.length
  const sections = isGrouped ? groups : [{ id: '', label: '', ids }]
  return sections.flatMap((group): ShapeListRow[] => {
    const found = group.ids.flatMap((id): Extract<ShapeListRow, { kind: 'shape' }>[] => {
      const title = titles.get(id) ?? id
      const source = origin?.(id) || null
      const words = [title, kindWords?.(id), group.label].filter(Boolean).join(' ').toLowerCase()
      // "green" is no word for what was drawn here, and "street" none for all that OpenStreetMap has.
      const from = source?.replace(' in Greenloft', '')
      const sources = source ? ` ${from} ${originLabel(source)}`.toLowerCase() : ''
      const matches = terms.every(term => words.includes(term) || sources.includes(` ${term}`))
      return matches ? [{ kind: 'shape', id, title, origin: source }] : []
    })
    if (!isGrouped || found.length === 0) return found
    // What is searched for is shown, folded away or not.
    const isFolded = folded.has(group.id) && terms.length === 0
    const head = { kind: 'group', group, count: found.length, folded: isFolded } as const
    return isFolded ? [head] : [head, ...found]
  })
}
