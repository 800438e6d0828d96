import { memo } from 'react'
import type { Ring } from '../../../course/geometry/point'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { HoleRoute } from '../../course-map/hole-routes'
import type { MapScene } from '../../map/map-canvas'
import { HoleMarkers } from './hole-markers'
import { HoleYardageOverlay } from './hole-yardage-overlay'
import type { LayoutEditing } from './use-layout-editing'

type HolesOnMapProps = MapScene & {
  editing: LayoutEditing
  teeColours: DirectoryHoleLayout['teeColors']
  greens: readonly Ring[]
  projection: LocalProjection
  unitsPerMetre: number
}

const Route = memo(HoleRoute)

/** The open hole with its yardages, over the routes and marks of all others. */
export function HolesOnMap(props: HolesOnMapProps) {
  const { editing, teeColours, greens, projection, px, toScene, unitsPerMetre } = props
  const { holes, active, selectedKey, placing, cursor, isPractice, actions } = editing
  const metresPerPx = px / unitsPerMetre
  const others = holes.filter(hole => hole !== active)
  const markers = { teeColours, isPlacing: placing !== null, actions, px, toScene }
  return (
    <>
      {others.map(hole => (
        <Route key={hole.holeNumber} {...{ hole, greens, px, toScene }} {...projection} />
      ))}
      {others.map(hole => (
        <HoleMarkers key={hole.holeNumber} hole={hole} isFar={metresPerPx > 1} {...markers} />
      ))}
      {active && (
        <>
          <HoleYardageOverlay
            hole={active}
            {...{ isPractice, greens, projection, placing, cursor, selectedKey, px, toScene }}
          />
          <HoleMarkers active hole={active} selectedKey={selectedKey} {...markers} />
        </>
      )}
    </>
  )
}
