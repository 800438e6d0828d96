/** How many trees and rocks a draft adds, moves, changes and deletes. */

import { countNoun } from '../../basics/word-forms'
import { sameSpot } from '../../geometry/same-spot'
import { isNewRef } from '../changes/card-draft-keys'
import type { RockEdit, TreeEdit } from '../changes/draft-change'
import { foldTreeEdits } from './fold-tree-edits'

export type EditCounts = Record<'added' | 'moved' | 'changed' | 'deleted', number>

/**
 * Trees that are not the player's own have no id to edit: one is deleted and, where it is moved or
 * changed, planted anew in the next edit.
 */
export function treeEditCounts(edits: readonly TreeEdit[]): EditCounts {
  const { removed, moved, species, sized, added } = foldTreeEdits(edits)
  const replaced = { moved: 0, changed: 0, deleted: 0 }
  const successors = new Set<string>()
  for (const [index, edit] of edits.entries()) {
    if (edit.op !== 'removeTraced') continue
    const next = edits[index + 1]
    const tree = next?.op === 'add' && added.has(next.ref) ? next : undefined
    if (tree) successors.add(tree.ref)
    replaced[tree ? (sameSpot(edit, tree.tree) ? 'changed' : 'moved') : 'deleted']++
  }
  const stands = (id: string) => !removed.has(id)
  const changed = new Set([...species.keys(), ...sized.keys()])
  return {
    added: [...added.keys()].filter(key => !successors.has(key)).length,
    moved: [...moved.keys()].filter(stands).length + replaced.moved,
    changed: [...changed].filter(id => stands(id) && !moved.has(id)).length + replaced.changed,
    deleted: removed.size + replaced.deleted,
  }
}

export function rockEditCounts(edits: readonly RockEdit[]): EditCounts {
  const added = new Set<string>()
  /** Laid rocks that were moved, by the name that they got with it. */
  const movedNew = new Set<string>()
  const moved = new Set<string>()
  const changed = new Set<string>()
  const deleted = new Set<string>()
  let lostLaid = 0
  for (const [index, edit] of edits.entries()) {
    switch (edit.op) {
      case 'add': {
        const before = edits[index - 1]
        const kind =
          before?.op !== 'removeLaid' ? added : sameSpot(before, edit) ? changed : movedNew
        kind.add(edit.ref)
        break
      }
      case 'removeLaid':
        if (edits[index + 1]?.op !== 'add') lostLaid++
        break
      case 'move':
        if (changed.delete(edit.id) && isNewRef(edit.id)) movedNew.add(edit.id)
        else if (!added.has(edit.id) && !movedNew.has(edit.id)) moved.add(edit.id)
        break
      case 'size':
        if (![added, movedNew, moved].some(ids => ids.has(edit.id))) changed.add(edit.id)
        break
      case 'remove':
        if (added.delete(edit.id)) break
        if (movedNew.delete(edit.id) || (isNewRef(edit.id) && changed.delete(edit.id))) {
          lostLaid++
          break
        }
        moved.delete(edit.id)
        changed.delete(edit.id)
        deleted.add(edit.id)
    }
  }
  return {
    added: added.size,
    moved: moved.size + movedNew.size,
    changed: changed.size,
    deleted: deleted.size + lostLaid,
  }
}

export const editCountsText = (counts: EditCounts): string =>
  (['added', 'moved', 'changed', 'deleted'] as const)
    .filter(kind => counts[kind] > 0)
    .map(kind => `${counts[kind].toLocaleString()} ${kind}`)
    .join(', ')

/** No count of trees tells what became of areas that were there before, or what a deleted one felled. */
export function areaEditsText(edits: readonly TreeEdit[]): string {
  const areasOf = (op: 'area' | 'areaRemove' | 'areaTitle') => [
    ...new Set(edits.flatMap(edit => (edit.op === op && edit.areaId ? edit.areaId : []))),
  ]
  const deleted = areasOf('areaRemove')
  const isStored = (id: string) => !deleted.includes(id) && !isNewRef(id)
  const areas = {
    changed: areasOf('area').filter(isStored),
    deleted,
    renamed: areasOf('areaTitle').filter(isStored),
  }
  return Object.entries(areas)
    .flatMap(([word, { length }]) => (length > 0 ? `${countNoun(length, 'area')} ${word}` : []))
    .join(', ')
}
