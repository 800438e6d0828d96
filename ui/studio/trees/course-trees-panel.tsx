import type { MapPanelProps } from '../map/map-panels'
import { CourseTreeStylePanel } from './course-tree-style'

/** The trees of the whole course, while none of them is picked. */
export const CourseTreesPanel = ({ course, trees }: MapPanelProps) => (
  <CourseTreeStylePanel course={course}>
    {trees.species}
    {trees.panel}
  </CourseTreeStylePanel>
)
