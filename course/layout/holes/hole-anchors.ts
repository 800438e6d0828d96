/** The keys by which moves and records name a hole's tee boxes, aim point and pins. */
import type { HoleElementKind } from '../../sources/golf/hole-element-move'
import type { HoleLayout, Pin, TeeBox } from '../layout-document'

export interface HoleAnchor {
  key: string
  kind: HoleElementKind
  label: string | null
  holeNumber: number
  x: number
  y: number
  id?: string
}

export function teeBoxKey(holeNumber: number, { id, label }: Partial<TeeBox>): string {
  // An id that already looks like a key is kept, so such a tee box keeps its key when its label
  // changes. Others go by label, with White for a missing or empty one.
  if (typeof id === 'string' && id.startsWith('tee-')) return id
  return `tee-${holeNumber}-${label || 'White'}`
}

export function aimPointKey(holeNumber: number): string {
  return `aim-${holeNumber}`
}

export function pinKey(holeNumber: number, { id, pinDay }: Partial<Pin>): string {
  // The pin day comes before the id; with neither, the key ends in a dash, as in pin-7-.
  return `pin-${holeNumber}-${pinDay || id || ''}`
}

/** Finds an element by its key, or by its own id where no key takes that name. */
export function holeAnchorIndex(
  layouts: readonly Pick<
    HoleLayout,
    'holeNumber' | 'teeBoxes' | 'aimPoint' | 'pins' | 'dropZones'
  >[],
): Map<string, HoleAnchor> {
  const index = new Map<string, HoleAnchor>()
  const add = (
    holeNumber: number,
    kind: HoleElementKind,
    key: string,
    { id, label, x, y }: { id?: string; label?: string; x: number; y: number },
  ) => {
    const hasId = typeof id === 'string' && id !== ''
    const anchor = { key, kind, label: label ?? null, holeNumber, x, y, ...(hasId && { id }) }
    // A key replaces whatever stood under its name, while an id takes just a free name. So a key
    // wins over an equal id, whichever comes first.
    index.set(key, anchor)
    if (hasId && !index.has(id)) index.set(id, anchor)
  }
  for (const { holeNumber, teeBoxes, aimPoint, pins, dropZones } of layouts) {
    for (const tee of teeBoxes ?? []) add(holeNumber, 'teeBox', teeBoxKey(holeNumber, tee), tee)
    if (aimPoint) add(holeNumber, 'aimPoint', aimPointKey(holeNumber), aimPoint)
    for (const pin of pins ?? []) add(holeNumber, 'pin', pinKey(holeNumber, pin), pin)
    for (const zone of dropZones ?? []) {
      // The id is a drop zone's one key, so a zone without it could not be looked up and is left
      // out.
      if (typeof zone.id === 'string' && zone.id) add(holeNumber, 'dropZone', zone.id, zone)
    }
  }
  return index
}
