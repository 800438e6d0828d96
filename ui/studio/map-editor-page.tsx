import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { Frame } from '../../course/geometry/frame'
import type { LayoutDocument } from '../../course/layout/layout-document'
import { SplineEditor } from '../editor/spline-editor'
import { getBridge } from '../frame/bridge'
import { buildConfig } from '../frame/build-config'
import type { CourseCanvasAssets } from '../map/canvas-assets'
import { canvasAssetsWithImagery, hillshadeSourceOf } from '../map/course-canvas-assets'
import { type CourseImagery, useCourseImagery } from '../map/course-imagery'
import { hillshadeAddress } from '../map/hillshade'
import { lonLatToMercator, sceneScale, sceneUnitsPerMetre } from '../map/map-scene'
import { tilesCovering, worldTilePath } from '../map/map-tiles'
import styles from './layout-picture-page.module.css'
import { useLargeCourse } from './use-large-course'

/**
 * For development: the map editor on the stand-in server's large course. Nothing is saved.
 * `?steps` shows it as a step of the studio does.
 */
export default function MapEditorPage() {
  const { courseId, layout, frame, canvas, status } = useLargeCourse()
  // Only the host reads the packs of stored pictures.
  const isDesktop = getBridge() !== null
  const { data: stored } = useCourseImagery(isDesktop ? courseId : null)
  const client = useQueryClient()
  const assets = useMemo(() => {
    if (!frame || (isDesktop && !stored)) return null
    const made = canvasAssetsWithImagery(
      frame,
      canvas,
      stored ?? worldImageryAround(frame, canvas?.outerSizeMeters),
    )
    const source = hillshadeSourceOf(frame, canvas)
    const hillshade = source && hillshadeAddress(source, client)
    return { ...made, files: { ...made.files, hillshade } }
  }, [frame, canvas, client, isDesktop, stored])
  if (!layout || !assets) return <output className={styles.status}>{status}</output>
  return (
    <div className={styles.page}>
      <Editor layout={layout} assets={assets} />
    </div>
  )
}

function Editor({ layout, assets }: { layout: LayoutDocument; assets: CourseCanvasAssets }) {
  const document = useMemo(
    () => ({ features: layout.features, layers: layout.layers, holeLayouts: layout.layouts }),
    [layout],
  )
  const steps = useMemo(() => stepsOf(layout), [layout])
  const shapeList = useMemo(() => shapeListOf(layout), [layout])
  const inSteps = new URLSearchParams(location.search).has('steps')
  return (
    <SplineEditor
      assets={assets}
      document={document}
      regionSelect
      guided={inSteps}
      stepGroups={inSteps ? steps : undefined}
      shapeList={inSteps ? shapeList : undefined}
      typeChoices={inSteps ? typeChoices : undefined}
      history={{ canUndo: true, canRedo: true }}
    />
  )
}

/** The tiles of the world's imagery as if the course had stored them, out to the surroundings. */
function worldImageryAround(
  { center, canvasSize }: Frame,
  outerSize: number | null | undefined,
): CourseImagery {
  const [lon, lat] = center
  const [x, y] = lonLatToMercator({ lon, lat })
  const side = Math.max(outerSize ?? 0, canvasSize)
  const reach = ((side / 2) * sceneUnitsPerMetre(lat)) / sceneScale
  const box = { minX: x - reach, maxX: x + reach, minY: y - reach, maxY: y + reach }
  const tiles = [18, 17, 16, 15, 14].flatMap(level => tilesCovering(box, level))
  return {
    sources: { google: tiles.map(tile => [tile.z, tile.x, tile.y, '', '', 0, 0]) },
    urlOf: ([z, x, y]) => buildConfig.worldImageryUrl + worldTilePath('imagery', { z, x, y }),
  }
}

const stepsOf = ({ layers }: LayoutDocument) =>
  layers.map(({ id, name, featureIds }) => ({ id, label: name, featureIds, shown: true }))

const shapeListOf = ({ layers, features, sources }: LayoutDocument) => ({
  ids: features.map(({ id }) => id),
  titles: new Map(features.map(({ id, name }) => [id, name.replace(/_/g, ' ')])),
  groups: layers.map(({ id, name, featureIds }) => ({ id, label: name, ids: featureIds })),
  origin: (id: string) =>
    sources.get(id)?.derived ? 'Worked out from the course' : 'OpenStreetMap',
  onRename: () => {},
})

const typeChoices = () => [
  { surface: 'fairway', label: 'Fairway' },
  { surface: 'semi_rough', label: 'Semi-rough' },
  { surface: 'green', label: 'Green' },
]
