/** Where players have left the map behind, or know better than it. */

import { metresPerDegree } from '../../../../course/geometry/degree-length'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'
import type { OsmDifference } from '../../../../server/types/course-history'

export function greatHeathDifferences(golf: GolfShape[]): OsmDifference[] {
  const greens = golf.filter(({ kind }) => kind === 'green')
  const bunkers = golf.filter(({ kind }) => kind === 'bunker')
  const outline = ({ rings }: GolfShape, northM: number) => ({
    type: 'Polygon',
    coordinates: [rings[0]!.points.map(([lon, lat]) => [lon, lat + northM / metresPerDegree])],
  })
  const way = (number: number) => ({
    featureId: `way/${40_120_000 + number}`,
    osmRef: `way/${40_120_000 + number}`,
  })
  return [
    {
      ...way(71),
      slot: 'osmGolf.greens',
      field: 'geometry',
      value: outline(greens[6]!, 0),
      osm: outline(greens[6]!, 2.4),
    },
    { ...way(72), slot: 'osmGolf.bunkers', field: 'name', value: 'The Coffin', osm: null },
    {
      ...way(73),
      slot: 'osmGolf.bunkers',
      field: null,
      value: null,
      osm: outline(bunkers[3]!, 14),
    },
    { ...way(74), slot: 'osmCtx.roadLines', field: 'surface', value: 'gravel', osm: 'asphalt' },
    { ...way(75), slot: 'osmCtx.waterRings', field: 'name', value: 'Mill Pond', osm: 'Millpond' },
  ]
}
