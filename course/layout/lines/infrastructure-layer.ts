import { classifySurface, surfaceWord } from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { lineSurfaceWidths } from '../../catalogs/surfaces/surface-widths'
import { markTracedRing } from '../../sources/document/shape-provenance'
import type { InfrastructureLine } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import type { PowerLineSpans } from './power-lines'

/** The fences that bound a course. */
export const bandFenceKinds: ReadonlySet<string> = new Set([
  'fence',
  'chainlink',
  'wood',
  'picket',
  'iron',
])

export function addInfrastructureLayer(
  build: BuildContext,
  lines: readonly InfrastructureLine[],
  { carried, spans }: PowerLineSpans,
): void {
  if (lines.length === 0) return
  const layer = addLayer(build, 'OSM Infrastructure')
  const lineLook = (surface: string) =>
    ({
      curveEnabled: false,
      renderType: 'line',
      strokeWidth: lineSurfaceWidths.get(surface) ?? 1,
      lineCap: 'round',
    }) as const
  for (const points of spans) {
    addFeature(build, layer, number => `OsmPowerSpan_${number}`, {
      surface: 'power_line',
      color: surfacePalette.get('power_line') ?? '#4a4a4a',
      points,
      ...lineLook('power_line'),
      osmTags: { power: 'line', span: 'tower' },
    })
  }
  for (const line of lines) {
    const { surface, points, tags } = line
    const color = surfacePalette.get(surface)
    if (carried.has(line) || points.length < 2 || !color) continue
    const feature = addFeature(build, layer, number => `Osm${surfaceWord(surface)}_${number}`, {
      ...classifySurface(surface, 'line'),
      color,
      points,
      ...lineLook(surface),
      ...(tags && { osmTags: tags }),
    })
    markTracedRing(feature, points, 'infrastructure-line')
  }
}
