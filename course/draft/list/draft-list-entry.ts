/** Gives each change of a draft its place in the list of changes, and its text there. */

import { capitalise, countNoun, fromToText } from '../../basics/word-forms'
import type { DraftRowLabels } from '../card/card-rows'
import type { ChangeWords, DraftChange, DraftOrigin, FieldChange } from '../changes/draft-change'
import { cardCellSubject, cardFieldNoun } from '../words/card-words'
import { layoutElementOfKey, moveWords, setsOnlyTarget } from '../words/layout-words'
import { type ChangeGroupHead, courseSettingsGroup, stepGroup, ue5BuildGroup } from './change-list'

export type ChangeListEntry = {
  group: ChangeGroupHead
  /** The title of the thing that changed. */
  row: string
  text: string
  details?: readonly string[]
}

const groups = {
  club: stepGroup('club', 'Club'),
  terrain: stepGroup('terrain', 'Terrain'),
  align: stepGroup('align', 'Align imagery'),
  scorecard: stepGroup('scorecard', 'Scorecard'),
  teeCard: stepGroup('teeCard', 'Tees & yardages'),
  golf: stepGroup('golf', 'Golf'),
  layout: stepGroup('layout', 'Hole layout'),
  look: stepGroup('look', 'Style'),
}

const withoutStart = (text: string, start: string) =>
  capitalise(text.startsWith(start) ? text.slice(start.length) : text)

const holeRow = (hole: number | null) => (hole === null ? 'A hole' : `Hole ${hole}`)

/** `words` are those of the change itself. */
export function draftListEntry(
  change: DraftChange,
  words: ChangeWords,
  labels: DraftRowLabels,
  part: DraftOrigin['part'],
): ChangeListEntry {
  switch (change.op) {
    case 'field':
      return fieldEntry(change, words, labels)
    case 'addTee': {
      const text = change.isCombo ? 'Added, a combination' : 'Added'
      return { group: groups.teeCard, row: `${change.name} tee`, text }
    }
    case 'removeTee':
      return { group: groups.teeCard, row: `${change.name} tee`, text: 'Taken off the card' }
    case 'addYardages': {
      const tee = labels.teeNames.get(change.teeId)
      const holes = countNoun(Object.keys(change.yardages).length, 'hole')
      return {
        group: groups.teeCard,
        row: tee ? `${tee} tee` : 'An added tee',
        text: `Yardages on ${holes}`,
      }
    }
    case 'addHoles':
      return { group: groups.scorecard, row: 'Holes', text: words.what }
    case 'addClub':
      return { group: groups.club, row: 'Club', text: words.what }
    case 'canvas':
    case 'surroundings':
      return { group: groups.terrain, row: words.what, text: fromToText(words) || 'Changed' }
    case 'surveyOffset':
    case 'canopyOffset':
    case 'overlayOffset': {
      const row = withoutStart(words.what, 'The ')
      return { group: groups.align, row, text: fromToText(words) || 'Moved' }
    }
    case 'look': {
      const row = withoutStart(words.what, "The course's ")
      return { group: groups.look, row, text: fromToText(words) }
    }

    case 'holeOrder':
      return { group: groups.layout, row: 'Hole order', text: 'Numbered in a new order' }
    case 'layoutMove': {
      const { hole, element } = layoutElementOfKey(change.key)
      const text = `${capitalise(element)}: ${moveWords(change.from, change.to)}`
      return { group: groups.layout, row: holeRow(change.holeNumber ?? hole), text }
    }
    case 'layoutRemove': {
      const { hole, element } = layoutElementOfKey(change.key)
      const text = `${capitalise(element)}: taken off`
      return { group: groups.layout, row: holeRow(hole), text }
    }
    case 'layoutRetag': {
      const { hole, element } = layoutElementOfKey(change.key)
      const verb = setsOnlyTarget(change) ? 'plays to' : 'named'
      const text = `${capitalise(element)} ${verb}: ${words.to ?? 'nothing'}`
      return { group: groups.layout, row: holeRow(hole), text }
    }
    case 'layoutAdd': {
      const place = withoutStart(words.what, 'Place ').replace(/ on hole \d+$/, '')
      const text = [`${place}: placed`, words.to].filter(Boolean).join(', ')
      return { group: groups.layout, row: holeRow(change.holeNumber), text }
    }

    case 'mergeListings': {
      const text = `${change.courseIds.length} listings merged into one course`
      return { group: groups.club, row: 'Listings', text }
    }
    case 'ue5Shapes':
      return { group: ue5BuildGroup, row: 'Golf shapes', text: words.to ?? "Your build's shapes" }
    case 'labelShapes':
      return { group: groups.golf, row: 'Deep rough label', text: words.to ?? 'The imported label' }
    case 'customAssets':
      return {
        group: ue5BuildGroup,
        row: 'Your assets',
        text: words.to ?? "Your build's own assets",
      }
    default:
      return {
        group: part === 'slot' ? groups.layout : courseSettingsGroup,
        row: capitalise(words.what),
        text: fromToText(words) || 'Changed',
        ...(words.details && { details: words.details }),
      }
  }
}

function fieldEntry(
  change: FieldChange,
  words: ChangeWords,
  labels: DraftRowLabels,
): ChangeListEntry {
  const { table, field } = change
  if (change.words) {
    return {
      group: courseSettingsGroup,
      row: words.what,
      text: fromToText(words) || 'Changed',
      ...(words.details && { details: words.details }),
    }
  }
  const noun = cardFieldNoun(field)
  const value = fromToText(words) || 'changed'
  const text = `${capitalise(noun)}: ${value}`
  const { tee, hole } = cardCellSubject(change, labels, new Map())
  const teeRow = tee === null ? 'A tee' : `${tee} tee`
  switch (table) {
    case 'holes':
      return { group: groups.scorecard, row: holeRow(hole), text }
    case 'hole_tees': {
      const placed = hole === null ? text : `Hole ${hole} ${noun}: ${value}`
      return { group: groups.teeCard, row: teeRow, text: placed }
    }
    case 'tees':
      return { group: groups.teeCard, row: teeRow, text }
    default: {
      const rows = new Map([
        ['clubs', 'Club'],
        ['courses', 'Course'],
      ])
      return { group: groups.club, row: rows.get(table) ?? capitalise(words.what), text }
    }
  }
}
