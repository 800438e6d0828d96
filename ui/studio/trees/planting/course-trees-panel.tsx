import type { MapPanelProps } from '../../map/map-panel-props'
import { CourseTreeStylePanel } from '../species/course-tree-style'
import { PlantedSpecies } from './find-trees'
import { PlantingNotes } from './planting-notes'

/** The trees of the whole course, while none of them is picked. */
export const CourseTreesPanel = ({ course, tool }: MapPanelProps) => (
  <CourseTreeStylePanel course={course}>
    {/* What is placed next has its settings below, and they would be out of sight. */}
    {tool === 'select' && <PlantedSpecies />}
    <PlantingNotes />
  </CourseTreeStylePanel>
)
