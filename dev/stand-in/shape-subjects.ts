/** Says what the shapes of a submit are called in the player's own list, which nobody knows once they are gone. */
import { settingLabel } from '../../course/draft/ground-setting-words'
import { slotLabel } from '../../course/draft/shape-nouns'
import { shapeRowNamer } from '../../course/draft/shape-rows'
import { projectSourcesToLayout } from '../../course/layout/project-sources'
import { once } from '../../course/once'
import type { SourceEdit, SourceUnit } from '../../course/sources/document/document'
import type { HistoryChange } from '../../server/types/course-history'
import { routingsOf } from './course-map'
import { type LiveMap, pointListOf, storedUnit } from './map-rows'
import type { Course } from './world/course/course'

type Subject = NonNullable<HistoryChange['subject']>

export type ShapeSubjects = (edit: Exclude<SourceEdit, { op: 'slots' }>) => Subject | undefined

export function shapeSubjects(course: Course, live: LiveMap): ShapeSubjects {
  const namer = once(() => {
    if (!live) return shapeRowNamer()
    const { frame, sources } = live
    const input = { ...frame, directoryId: course.id, holeRoutings: routingsOf(course) }
    const layouts = course.holes.map(({ layout }) => layout)
    return shapeRowNamer({
      stored: projectSourcesToLayout(sources, { input, layouts }),
      storedSources: sources,
    })
  })
  return edit => {
    if (edit.op === 'add') return subjectOf(edit)
    const unit =
      edit.op === 'points'
        ? live?.sources.units.find(({ value }) => pointListOf(value) === edit.pointsId)
        : storedUnit(course, live, edit.unitId)
    if (!unit) return undefined
    const { kind = 'Shape', title } = subjectOf(unit)
    const named = () => namer().shape({ key: unit.id, kind: 'removed', noun: kind }).row.title
    return { kind, title: title ?? named() }
  }
}

const subjectOf = ({ slot, value }: Pick<SourceUnit, 'slot' | 'value'>): Subject =>
  slot === 'groundSettings'
    ? { kind: 'Course setting', title: settingLabel(value) }
    : { kind: slotLabel(slot, value) }
