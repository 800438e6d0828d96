/** Turns the draft of a course that the directory lacks into the proposal to add it. */

import { newClubRowId, normalizeDraftValue } from '../changes/card-draft-keys'
import type { AddTee, CanvasChange, CardValue, NewHole } from '../changes/draft-change'
import { cardChanges } from './card-changes'
import { type CardDrafts, cardRowLabels } from './card-rows'

export type ProposalOptions = { force?: boolean; practice?: boolean }

const practiceHole: NewHole = {
  number: 1,
  par: 3,
  handicap: 1,
  parWomen: null,
  handicapWomen: null,
}

/** `unnamed` counts the tees that cannot be proposed yet. */
export function buildNewCourseProposal(
  editedCells: CardDrafts,
  addedRows: readonly string[],
  { force = false, practice = false }: ProposalOptions,
  footprint: CanvasChange | undefined,
) {
  const labels = cardRowLabels(null, editedCells, addedRows)
  const { changes, unnamed } = cardChanges({ editedCells, addedRows, removedTees: [], labels })
  const cellsOf = (table: string, rowId: string) =>
    new Map<string, CardValue>(
      [...editedCells.values()]
        .filter(draft => draft.table === table && draft.rowId === rowId)
        .map(draft => [draft.field, normalizeDraftValue(draft).value]),
    )
  const course = cellsOf('courses', 'new')
  const parent = practice ? textOf(course.get('parentCourseId')) : null
  // At a course it has that course's club, whatever was typed of one before.
  const club = parent ? new Map<string, CardValue>() : cellsOf('clubs', newClubRowId)
  const holes = changes.flatMap(({ change }) => (change.op === 'addHoles' ? change.holes : []))
  const tees = changes.flatMap(({ change }) => (change.op === 'addTee' ? [teeRecord(change)] : []))

  const proposal = {
    course: {
      name: textOf(course.get('name')) ?? '',
      clubName: textOf(club.get('name')),
      address: textOf(club.get('address')),
      cityId: textOf(club.get('cityId')),
      ...(footprint && { footprint: footprintRecord(footprint) }),
      ...(practice && { isPracticeFacility: true as const }),
      ...(parent && { parentCourseId: parent }),
    },
    fields: [...course]
      .filter(([field]) => field !== 'name' && field !== 'parentCourseId')
      .map(([field, value]) => ({ field, value })),
    holes: practice ? [practiceHole] : holes.length > 0 ? holes : null,
    tees: practice ? [{ name: 'Practice', isCombo: false }] : tees,
    force,
  }
  return { proposal, unnamed: unnamed.length }
}

const textOf = (value: CardValue | undefined) => (typeof value === 'string' ? value : null)

const teeRecord = ({ op: _, ...tee }: AddTee) => tee

function footprintRecord(change: CanvasChange) {
  const { centerLat, centerLon, innerMeters, outerMeters, widthMeters, lengthMeters } = change
  return {
    centerLat,
    centerLon,
    innerMeters,
    outerMeters,
    ...(widthMeters && { widthMeters, lengthMeters: lengthMeters ?? widthMeters }),
  }
}
