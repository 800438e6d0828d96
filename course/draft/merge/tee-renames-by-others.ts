/**
 * Changes in a draft call tees by their names. When somebody else renames a tee, its new name is put in here.
 */
import type { StoredCard } from '../card/card-rows'
import type { DraftChange } from '../changes/draft-change'
import { isLayoutOp } from '../changes/layout-ops'
import { type DraftContent, withSlot } from '../content/draft-content'

export function followTeeRenamesByOthers(
  content: DraftContent,
  before: StoredCard | null,
  { tees }: StoredCard,
): DraftContent {
  const namesNow = new Map(tees.map(({ id, name }) => [id, name]))
  const renamed = new Map(before?.tees.map(({ id, name }) => [name, namesNow.get(id)]))
  const nameNow = (name: string) => renamed.get(name) ?? name
  const keyNow = (key: string) =>
    key.replace(/^(tee-\d+-)(.+)$/, (_, hole: string, name: string) => hole + nameNow(name))
  const layout = content.slots.layout.map((change): DraftChange => {
    if (!isLayoutOp(change)) return change
    const label = 'label' in change && change.label ? { label: nameNow(change.label) } : {}
    return 'key' in change
      ? { ...change, ...label, key: keyNow(change.key) }
      : { ...change, ...label }
  })
  // By the time that it is submitted, another tee may have the name of one that others have taken off.
  const isThere = (name: string) => !renamed.has(name) || renamed.get(name) !== undefined
  const removedTees = content.removedTees.filter(isThere).map(nameNow)
  const next = withSlot(content, 'layout', layout)
  return removedTees.join() === content.removedTees.join() ? next : { ...next, removedTees }
}
