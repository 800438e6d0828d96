/*
 * Loads the drawing of one saved version and shows it on a WorldMap. The query turns the answer
 * into a world and a layout, which are spread onto the map as props; until they are there,
 * ReadState takes the map's place.
 */
import { useQuery } from '@tanstack/react-query'
import type { DesignDrawing, WorldMap as World } from '../../../server/types/directory-ue5'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { joinQueryKeys } from './conversion-queries'
import { versionSurface } from './join-tables'
import { WorldMap } from './world-map'

/** A saved version of a design. */
export function DesignVersionMap({ courseId, version }: { courseId: string; version: number }) {
  // Course and version are both in the key and the data never goes stale, so switching back to a
  // version already drawn can reuse the cached drawing.
  const drawing = useQuery({
    queryKey: joinQueryKeys.versionMap(courseId, version),
    // Reshaping inside the query means the cache holds the finished props, so the world and layout
    // objects stay the same from render to render.
    queryFn: async () => {
      const drawing = await directoryApi.ue5VersionPreview(courseId, version)
      const { center, holes } = drawing
      return { world: worldOf(drawing), layout: { center, holes } }
    },
    staleTime: Number.POSITIVE_INFINITY,
    meta: { quiet: true },
  })
  if (!drawing.data) {
    return (
      <ReadState
        isWhole
        read={drawing}
        loading="Drawing this version…"
        failed="The version couldn't be drawn"
      />
    )
  }
  return <WorldMap courseId={courseId} {...drawing.data} label={`Version ${version} on the map`} />
}

/**
 * The box is a single point, with the centre as both its minimum and its maximum: a centre at lon
 * 10, lat 50 gives 10 to 10 and 50 to 50. It tells where the design lies, not how far it reaches.
 * A shape that isn't closed is marked as a line.
 */
const worldOf = ({ center, areas, shapes, trees }: DesignDrawing): World => ({
  box: { minLon: center.lon, minLat: center.lat, maxLon: center.lon, maxLat: center.lat },
  features: [
    ...areas.map(rings => ({ surface: 'tree_area', rings })),
    ...shapes.map(({ golf, rings, closed }) => ({
      surface: versionSurface(golf),
      rings,
      line: !closed,
    })),
  ],
  points: [],
  trees,
})
