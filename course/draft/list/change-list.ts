/** The list in which changes are shown: groups by step of the studio, and a row for each thing. */
import { guideSteps } from '../steps/studio-steps'

export type ChangeGroupHead = { id: string; label: string; order: number }

export type ChangeItem = {
  id: string
  text: string
  details?: readonly string[]
  /** Where it stands for several changes. */
  count?: number
}

export const countItems = (items: readonly ChangeItem[]) =>
  items.reduce((sum, { count = 1 }) => sum + count, 0)

/** The shape to select on the map, and the step that shows it. */
export type ShapeSelection = { featureId: string; step: string }

export type ChangeRowHead = { id: string; title: string; select?: ShapeSelection }
export type ChangeRow<Item extends ChangeItem = ChangeItem> = ChangeRowHead & { items: Item[] }
export type ChangeGroup<Item extends ChangeItem = ChangeItem> = ChangeGroupHead & {
  rows: ChangeRow<Item>[]
}

export function stepOrder(id: string): number {
  const index = guideSteps.findIndex(step => step.id === id)
  return index < 0 ? guideSteps.length : index
}

export const stepGroup = (id: string, label: string): ChangeGroupHead => ({
  id,
  label,
  order: stepOrder(id),
})

export const ue5BuildGroup: ChangeGroupHead = { id: 'ue5-build', label: 'Your UE5 build', order: 0 }
export const courseSettingsGroup: ChangeGroupHead = {
  id: 'course-settings',
  label: 'Course settings',
  order: guideSteps.length + 1,
}
export const madeInGameGroup: ChangeGroupHead = {
  id: 'made-in-game',
  label: 'Made in the game',
  order: guideSteps.length + 2,
}

export class ChangeGroupCollector<Item extends ChangeItem = ChangeItem> {
  private readonly groups = new Map<
    string,
    ChangeGroupHead & { rows: Map<string, ChangeRow<Item>> }
  >()

  /** A group or row that is there already keeps its first label. */
  add(
    { id, label, order }: ChangeGroupHead,
    { id: rowId, title, select }: ChangeRowHead,
    item: Item,
  ) {
    const group = this.groups.get(id) ?? { id, label, order, rows: new Map() }
    this.groups.set(id, group)
    const row = group.rows.get(rowId) ?? { id: rowId, title, items: [] }
    group.rows.set(rowId, row)
    if (select) row.select ??= select
    row.items.push(item)
  }

  list(): ChangeGroup<Item>[] {
    return [...this.groups.values()]
      .map(group => ({ ...group, rows: [...group.rows.values()] }))
      .sort((a, b) => a.order - b.order)
  }
}
