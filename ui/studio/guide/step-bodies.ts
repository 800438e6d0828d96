/**
 * What each step of the guide shows under its heading. Whoever builds a step changes its row here;
 * the guide page finds it by the step's id.
 */
import type { ComponentType } from 'react'
import { cardParts, type EditedPart, layoutParts } from '../../../course/draft/undo/edit-notes'
import { lazyPage } from '../../frame/lazy-page'
import RecordStep from '../card/record-step'
import type { StepBodyProps } from '../step-body-props'

export type StepBody = {
  Body: ComponentType<StepBodyProps>
  /** The step has nothing to show for a course without a map. */
  needsMap?: true
  /** The parts of the draft that undo and redo are about there; without them, the map's. */
  undoes?: readonly EditedPart[]
}

const TerrainStep = lazyPage(() => import('./terrain-step'))
const AlignStep = lazyPage(() => import('../align/align-step-page'))
const HoleLayoutStep = lazyPage(() => import('../holes/hole-layout-step'))
const WholeCourseLookPanel = lazyPage(() => import('../look/whole-course-look-panel'))
const MapStep = lazyPage(() => import('../map/map-step-page'))
const ConvertStep = lazyPage(() => import('../unreal/convert-step'))
const ProjectStep = lazyPage(() => import('../unreal/project-step'))

export const stepBodies: Readonly<Record<string, StepBody>> = {
  club: { Body: RecordStep, undoes: cardParts },
  terrain: { Body: TerrainStep, undoes: ['terrain'] },
  align: { Body: AlignStep, needsMap: true },
  scorecard: { Body: RecordStep, undoes: cardParts },
  teeCard: { Body: RecordStep, undoes: cardParts },
  golf: { Body: MapStep, needsMap: true },
  landcover: { Body: MapStep, needsMap: true },
  trees: { Body: MapStep, needsMap: true },
  houses: { Body: MapStep, needsMap: true },
  roads: { Body: MapStep, needsMap: true },
  layout: { Body: HoleLayoutStep, undoes: layoutParts },
  look: { Body: WholeCourseLookPanel, needsMap: true, undoes: ['look'] },
  unrealImport: { Body: ConvertStep },
  unrealExport: { Body: ProjectStep },
  unrealPublish: { Body: ProjectStep },
}
