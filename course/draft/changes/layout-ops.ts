/** The draft changes of what stands on a hole, and how two changes of one thing combine. */
import type { LatLon } from '../../geometry/point'

export type PinFields = {
  pinDay?: string | null
  pinPosition?: string | null
  /** What a tee plays to: an element key, or the ref of a pin that is still a draft. */
  target?: string | null
}

/** New pin fields, and in `from` those before the change. */
export type Retag = PinFields & { from?: PinFields }

export type LayoutAdd = PinFields & {
  op: 'layoutAdd'
  holeNumber: number
  kind: 'teeBox' | 'aimPoint' | 'pin' | 'dropZone'
  label?: string | null
  at: LatLon
  ref?: string
}

export type LayoutMove = {
  op: 'layoutMove'
  key: string
  kind: LayoutAdd['kind']
  label?: string | null
  holeNumber: number
  to: LatLon
  from?: LatLon
  retag?: Retag
}

export type LayoutRemove = { op: 'layoutRemove'; key: string }
export type LayoutRetag = Retag & { op: 'layoutRetag'; key: string }
export type LayoutOp = LayoutAdd | LayoutMove | LayoutRemove | LayoutRetag

export const isLayoutOp = (change: { op: string }): change is LayoutOp =>
  ['layoutAdd', 'layoutMove', 'layoutRemove', 'layoutRetag'].includes(change.op)

/** Changes of the same element share a key; an element without one is never merged. */
export function layoutElementKey(change: LayoutOp | { op: string }): string | null {
  if (!isLayoutOp(change)) return null
  if (change.op !== 'layoutAdd') return change.key
  const { kind, holeNumber, label, pinDay } = change
  if (kind === 'teeBox') return `tee-${holeNumber}-${label ?? 'White'}`
  if (kind === 'aimPoint') return `aim-${holeNumber}`
  return kind === 'pin' && pinDay ? `pin-${holeNumber}-${pinDay}` : null
}

/** What a hole has one of would stand there twice if a removed one came back beside the new one. */
export function withoutSuccessor<Change extends { op: string }>(
  changes: readonly Change[],
  comesBack: { op: string },
): readonly Change[] {
  if (!isLayoutOp(comesBack) || comesBack.op !== 'layoutRemove') return changes
  const isSuccessor = (change: Change) =>
    change.op === 'layoutAdd' && layoutElementKey(change) === comesBack.key
  return changes.filter(change => !isSuccessor(change))
}

function pinFieldsOf({ pinDay, pinPosition, target }: PinFields): PinFields {
  return {
    ...(pinDay !== undefined && { pinDay }),
    ...(pinPosition !== undefined && { pinPosition }),
    ...(target !== undefined && { target }),
  }
}

export function mergePinFields(
  earlier: Retag | undefined,
  later: Retag | undefined,
): Retag | undefined {
  if (!earlier && !later) return undefined
  const from = earlier?.from ?? later?.from
  // Either may be a whole change, whose other fields stay behind.
  return { ...pinFieldsOf(earlier ?? {}), ...pinFieldsOf(later ?? {}), ...(from && { from }) }
}

export function applyRetag(add: LayoutAdd, retag: Retag): LayoutAdd {
  const { pinDay, ...others } = pinFieldsOf(retag)
  // A pin keeps its day: it is part of the pin's key.
  return { ...add, ...others, ...(pinDay && { pinDay }) }
}

/** Renames may follow one another, and a damaged draft may rename in a circle. */
const mostRenames = 100

export function resolveRenamedTarget<Op extends LayoutOp>(
  op: Op,
  renames: ReadonlyMap<string, string>,
): Op {
  if (renames.size === 0) return op
  const renamed = <Fields extends PinFields>(fields: Fields): Fields => {
    let target = fields.target
    for (let step = 0; target && renames.has(target) && step < mostRenames; step++) {
      target = renames.get(target)
    }
    return target === fields.target ? fields : { ...fields, target }
  }
  if (op.op === 'layoutMove') return op.retag ? { ...op, retag: renamed(op.retag) } : op
  return op.op === 'layoutRemove' ? op : (renamed(op) as Op)
}
