import { memo, useMemo } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { WorldMap } from '../../../server/types/directory-ue5'
import type { LatLon } from '../../../server/types/place'
import { FeatureShapes } from '../../editor/canvas/feature-shapes'
import { defaultRenderType } from '../../editor/canvas/surface-kinds'
import { lonLatToScene, sceneUnitsPerMetre } from '../../map/map-scene'
import { worldSurfaceColour } from './join-rules'
import { offCourseSurfaces } from './join-tables'
import { treeEdge, treeFill } from './tree-colours'
import { TreeDotsImage } from './tree-dots-image'

type WorldLayerProps = {
  world: WorldMap
  /** Scene units of one pixel. */
  px: number
  origin: LatLon
  leftOut?: ReadonlySet<string>
  /** `over` is what stands above the golf: roads, buildings and barriers. */
  part?: 'all' | 'under' | 'over'
}

const nothing: ReadonlySet<string> = new Set()

/** The real world around a course. */
export const WorldLayer = memo(function WorldLayer(props: WorldLayerProps) {
  const { world, px, leftOut = nothing, part = 'all' } = props
  const { lon, lat } = props.origin
  // Some lines are never drawn thinner than some metres, so the shapes are in metres.
  const metre = sceneUnitsPerMetre(lat)
  const width = (1.2 * px) / metre
  const shapes = useMemo(
    () => worldShapes(world, { lon, lat }, leftOut, part),
    [world, lon, lat, leftOut, part],
  )
  const features = useMemo(
    () => shapes.map((shape): LayoutFeature => ({ ...shape, strokeWidth: width })),
    [shapes, width],
  )
  const treeScale = sceneUnitsPerMetre((world.box.minLat + world.box.maxLat) / 2)
  return (
    <g pointerEvents="none">
      <g transform={`scale(${metre})`}>
        <FeatureShapes features={features} strokeWidth={width} />
      </g>
      {part !== 'under' && (
        <>
          {world.points.map(({ surface, at: [lonAt, latAt] }) => {
            const [x, y] = lonLatToScene({ lon: lonAt, lat: latAt }, { lon, lat })
            return (
              <circle
                key={`${surface} ${lonAt} ${latAt}`}
                cx={x}
                cy={y}
                r={2 * px}
                fill={worldSurfaceColour(surface)}
              />
            )
          })}
          <TreeDotsImage
            trees={world.trees}
            origin={props.origin}
            unitsPerMetre={treeScale}
            fill={treeFill}
            edge={treeEdge}
            label="Trees"
          />
        </>
      )}
    </g>
  )
})

export function worldShapes(
  { features }: WorldMap,
  origin: LatLon,
  leftOut: ReadonlySet<string>,
  part: NonNullable<WorldLayerProps['part']>,
): LayoutFeature[] {
  const metre = sceneUnitsPerMetre(origin.lat)
  const shapes = features.flatMap(({ surface, rings, line }, feature) => {
    const isOver = offCourseSurfaces.has(surface)
    if (leftOut.has(surface) || (part !== 'all' && isOver !== (part === 'over'))) return []
    const drawnAs = surface === 'tree_area' ? 'trees' : surface
    const isLine = line || defaultRenderType(drawnAs) !== 'polygon'
    return rings.map((ring, index) => ({
      isOver,
      shape: {
        id: `world-${feature}-${index}`,
        name: surface,
        surface: drawnAs,
        color: worldSurfaceColour(surface),
        layerId: 'world',
        visible: true,
        points: ring.map(([lon, lat]) => {
          const [x, y] = lonLatToScene({ lon, lat }, origin)
          return [x / metre, y / metre]
        }),
        renderType: isLine ? 'line' : 'polygon',
        curveEnabled: false,
        curveTension: 0,
        curveSegments: 0,
      } as LayoutFeature,
    }))
  })
  return shapes.sort((a, b) => Number(a.isOver) - Number(b.isOver)).map(({ shape }) => shape)
}
