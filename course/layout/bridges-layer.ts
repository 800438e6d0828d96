import { surfacePalette } from '../catalogs/surface-palette'
import { bridgeWidths } from '../catalogs/surface-widths'
import type { TracedBridge } from '../sources/map-context'
import { markTracedValue } from '../sources/shape-provenance'
import { addFeature, addLayer, type BuildContext } from './build-context'
import { fitLineCurve } from './curve-fitting'

export function addBridgesLayer(build: BuildContext, bridges: readonly TracedBridge[]): void {
  if (bridges.length === 0) return
  const layer = addLayer(build, 'OSM Bridges')
  for (const { kind, points, tags } of bridges) {
    if (points.length < 2) continue
    const feature = addFeature(build, layer, number => `Bridge_${number}`, {
      surface: 'bridge',
      bridgeType: kind,
      color: surfacePalette.get('bridge') ?? '#d4b896',
      ...fitLineCurve(points, build.clipBounds),
      renderType: 'line',
      strokeWidth: bridgeWidths.get(kind) ?? bridgeWidths.get('path_bridge')!,
      lineCap: 'round',
      ...(tags && { osmTags: tags }),
    })
    markTracedValue(feature, points, 'bridge')
  }
}
