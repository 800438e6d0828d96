/** How the studio's steps change the map's part of a draft. */
import { isLayerOp, isSourceEdit } from '../../../course/draft/change-keys'
import type { MapBatchChange } from '../../../course/draft/draft-change'
import type { DraftContent } from '../../../course/draft/draft-content'
import {
  applyGroundBlockEdits,
  type MapHistory,
  pushMapBatch,
  withoutMapChanges,
} from '../../../course/draft/map-history'
import { isAboutAny, namesUntilRead } from '../../../course/draft/names-until-read'
import { newNumber } from '../../../course/draft/new-number'
import type { ReadyEditorRecord } from '../../../server/types/directory-course'
import { sayJustAdded } from '../../draft/say-just-added'
import type { DraftSource } from '../../draft/use-draft'
import type { CourseMapEditor } from './course-map-editor'

type Edits = Pick<
  CourseMapEditor,
  'apply' | 'applyLayer' | 'dropLayer' | 'applyGround' | 'newRef' | 'setLook'
>

export function mapEdits(
  draft: DraftSource | null,
  look: ReadyEditorRecord['look'] | undefined,
  /**
   * What the map still shows by the names that the draft gave it. That may be for longer than the
   * course is read: its shapes have to be built, too.
   */
  submitted: readonly Pick<DraftContent, 'map' | 'slots'>[] = [],
): Edits {
  // Always from the newest history: several edits may come before the page is drawn again.
  const change = (next: (map: MapHistory) => MapHistory) => draft?.read().setMap(next)
  const apply = (batch: readonly MapBatchChange[]) => {
    const unread = [...submitted, ...(draft?.read().unread ?? []).map(({ content }) => content)]
    // Shapes are told by their places on the footprint, and the map still has the one before.
    const isMoved =
      batch.some(isSourceEdit) &&
      unread.some(({ slots }) => slots.terrain.some(({ op }) => op === 'canvas'))
    const names = unread.flatMap(({ map }) => namesUntilRead(map))
    const isTaken = !isMoved && !isAboutAny(batch, names)
    if (isTaken) change(map => pushMapBatch(map, batch))
    else sayJustAdded()
    return isTaken
  }
  return {
    apply,
    applyLayer: apply,
    dropLayer: isGone => change(map => withoutMapChanges(map, op => isLayerOp(op) && isGone(op))),
    applyGround: edits => change(map => applyGroundBlockEdits(map, edits)),
    newRef: kind => `new:${kind}:${newNumber()}`,
    setLook(fields) {
      const { setLook, dropLook, unread = [] } = draft?.read() ?? {}
      const unreadLook = new Map(unread.flatMap(({ content }) => [...content.look]))
      const changed = Object.entries(fields).filter(([field, value]) => {
        // Empty is how a value is taken away, such as the flags' logo.
        const isShown = (unreadLook.get(field)?.value ?? look?.shown[field] ?? '') === value
        if (isShown) dropLook?.(field)
        return !isShown
      })
      setLook?.(
        changed.map(([field, value]) => [field, { value, from: look?.approved[field] ?? null }]),
      )
    },
  }
}
