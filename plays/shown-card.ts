/** The course's card and club, as the studio shows them. */
import type { DraftContent } from '../course/draft/draft-content'
import { laidOver } from '../ui/draft/use-with-submitted'
import { draftValue, recordHoles } from '../ui/studio/record/record-cells'
import {
  isComboTee,
  listTees,
  playsFrom,
  shownTeePar,
  shownYardage,
  teeColour,
  teeName,
} from '../ui/studio/record/tee-list'
import { neighbour, playedCourse } from './played-course'
import type { Shown, Thing } from './shown'
import type { Studio } from './studio'

export function cardOf(studio: Studio, content?: DraftContent) {
  const { card } = studio.course()
  const { drafts, addedRows, removedTees } = studio
    .drafted(content)
    .map(({ drafts, addedRows, removedTees }) => ({ drafts, addedRows, removedTees }))
    .reduce(laidOver)
  const holes = recordHoles(card, drafts)
  return { card, drafts, holes, tees: listTees({ card, holes, drafts, addedRows, removedTees }) }
}

export const ratings = [
  'menCourseRating',
  'menSlopeRating',
  'womenCourseRating',
  'womenSlopeRating',
] as const
export const holeFields = ['par', 'handicap', 'parWomen', 'handicapWomen'] as const
const courseFields = ['name', 'altitudeM', 'windTowardDeg', 'designer'] as const

export function shownCard(studio: Studio, content?: DraftContent): Shown {
  const { card, drafts, holes, tees } = cardOf(studio, content)
  const { course, club } = card
  const values: Record<string, unknown> = {}
  for (const field of courseFields) {
    const cell = { table: 'courses', rowId: course.id, field }
    values[`the course's ${field}`] = draftValue(drafts, cell, course[field])
  }
  const clubCell = { table: 'courses', rowId: course.id, field: 'clubId' }
  const chosen = draftValue(drafts, clubCell, course.clubId)
  const stored = [playedCourse, neighbour].find(one => one.club.id === chosen)?.club ?? club
  for (const field of ['name', 'address'] as const) {
    const cell = { table: 'clubs', rowId: String(chosen), field }
    // What a new club leaves blank is as it was at the old one.
    values[`the club's ${field}`] =
      draftValue(drafts, cell, null) || (chosen === club?.id ? club : stored)?.[field]
  }
  for (const hole of holes) {
    for (const field of holeFields) {
      values[`hole ${hole.number} ${field}`] = draftValue(
        drafts,
        { table: 'holes', rowId: hole.id, field },
        hole[field],
      )
    }
  }
  const names = new Map(tees.map(({ tee }) => [tee.id, teeName(drafts, tee)]))
  const things = tees.map(({ tee, cells }): Thing => {
    const isCombo = isComboTee(drafts, tee)
    const ofHoles = cells.flatMap((cell): [string, unknown][] => {
      const { hole, row } = cell
      if (!row) return []
      // The server works out how long a combination is.
      if (isCombo) return [[`from on ${hole.number}`, names.get(playsFrom(drafts, row) ?? '')]]
      return [
        [`yards on ${hole.number}`, shownYardage(drafts, row)],
        [`par on ${hole.number}`, shownTeePar(drafts, cell)],
      ]
    })
    const rated = ratings.map(field => [
      field,
      draftValue(drafts, { table: 'tees', rowId: tee.id, field }, tee[field]),
    ])
    const colour = isCombo ? undefined : teeColour(drafts, tee)
    const facts = {
      name: names.get(tee.id),
      isCombo,
      colour,
      ...Object.fromEntries([...rated, ...ofHoles]),
    }
    return { key: tee.id, kind: 'tee', points: [], facts }
  })
  return { values, things }
}
