/*
 * Draws the real course before or after a joining on top of its own pictures. Memos turn the
 * joining into a frame, ready paths, a hole layout and the greens, and draw puts them into layers
 * for the scene that FramedMap hands it. The order of the layers in draw is their stacking order,
 * from the surroundings up to the hole routes. A new focus or pick repaints the shapes without
 * working out their paths again, and a pick also moves the opening view.
 */
import { memo, useCallback, useMemo } from 'react'
import type { PresetTags } from '../../../course/catalogs/surfaces/shape-colours'
import type { MappedShape } from '../../../server/types/directory-course'
import type { JoinMap as JoinedShapes, WorldMap } from '../../../server/types/directory-ue5'
import type { LatLon } from '../../../server/types/place'
import { HoleRoutesLayer } from '../../course-map/hole-routes'
import type { MapScene } from '../../map/map-canvas'
import { lonLatToScene, sceneUnitsPerMetre } from '../../map/map-scene'
import styles from './conversion-maps.module.css'
import { FramedMap } from './framed-map'
import {
  type Attention,
  type ChangeGroup,
  type DrawnShape,
  groupKey,
  type JoinView,
  shapePaint,
  shapesToDraw,
} from './join-drawing'
import { changedArea, courseArea, holeForMap, ringsPath, treeCirclesPath } from './join-rules'
import { courseSurfaces, type JoinChange, joinChanges } from './join-tables'
import { addedTreeEdge, treeEdge, treeFill } from './tree-colours'
import { TreeDotsImage } from './tree-dots-image'
import { WorldLayer } from './world-layer'

type JoinMapProps = {
  /** The real course. */
  courseId: string
  map: JoinedShapes
  view: JoinView
  focus: JoinChange | null
  picked: ChangeGroup | null
  world: WorldMap | null
  presetTags?: PresetTags
}

/** The real course before or after a design joins it. */
export function JoinMap(props: JoinMapProps) {
  const { courseId, map, view, focus, picked, world, presetTags } = props
  // The origin for every path and layer below. When there is no area to show, the values built on
  // it stay empty and the component ends in the short text further down.
  const frame = useMemo(() => courseArea(map), [map])
  // Stays null without a pick, which shapePaint reads as "dim nothing".
  const pickedIds = useMemo(() => picked && new Set(picked.ids), [picked])
  // Covers only the picked shapes; without a pick it is null, and FramedMap falls back to the
  // whole frame.
  const opening = useMemo(
    () => pickedIds && changedArea(map.shapes.filter(({ id }) => pickedIds.has(id))),
    [map, pickedIds],
  )
  // The paths are in scene units and don't depend on the zoom, so zooming reuses them and only the
  // line widths change.
  const drawn = useMemo(
    () => frame && shapesToDraw(map, view).map(shape => ({ shape, path: pathOf(shape, frame) })),
    [map, view, frame],
  )
  const layout = useMemo(
    () => frame && { center: frame, holes: map.holes[view].map(holeForMap) },
    [map, view, frame],
  )
  // Ghosted greens are left out, so the hole routes don't take a green that goes for one that
  // stays.
  const greens = useMemo(
    () =>
      drawn
        ?.filter(({ shape: { kind, mark } }) => kind === 'green' && mark !== 'gone')
        .map(({ shape: { rings } }): MappedShape => ({ golf: 'green', rings, closed: true })) ?? [],
    [drawn],
  )
  // The non-null marks inside rest on two checks: the component returns before it renders
  // FramedMap when there is no frame, and the world layers are only drawn when there is a world.
  const draw = useCallback(
    (scene: MapScene) => {
      // The size of a screen pixel in scene units. Widths multiplied by it look equally thick at
      // any zoom.
      const { px } = scene
      const metre = sceneUnitsPerMetre(frame!.lat)
      // The joining may come without trees; both lists are then empty.
      const { added = [], removed = [] } = map.trees ?? {}
      // The surfaces of the course itself are left out of the surroundings, because JoinShapes
      // draws them from the joining.
      const around = { world: world!, px, origin: frame!, leftOut: courseSurfaces }
      return (
        <>
          {world && <WorldLayer {...around} part="under" />}
          <JoinShapes drawn={drawn!} {...{ px, focus, presetTags }} picked={pickedIds} />
          {world && <WorldLayer {...around} part="over" />}
          {focus === 'removed' && removed.length > 0 && (
            <path
              d={treeCirclesPath(
                removed,
                (lon, lat) => lonLatToScene({ lon, lat }, frame!),
                metre,
                1.5 * px,
              )}
              fill="none"
              stroke={joinChanges.removed.colour}
              strokeWidth={px}
              strokeDasharray={`${2 * px} ${2 * px}`}
            />
          )}
          {view === 'after' && (
            <TreeDotsImage
              trees={added}
              origin={frame!}
              unitsPerMetre={metre}
              fill={treeFill}
              edge={focus === 'added' ? addedTreeEdge : treeEdge}
              label="Trees that come over"
            />
          )}
          <HoleRoutesLayer {...scene} shapes={greens} layout={layout} />
        </>
      )
    },
    [frame, map, world, drawn, focus, pickedIds, view, greens, layout, presetTags],
  )
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (!frame) return <p className={styles.empty}>Nothing to draw.</p>
  return (
    <FramedMap
      courseId={courseId}
      frame={frame}
      opening={opening}
      fitKey={picked ? groupKey(picked) : ''}
    >
      {draw}
    </FramedMap>
  )
}

const pathOf = ({ rings }: DrawnShape, origin: LatLon) =>
  ringsPath(rings, (lon, lat) => lonLatToScene({ lon, lat }, origin))

type JoinShapesProps = Attention & {
  drawn: readonly { shape: DrawnShape; path: string }[]
  px: number
  presetTags?: PresetTags
}

/**
 * memo skips the shapes when draw runs again with equal props. That works because the paths and
 * the set of picked ids come from useMemo and attention is passed as separate props, not as a new
 * object each time.
 */
const JoinShapes = memo(function JoinShapes({
  drawn,
  px,
  presetTags,
  ...attention
}: JoinShapesProps) {
  return drawn.map(({ shape, path }) => {
    // Width and dash are taken out because they count screen pixels. At px 0.5 a width of 2.5
    // becomes 1.25 and a dash of 5 and 4 becomes "2.5 2"; a missing width or dash stays missing.
    const { strokeWidth, dash, ...paint } = shapePaint(shape, attention, presetTags)
    return (
      <path
        key={`${shape.change} ${shape.id}`}
        d={path}
        fillRule="evenodd"
        {...paint}
        strokeWidth={strokeWidth && strokeWidth * px}
        strokeDasharray={dash?.map(length => length * px).join(' ')}
      />
    )
  })
})
