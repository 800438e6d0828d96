/** Streams and the lakes, rivers and seas beside them. */
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { boxesMeet, ringBounds } from '../../geometry/canvas-geometry'
import type { Line, Ring } from '../../geometry/point'
import {
  markRingPiece,
  markTracedRing,
  ringCurveOf,
  setRingCurve,
} from '../../sources/document/shape-provenance'
import type { WaterwayLine } from '../../sources/map/map-context'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { fitLineCurve } from '../curve-fitting'
import { centerLineInChannel } from '../holes/center-line-in-channel'
import type { WidthSample } from '../layout-document'
import { splitStreamAtWater } from '../lines/split-stream'
import { addWaterAreas } from './water-area-layers'

interface WaterLayerInput {
  waterRings: readonly Ring[]
  oceanRings: readonly Ring[]
  /** The lakes that streams run through, when they are not the ones drawn here. */
  lakeRings?: readonly Ring[] | null
  islandRings: readonly Ring[]
  waterwayLines: readonly WaterwayLine[]
  /** Ground fine enough to find the beds of streams in. */
  channelGround?: CanvasHeightmap | null
}

export function addWaterLayer(build: BuildContext, input: WaterLayerInput): void {
  const { waterRings, oceanRings, islandRings, waterwayLines, channelGround } = input
  if (waterRings.length === 0 && waterwayLines.length === 0) return
  const layer = addLayer(build, 'OSM Water')
  const oceans = new Set(oceanRings)
  const lakesNear = ringsNear(input.lakeRings ?? waterRings.filter(ring => !oceans.has(ring)))
  const islandsNear = ringsNear(islandRings)

  for (const stream of waterwayLines) {
    const { points: line, kind, tags, widthSamples } = stream
    if (line.length < 2) continue
    const pieces = splitStreamAtWater(line, lakesNear(line), islandsNear(line), ringCurveOf(line))
    const drawn = pieces?.map(({ points, nodes, curve }) =>
      setRingCurve(markRingPiece(points, line, nodes), curve),
    ) ?? [line]
    const widthSetSamples = widthsSet(stream)
    for (const piece of drawn) {
      const isCentred = channelGround && !ringCurveOf(piece)
      const points = isCentred ? centerLineInChannel(piece, channelGround) : piece
      const feature = addFeature(build, layer, number => `OsmWaterway_${number}:${kind}`, {
        surface: 'river',
        color: surfacePalette.get('river') ?? '#00ccff',
        ...fitLineCurve(points, build.clipBounds),
        renderType: 'line',
        strokeWidth: 2,
        lineCap: 'round',
        ...(tags && { osmTags: tags }),
        ...(widthSamples?.length && { widthSamples }),
        ...(widthSetSamples.length > 0 && { widthSetSamples }),
      })
      markTracedRing(feature, piece, 'waterway')
    }
  }
  addWaterAreas(build, layer, waterRings, oceanRings)
}

/** The widths that a player set, unless they belong to another number of nodes. */
function widthsSet({ points, widthsM }: WaterwayLine): WidthSample[] {
  if (widthsM?.length !== points.length) return []
  return points.flatMap(([x, y], index): WidthSample[] => {
    const width = widthsM[index]
    return typeof width === 'number' && Number.isFinite(width) && width > 0 ? [[x, y, width]] : []
  })
}

function ringsNear(rings: readonly Ring[]): (line: Line) => Ring[] {
  const boxed = rings
    .filter(ring => ring.length >= 3)
    .map(ring => ({ ring, box: ringBounds(ring) }))
  return line => {
    const own = ringBounds(line)
    return boxed.filter(({ box }) => boxesMeet(box, own)).map(({ ring }) => ring)
  }
}
