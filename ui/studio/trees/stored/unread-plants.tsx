import { ReadState } from '../../../frame/read-state'
import styles from '../../look/look-controls.module.css'
import type { MapPanelProps } from '../../map/map-panel-props'
import { useAlignedFrame } from '../../map/use-aligned-frame'
import { rockBox, useRocksQuery } from './rocks-query'
import { useTreeAreas } from './tree-areas-query'
import { outerLonLatBox, useTreeTilesQuery } from './tree-tiles'

/** Nobody is to plant anew what is only missing on the map. */
export function UnreadPlants({ course }: MapPanelProps) {
  const { courseId } = course.doc!
  const frame = useAlignedFrame(course)
  const reads = [
    useTreeTilesQuery(courseId, frame),
    useTreeAreas(courseId, outerLonLatBox(frame)),
    useRocksQuery(courseId, rockBox(frame)),
  ]
  const failed = reads.find(read => !read.data && read.isFetchedAfterMount)
  return (
    failed && (
      <section className={styles.panel}>
        <ReadState read={failed} failed="The course's trees and rocks couldn't all be loaded." />
      </section>
    )
  )
}
