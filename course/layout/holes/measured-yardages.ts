import type { Line } from '../../geometry/point'
import type { LocalProjection } from './hole-measures'
import { teeYardage } from './tee-yardage'

type LaidHole = {
  par: number
  /** In degrees, as the elements are. */
  playLine?: Line
  elements: readonly { kind: string; lon: number; lat: number; label?: string | null }[]
}

/** Of every tee whose yardage the hole tells. */
export function measuredYardages(
  { par, playLine = [], elements }: LaidHole,
  { toMetres }: Pick<LocalProjection, 'toMetres'>,
): { tee: string; yards: number }[] {
  const places = (kind: string) =>
    elements
      .filter(element => element.kind === kind)
      .map(element => {
        const [x, y] = toMetres(element)
        return { x, y, label: element.label }
      })
  const [aimPoint] = places('aimPoint')
  const hole = {
    aimPoint,
    pins: places('pin'),
    par,
    playLine: playLine.length < 2 ? [] : playLine.map(([lon, lat]) => toMetres({ lon, lat })),
  }
  return places('teeBox').flatMap(tee => {
    const yards = teeYardage(tee, hole)
    return yards === undefined ? [] : [{ tee: tee.label || 'White', yards }]
  })
}
