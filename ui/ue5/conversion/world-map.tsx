import { useCallback, useMemo } from 'react'
import type { MappedShape } from '../../../server/types/directory-course'
import type { WorldMap as World } from '../../../server/types/directory-ue5'
import { HoleRoutesLayer, type RoutedLayout } from '../../course-map/hole-routes'
import type { MapScene } from '../../map/map-canvas'
import styles from './conversion-maps.module.css'
import { FramedMap } from './framed-map'
import { realWorldArea } from './join-rules'
import { WorldLayer } from './world-layer'

type WorldMapProps = {
  /** Whose aerial pictures lie below. */
  courseId: string
  world: World
  layout: RoutedLayout | null
  label: string
}

export function WorldMap({ courseId, world, layout, label }: WorldMapProps) {
  const frame = useMemo(() => realWorldArea(world, layout?.holes ?? []), [world, layout])
  const greens = useMemo(
    () =>
      world.features
        .filter(({ surface }) => surface === 'green')
        .map(({ rings }): MappedShape => ({ golf: 'green', rings, closed: true })),
    [world],
  )
  const draw = useCallback(
    (scene: MapScene) => (
      <>
        <WorldLayer world={world} px={scene.px} origin={frame!} />
        <HoleRoutesLayer {...scene} shapes={greens} layout={layout} />
      </>
    ),
    [world, frame, greens, layout],
  )
  if (!frame) return <p className={styles.empty}>Nothing to draw yet.</p>
  return (
    <section className={styles.map} aria-label={label}>
      <FramedMap courseId={courseId} frame={frame}>
        {draw}
      </FramedMap>
    </section>
  )
}
