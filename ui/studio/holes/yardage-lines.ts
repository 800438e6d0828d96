/** Which distances the map shows on the hole that is being edited. */
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { Point, Ring } from '../../../course/geometry/point'
import { greenDepthAndWidth, pinFrontAndSide } from '../../../course/layout/holes/green-measures'
import {
  farthestFrom,
  greenForPin,
  greenFront,
  holeStartPoint,
  yardsBetween,
} from '../../../course/layout/holes/hole-measures'
import type { Placing } from './placing'

/** In local metres. `id` tells how the line's label is laid. */
export type YardageLineRow = {
  id: 'depth' | 'width' | 'front' | 'side' | 'aim' | 'green' | 'preview'
  from: Point
  to: Point
  yards: number
  subtitle?: string
}

type Shown = {
  hole: { holeNumber: number; par: number; elements: readonly HoleElement[] }
  greens: readonly Ring[]
  toMetres(at: { lon: number; lat: number }): Point
  placing: Placing | null
  cursor: { lon: number; lat: number } | null
  selectedKey: string | null
}

export function yardageLines(shown: Shown): YardageLineRow[] {
  const { hole, greens, toMetres, placing, selectedKey } = shown
  const ofKind = (kind: string) => hole.elements.filter(element => element.kind === kind)
  const teeBoxes = ofKind('teeBox').map(toMetres)
  const pins = ofKind('pin').map(toMetres)
  const aimPoint = ofKind('aimPoint').map(toMetres)[0] ?? null
  const played = { teeBoxes, aimPoint }
  const isParThree = hole.par === 3
  const placed = placing?.holeNumber === hole.holeNumber ? placing.type : null
  const cursor = placed && shown.cursor ? toMetres(shown.cursor) : null
  const selected = hole.elements.find(({ key }) => key === selectedKey)

  const tee =
    selected?.kind === 'teeBox' ? toMetres(selected) : farthestFrom(teeBoxes, pins[0] ?? aimPoint)
  const pin =
    placed === 'pin' && cursor ? cursor : selected?.kind === 'pin' ? toMetres(selected) : null
  const pinGreen = pin && greenForPin(pin, greens)
  const firstGreen = pins[0] ? greenForPin(pins[0], greens) : pinGreen
  const start = holeStartPoint(played, firstGreen)
  const front = firstGreen && start && greenFront(start, firstGreen)

  const lines: YardageLineRow[] = []
  const draw = (
    id: YardageLineRow['id'],
    from?: Point | null,
    to?: Point | null,
    subtitle = '',
  ) => {
    if (from && to) {
      lines.push({ id, from, to, yards: yardsBetween(from, to), ...(subtitle && { subtitle }) })
    }
  }
  if (pin && pinGreen) {
    const size = greenDepthAndWidth(played, pinGreen)
    if (size) lines.push({ id: 'depth', ...size.depth }, { id: 'width', ...size.width })
    const place = pinFrontAndSide(pin, played, pinGreen)
    if (place) lines.push({ id: 'front', ...place.front }, { id: 'side', ...place.side })
  }
  if (!isParThree) draw('aim', tee, aimPoint)
  if (placed !== 'pin') {
    draw('green', isParThree || !aimPoint ? tee : aimPoint, front, 'to the front')
  }
  if (!cursor) return lines
  if (placed === 'aimPoint') draw('preview', tee, cursor)
  if (placed === 'teeBox') draw('preview', cursor, aimPoint ?? pins[0] ?? front)
  if (placed === 'pin' && tee) draw('preview', isParThree ? tee : (aimPoint ?? tee), cursor)
  return lines
}
