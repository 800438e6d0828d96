/**
 * What each step of the guide shows under its heading. Whoever builds a step changes its row here;
 * the guide page finds it by the step's id.
 */
import type { ComponentType } from 'react'
import { lazyPage } from '../../frame/lazy-page'
import type { StepBodyProps } from '../step-body-props'

export type StepBody = {
  Body: ComponentType<StepBodyProps>
  /** The step cannot be shown before the course's map is ready. */
  needsMap?: true
  /** What it undoes is its own; the map's edits are those of other steps. */
  hasOwnUndo?: true
}

const TerrainStep = lazyPage(() => import('./terrain-step'))
const RecordStep = lazyPage(() => import('../record/record-step'))
const AlignStep = lazyPage(() => import('../align/align-step-page'))
const HoleLayoutStep = lazyPage(() => import('../holes/hole-layout-step'))
const WholeCourseLookPanel = lazyPage(() => import('../look/whole-course-look-panel'))
const MapStep = lazyPage(() => import('../map/map-step-page'))
const ConvertStep = lazyPage(() => import('../unreal/convert-step'))
const ProjectStep = lazyPage(() => import('../unreal/project-step'))

export const stepBodies: Readonly<Record<string, StepBody>> = {
  club: { Body: RecordStep, hasOwnUndo: true },
  terrain: { Body: TerrainStep, hasOwnUndo: true },
  align: { Body: AlignStep, needsMap: true },
  scorecard: { Body: RecordStep, hasOwnUndo: true },
  teeCard: { Body: RecordStep, hasOwnUndo: true },
  golf: { Body: MapStep, needsMap: true },
  landcover: { Body: MapStep, needsMap: true },
  trees: { Body: MapStep, needsMap: true },
  houses: { Body: MapStep, needsMap: true },
  roads: { Body: MapStep, needsMap: true },
  layout: { Body: HoleLayoutStep, hasOwnUndo: true },
  look: { Body: WholeCourseLookPanel, needsMap: true, hasOwnUndo: true },
  unrealImport: { Body: ConvertStep },
  unrealExport: { Body: ProjectStep },
  unrealPublish: { Body: ProjectStep },
}
