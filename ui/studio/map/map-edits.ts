/** How the studio's steps change the map's part of a draft. */
import { isLayerOp } from '../../../course/draft/changes/change-keys'
import type { MapBatchChange } from '../../../course/draft/changes/draft-change'
import {
  applyGroundBlockEdits,
  type MapHistory,
  pushMapBatch,
  withoutMapChanges,
} from '../../../course/draft/changes/map-history'
import { newNumber } from '../../../course/draft/changes/new-number'
import type { ReadyEditorRecord } from '../../../server/types/directory-course'
import type { DraftSource } from '../../draft/use-draft'
import type { CourseMapEditor } from './course-map-editor'

type Edits = Pick<
  CourseMapEditor,
  'apply' | 'applyLayer' | 'dropLayer' | 'applyGround' | 'newRef' | 'setLook'
>

export function mapEdits(draft: DraftSource, look: ReadyEditorRecord['look'] | undefined): Edits {
  // Always from the newest history: several edits may come before the page is drawn again.
  const change = (next: (map: MapHistory) => MapHistory) => draft.read().setMap(next)
  const apply = (batch: readonly MapBatchChange[]) => {
    change(map => pushMapBatch(map, batch))
    return draft.read().unreadSubmits.length === 0
  }
  return {
    apply,
    applyLayer: apply,
    dropLayer: isGone => change(map => withoutMapChanges(map, op => isLayerOp(op) && isGone(op))),
    applyGround: edits => change(map => applyGroundBlockEdits(map, edits)),
    newRef: kind => `new:${kind}:${newNumber()}`,
    setLook(fields) {
      const { setLook, dropLook, unreadSubmits } = draft.read()
      const unreadLook = new Map(unreadSubmits.flatMap(({ content }) => [...content.look]))
      const changed = Object.entries(fields).filter(([field, value]) => {
        // Empty is how a value is taken away, such as the flags' logo.
        const isShown = (unreadLook.get(field)?.value ?? look?.shown[field] ?? '') === value
        if (isShown) dropLook(field)
        return !isShown
      })
      setLook(
        changed.map(([field, value]) => [field, { value, from: look?.approved[field] ?? null }]),
      )
    },
  }
}
