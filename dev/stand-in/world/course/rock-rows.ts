import type { RockRow } from '../../../../course/sources/trace/trace-input'
import type { MapRock } from '../../../../server/types/map-layers'

/** A course's rocks as its layout is made from them. */
export const rockRowsOf = (rocks: readonly MapRock[]): RockRow[] =>
  rocks.map(({ id: _, sourceRef: __, kind = 'boulder', ...rock }) => ({
    ...rock,
    kind,
  }))
