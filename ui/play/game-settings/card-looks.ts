/** The par that a tee gives a hole, and how tees and scores are coloured on a card. */

type Hole = { par: number; yardages?: { teeId: string; par?: number | null }[] }
/**
 * Channels run from 0 to 1, not to 255.
 */
type Rgb = { r: number; g: number; b: number }

export const isPar3Tee = (teeId?: string | null): boolean =>
  teeId === 'Par 3' || teeId === 'Par 3 Random'

export const parForTee = (par: number, teeId?: string | null): number =>
  isPar3Tee(teeId) ? 3 : par

/**
 * A Par 3 tee wins over the card. Otherwise the tee is found without regard to case, and a
 * missing, null or zero par falls back to the hole's own.
 */
export function holeParForTee({ par, yardages }: Hole, teeId?: string | null): number {
  if (isPar3Tee(teeId)) return 3
  const wanted = teeId?.toLowerCase()
  const teePar = yardages?.find(entry => entry.teeId.toLowerCase() === wanted)?.par
  return teePar && teePar > 0 ? teePar : par
}

export const teeColourCss = ({ r, g, b }: Rgb): string =>
  `rgb(${[r, g, b].map(channel => Math.round(channel * 255)).join(', ')})`

/**
 * Dark text on light tees, white on dark ones; green weighs most in the brightness.
 */
export const teeTextColour = ({ r, g, b }: Rgb): string =>
  0.299 * r + 0.587 * g + 0.114 * b > 0.5 ? '#1e293b' : '#ffffff'

export type ScoreStyle = 'subtle' | 'eagle' | 'birdie' | 'plain' | 'bogey' | 'doubleBogey'

export function scoreStyle(strokes: number | null | undefined, par: number): ScoreStyle {
  // No strokes, or 0, means not yet played.
  if (!strokes) return 'subtle'
  const over = strokes - par
  if (over <= -2) return 'eagle'
  if (over >= 2) return 'doubleBogey'
  // Whole scores leave only -1, 0 and 1 here: 5 strokes on a par 4 give 1, a bogey.
  return ({ '-1': 'birdie', 0: 'plain', 1: 'bogey' } as const)[over as -1 | 0 | 1]
}
