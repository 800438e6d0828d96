/** How the studio's steps change the map's part of a draft. */
import { isLayerOp } from '../../../course/draft/change-keys'
import type { LayerChange, MapBatchChange } from '../../../course/draft/draft-change'
import { mapParts } from '../../../course/draft/edit-notes'
import {
  applyGroundBlockEdits,
  emptyMapHistory,
  type MapBatch,
  type MapHistory,
  pushMapBatch,
  withoutMapChanges,
} from '../../../course/draft/map-history'
import { isAboutAny, namesUntilRead } from '../../../course/draft/names-until-read'
import { rememberedOf } from '../../../course/draft/remembered-of'
import type { ReadyEditorRecord } from '../../../server/types/directory-course'
import { sayJustAdded } from '../../draft/say-just-added'
import type { DraftSource } from '../../draft/use-draft'
import type { CourseMapEditor } from './course-map-editor'

type Edits = Pick<
  CourseMapEditor,
  'apply' | 'applyLayer' | 'dropLayer' | 'applyGround' | 'newRef' | 'undo' | 'redo' | 'setLook'
>

export function mapEdits(
  draft: DraftSource | null,
  look: ReadyEditorRecord['look'] | undefined,
  /**
   * What the map still shows by the names that the draft gave it. That may be for longer than the
   * course is read: its shapes have to be built, too.
   */
  submitted: readonly MapHistory[] = [],
): Edits {
  // Always from the newest history: several edits may come before the page is drawn again.
  const change = (next: (map: MapHistory) => MapHistory) => draft?.read().setMap(next)
  const unreadMaps = () => draft?.read().unread.map(({ content }) => content.map) ?? []
  const apply = (batch: readonly MapBatchChange[]) => {
    const names = [...submitted, ...unreadMaps()].flatMap(namesUntilRead)
    const isTaken = !isAboutAny(batch, names)
    if (isTaken) change(map => pushMapBatch(map, batch))
    else sayJustAdded()
    return isTaken
  }
  const newRef = refGiver(() => [...unreadMaps(), draft?.read().map ?? emptyMapHistory])
  return {
    apply,
    applyLayer: apply,
    dropLayer: isGone => change(map => withoutMapChanges(map, op => isLayerOp(op) && isGone(op))),
    applyGround: edits => change(map => applyGroundBlockEdits(map, edits)),
    newRef,
    undo: () => draft?.read().undo(mapParts),
    redo: () => draft?.read().redo(mapParts),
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

/** Plants of one name are one plant, and the player's other machine names its own at the same time. */
const mostSkipped = 1_000_000

/** Several are asked for before the first of them is in the draft. */
function refGiver(readMaps: () => readonly MapHistory[]): CourseMapEditor['newRef'] {
  const given = new Map<string, number>()
  return kind => {
    const prefix = `new:${kind}:`
    const used = readMaps().flatMap(({ batches }) =>
      batches.map(batch => highestRef(batch, prefix)),
    )
    const skipped = Math.floor(Math.random() * mostSkipped)
    const number = Math.max(0, given.get(kind) ?? 0, ...used) + 1 + skipped
    given.set(kind, number)
    return `${prefix}${number}`
  }
}

/** Thousands of plants are copied at once, in a draft that may have as many edits. */
const highestRef = rememberedOf((batch: MapBatch, prefix: string) =>
  batch
    .flatMap(change => (isLayerOp(change) ? refNumber(change, prefix) : []))
    .reduce((most, number) => Math.max(most, number), 0),
)

function refNumber(change: LayerChange, prefix: string): number[] {
  if (change.op !== 'tree' && change.op !== 'rock') return []
  const ref = 'ref' in change.edit ? change.edit.ref : undefined
  const number = ref?.startsWith(prefix) ? Number(ref.slice(prefix.length)) : Number.NaN
  return Number.isInteger(number) ? [number] : []
}
