import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { bridgeWidths } from '../../catalogs/surfaces/surface-widths'
import { markTracedValue } from '../../sources/document/shape-provenance'
import type { TracedBridge } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { fitLineCurve } from '../curve-fitting'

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
