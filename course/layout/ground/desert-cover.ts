import type { GroundSettingsView } from '../../catalogs/surfaces/ground-settings'
import type { Ring } from '../../geometry/point'
import { ringLookOf } from '../../sources/document/shape-provenance'
import type { LayoutFeature } from '../layout-document'

export type DesertCover = Pick<
  LayoutFeature,
  'desertGround' | 'plantCover' | 'rockCover' | 'rockCoverOwn'
>

/** What grows and lies on a desert shape; nothing for any other surface. */
export function desertCoverOf(
  surface: string,
  ring: Ring,
  ground: 'bare' | 'scrub',
  settings: GroundSettingsView,
): DesertCover {
  if (surface !== 'desert') return {}
  const { plantPct, rockPct, rockOwn } = settings.desertCover(ringLookOf(ring), ground)
  return {
    desertGround: ground,
    plantCover: plantPct / 100,
    ...(rockPct !== null && { rockCover: rockPct / 100 }),
    ...(rockOwn && { rockCoverOwn: true }),
  }
}
