/** The course's card and club, as the studio shows them. */
import type { DraftContent } from '../course/draft/content/draft-content'
import { laidOver } from '../ui/draft/use-with-submitted'
import { draftValue, recordHoles } from '../ui/studio/card/record-cells'
import {
  isComboTee,
  listTees,
  playsFrom,
  shownYardage,
  teeColour,
  teeName,
} from '../ui/studio/card/tee-list'
import { anything, placeless, type Shown, type Thing } from './shown'
import type { Studio } from './studio'

export function cardOf(studio: Studio, content?: DraftContent) {
  const { card } = studio.course()
  const { editedCells, addedRows, removedTees } = studio
    .drafted(content)
    .map(({ editedCells, addedRows, removedTees }) => ({ editedCells, addedRows, removedTees }))
    .reduce(laidOver)
  const holes = recordHoles(card, editedCells)
  return {
    card,
    editedCells,
    removedTees,
    holes,
    tees: listTees({ card, holes, editedCells, addedRows, removedTees }),
  }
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
  const { card, editedCells, holes, tees } = cardOf(studio, content)
  const { course, club } = card
  const valuesOf = <Row extends object>(
    table: string,
    rowId: string,
    fields: readonly (keyof Row & string)[],
    row: Row,
  ) =>
    Object.fromEntries(
      fields.map(field => [field, draftValue(editedCells, { table, rowId, field }, row[field])]),
    )
  const clubCell = { table: 'courses', rowId: course.id, field: 'clubId' }
  const chosen = draftValue(editedCells, clubCell, course.clubId)
  const ofClub = ['name', 'address'] as const
  const written = valuesOf('clubs', String(chosen), ofClub, { name: null, address: null })
  // What a new club leaves blank is as it was at the old one.
  const stored = studio.course().clubs.find(({ id }) => id === chosen) ?? club
  const shownClub = ofClub.map(field => [field, written[field] || stored?.[field]])
  const records = [
    placeless('the course', valuesOf('courses', course.id, courseFields, course)),
    placeless('the club', Object.fromEntries(shownClub)),
    ...holes.map(hole =>
      placeless(`hole ${hole.number}`, valuesOf('holes', hole.id, holeFields, hole)),
    ),
  ]
  const names = new Map(tees.map(({ tee }) => [tee.id, teeName(editedCells, tee)]))
  const sets = tees.map(({ tee, cells }): Thing => {
    const isCombo = isComboTee(editedCells, tee)
    const ofHoles = cells.flatMap(({ hole, row }): (readonly [string, unknown])[] => {
      if (!row) return []
      const from = [`from on ${hole.number}`, names.get(playsFrom(editedCells, row) ?? '')] as const
      const own = { table: 'hole_tees', rowId: row.id, field: 'par' }
      // The server works out how long a combination is. Tees that were there at first keep what was typed for them.
      const isFound = isCombo && !tee.id.startsWith('00000000')
      return [
        from,
        [`yards on ${hole.number}`, isFound ? anything : shownYardage(editedCells, row)],
        [`par on ${hole.number}`, isFound ? anything : draftValue(editedCells, own, row.par)],
      ]
    })
    const facts = {
      name: names.get(tee.id),
      isCombo,
      // A combination shows those of its tees, and keeps its own.
      colour: teeColour(editedCells, tee),
      ...valuesOf('tees', tee.id, ratings, tee),
      ...Object.fromEntries(ofHoles),
    }
    return { ...placeless('tee', facts), key: tee.id, role: `tee ${facts.name}` }
  })
  return [...records, ...sets]
}

/** Of two that are called alike, nobody could tell whose the boxes on the holes are. */
export function nameTeesApart(studio: Studio) {
  const names = new Set<string>()
  for (const { tee } of cardOf(studio).tees) {
    const name = teeName(cardOf(studio).editedCells, tee)
    const cell = { table: 'tees', rowId: tee.id, field: 'name' }
    if (names.has(name)) studio.draft().setDraft({ ...cell, value: `${name} ${tee.id}` }, tee.name)
    names.add(name)
  }
}
