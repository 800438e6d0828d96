import type { CourseMapEditor } from '../map/course-map-editor'

const nothing = () => {}

/** Holds the place of the course's map until its editor is built. */
const unbuiltMap: CourseMapEditor = {
  state: 'failed',
  reason: "it isn't built yet",
  building: false,
  treeAt: () => null,
  assignedSpeciesOf: () => null,
  apply: nothing,
  applyLayer: nothing,
  dropLayer: nothing,
  applyGround: nothing,
  layerChanges: [],
  newRef: kind => kind,
  undo: nothing,
  redo: nothing,
  canUndo: false,
  canRedo: false,
  look: {},
  lookChanges: {},
  setLook: nothing,
}

export const useCourseMap = (_directoryId: string): CourseMapEditor => unbuiltMap
