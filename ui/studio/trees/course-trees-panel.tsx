import type { MapPanelProps } from '../map/map-panels'
import { CourseTreeStylePanel } from './course-tree-style'

/** The trees of the whole course, while none of them is picked. */
export const CourseTreesPanel = ({ course, trees, tool }: MapPanelProps) => (
  <CourseTreeStylePanel course={course}>
    {/* What is placed next has its settings below, and they would be out of sight. */}
    {tool === 'select' && trees.species}
    {trees.panel}
  </CourseTreeStylePanel>
)
