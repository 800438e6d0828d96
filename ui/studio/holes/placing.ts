import type { HoleElementKind } from '../../../course/sources/golf/hole-element-move'

/** What the next press on the map puts there. */
export type Placing = { holeNumber: number; type: HoleElementKind; label: string | null }

const words: Readonly<Record<HoleElementKind, string>> = {
  teeBox: 'a tee',
  dropZone: 'a drop zone',
  aimPoint: 'the aim point',
  pin: 'a pin',
}

export function placingWords({ type, label }: Placing, isPractice: boolean): string {
  if (isPractice) {
    if (type !== 'teeBox') return 'a target pin'
    return label ? `the hitting spot ${label}` : 'the hitting spot'
  }
  return type === 'teeBox' && label ? `the ${label} tee` : words[type]
}
