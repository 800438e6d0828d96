/** Tells every change of a draft in words. */

import { countNoun } from '../../basics/word-forms'
import {
  isPenaltyAreaType,
  isWaterEdgeType,
  isWaterKind,
  penaltyAreaLabels,
  waterEdgeLabels,
  waterKindLabels,
} from '../../sources/map/water-tags'
import type { CardDrafts, DraftRowLabels } from '../card/card-rows'
import { cardDraftKey } from '../changes/card-draft-keys'
import type {
  ChangeWords,
  DraftChange,
  FieldChange,
  FootprintFields,
  Offset,
  Surroundings,
  WaterField,
} from '../changes/draft-change'
import { cardCellSubject, cardCellWords, cardFieldNoun, cardRowNoun } from './card-words'
import {
  layoutElementPhrase,
  placedElement,
  retagWords,
  setsOnlyTarget,
  targetPhrase,
} from './layout-words'
import { lookChangeWords } from './look-words'

/**
 * An overlay without an entry is told by its raw key in alignedThing.
 */
const overlayNames: ReadonlyMap<string, string> = new Map([
  ['googleInner', 'Google (course)'],
  ['googleOuter', 'Google (surroundings)'],
  ['bingInner', 'Bing (course)'],
  ['bingOuter', 'Bing (surroundings)'],
])

/**
 * Typed as a Record, so a new WaterField does not compile until it has a noun. The nouns follow "A
 * water body's", as in "A water body's penalty area".
 */
export const waterFieldNouns: Record<WaterField, string> = {
  edgeType: 'edge',
  hazardType: 'penalty area',
  kind: 'type',
}

/**
 * An attribute that is not listed is told as "setting".
 */
export const shapeSettingNouns: ReadonlyMap<string, string> = new Map([
  ['data-dig-profile', 'excavation'],
  ['data-flatten', 'flatten'],
  ['data-smooth', 'smooth'],
  ['data-tree-spacing-cm', 'tree spacing'],
])

/**
 * Directions are fixed and the sign carries the rest: a shift to the south is a negative north.
 * For example, x 1 and y -2.25 give "1.0 m east, -2.3 m north". A null offset means not aligned
 * and reads "none".
 */
export function offsetWords(offset: Offset | null): string {
  return offset ? `${offset.x.toFixed(1)} m east, ${offset.y.toFixed(1)} m north` : 'none'
}

/**
 * A value outside the known types is returned as it stands, so it still shows up in the words.
 */
export function waterValueText(field: WaterField, value: string): string {
  if (field === 'edgeType') return isWaterEdgeType(value) ? waterEdgeLabels[value] : value
  if (field === 'kind') return isWaterKind(value) ? waterKindLabels[value] : value
  const label = isPenaltyAreaType(value) ? penaltyAreaLabels[value] : value
  // The noun before the value already says "penalty area", so that ending is cut from the label to
  // avoid telling it twice.
  return label.replace(/ penalty area$/, '')
}

/** `editedCells` has ready words for cells that hold an id. */
export function draftChangeWords(
  change: DraftChange,
  labels: DraftRowLabels,
  editedCells: CardDrafts,
): ChangeWords {
  // Every case returns, and the default takes any op without a case. A new op therefore compiles
  // without words of its own and reads as a shape on the map.
  switch (change.op) {
    case 'field':
      return fieldWords(change, labels, editedCells)
    case 'addTee':
      return { what: `Add the ${change.name} tee${change.isCombo ? ' (a combination)' : ''}` }
    case 'removeTee':
      return { what: `Take the ${change.name} tee off the card` }
    case 'addHoles': {
      const numbers = change.holes.map(({ number }) => number)
      // The holes may come in any order, and just the two ends are told: 18, 10, 11 reads "holes
      // 10–18", and a single 10 reads "hole 10". At least one hole is expected, as the minimum of
      // no numbers is Infinity.
      const [first, last] = [Math.min(...numbers), Math.max(...numbers)]
      const holes = first === last ? `hole ${first}` : `holes ${first}–${last}`
      return { what: `Add ${holes} to the card` }
    }
    case 'addYardages': {
      // A tee that the labels don't know reads "the added tee".
      const tee = labels.teeNames.get(change.teeId) ?? 'added'
      const holes = countNoun(Object.keys(change.yardages).length, 'hole')
      return { what: `Yardages for the ${tee} tee on ${holes}` }
    }
    case 'addClub':
      return { what: `Put the course on a club of its own, ${change.name}` }

    case 'canvas': {
      const from = change.from && footprintSize(change.from)
      const to = footprintSize(change)
      const what = change.nine ? "A nine's footprint" : 'The footprint'
      // Equal size texts mean that no told measure differs, so the change is told as a move.
      // Without an old footprint, from is not a text, can't equal the new size, and is left out.
      return from === to ? { what, to: 'Moved' } : { what, ...(from && { from }), to }
    }
    case 'surroundings': {
      const { from, mode } = change
      // Asks whether the key is present, because null is a value here: it means "no horizon" and
      // must not fall back to the old distance. Only a missing key takes over the old horizon, so
      // an old 3000 stays "horizon 3 km".
      const horizonMeters = 'horizonMeters' in change ? change.horizonMeters : from?.horizonMeters
      // Unlike the horizon, a null outer distance also falls back to the old one.
      const outerMeters = change.outerMeters ?? from?.outerMeters
      return {
        what: 'The surroundings',
        ...(from && { from: reachWords(from) }),
        to: reachWords({ mode, outerMeters, horizonMeters }),
      }
    }
    case 'surveyOffset':
    case 'canopyOffset':
    case 'overlayOffset':
      // The three offsets share the same from and offset fields, so only the name of the aligned
      // thing differs.
      return {
        what: alignedThing(change),
        from: offsetWords(change.from),
        to: offsetWords(change.offset),
      }

    case 'layoutMove':
      return { what: `Move ${layoutElementPhrase(change.key)}` }
    case 'layoutAdd': {
      // A target is told for a tee box alone; on other kinds it is passed over.
      const { kind, holeNumber, target } = change
      return {
        what: `Place ${placedElement(change)} on hole ${holeNumber}`,
        ...(target && kind === 'teeBox' && { to: `playing to ${targetPhrase(target)}` }),
      }
    }
    case 'layoutRemove':
      return { what: `Take ${layoutElementPhrase(change.key)} off` }
    case 'layoutRetag': {
      const element = layoutElementPhrase(change.key)
      // A retag that sets nothing but the target is told by what the tee plays to; one that sets
      // more is told as naming the element.
      const what = setsOnlyTarget(change) ? `The target ${element} plays to` : `Name ${element}`
      return { what, to: retagWords(change) }
    }
    case 'holeOrder':
      return { what: 'Number the holes in a new order' }
    case 'look':
      return lookChangeWords(change, labels)

    case 'tree':
      return { what: 'A tree on the map' }
    case 'rock':
      return { what: 'A rock on the map' }
    case 'water': {
      const { field, value, from } = change
      return {
        what: `A water body's ${waterFieldNouns[field]}`,
        from: from ? waterValueText(field, from) : null,
        to: waterValueText(field, value),
      }
    }
    case 'waterStretch': {
      const { side, edge, from } = change
      // No side means no suffix, 1 is the right bank, and any other value is told as the left.
      const bank = side === undefined ? '' : side === 1 ? ' (right bank)' : ' (left bank)'
      return {
        what: `A water body's edge at one node${bank}`,
        from: from ? waterValueText('edgeType', from) : null,
        to: edge ? waterValueText('edgeType', edge) : "The water's own edge",
      }
    }
    case 'groundBlock':
      // An empty list of deltas is how a block is put back, so it needs words of its own.
      return {
        what: 'Ground reshaped in the game',
        to: change.deltasCm.length > 0 ? 'Reshaped' : 'Back as surveyed',
      }
    case 'shapeSetting': {
      const { attribute, value } = change
      const noun = shapeSettingNouns.get(attribute) ?? 'setting'
      // Only the tree spacing shows its value; for the other attributes the text is "Set",
      // whatever the value is.
      const to = attribute === 'data-tree-spacing-cm' ? `${value} cm` : 'Set'
      return { what: `A shape's ${noun} set in the game`, to }
    }

    case 'mergeListings':
      return { what: 'Merge listings into one course', to: `${change.courseIds.length} listings` }
    case 'ue5Shapes': {
      const shapes = countNoun(change.shapes.length, 'shape')
      const to = `${shapes}, yours winning where they overlap`
      return { what: "Your UE5 build's golf shapes", to }
    }
    case 'labelShapes': {
      const to = countNoun(change.shapes.length, 'piece')
      return { what: 'The imported deep rough label', to }
    }
    case 'customAssets': {
      const to = `${change.placements.length} placed where they stood`
      return { what: "Your UE5 course's own assets", to }
    }
    // The map's own changes are told by their shapes.
    default:
      return { what: 'A shape on the map' }
  }
}

function fieldWords(
  change: FieldChange,
  labels: DraftRowLabels,
  editedCells: CardDrafts,
): ChangeWords {
  // Words that came with the change win over anything worked out from the labels or the draft.
  if (change.words) return change.words
  const { table, field, value, from } = change
  const draft = editedCells.get(cardDraftKey(change))
  // The edited cells are passed along so that a tee named in the same draft is told by its new
  // name.
  const noun = cardRowNoun(table, cardCellSubject(change, labels, editedCells))
  // A draft's ready labels come first because cells such as cityId hold an id: "1" to "2" would
  // otherwise lose its names and read "another town".
  const old = draft?.fromLabel ?? cardCellWords(field, from, labels.teeNames)
  const to = draft?.label ?? cardCellWords(field, value, labels.teeNames)
  // "Another town" need not be told twice.
  return { what: `${noun} ${cardFieldNoun(field)}`, ...(old !== to && { from: old }), to }
}

/**
 * Fields may be missing or null, so that both a change and its old footprint fit.
 */
type FootprintSize = Partial<FootprintFields<number | null>>

function footprintSize(footprint: FootprintSize): string {
  const { widthMeters, lengthMeters, innerMeters, outerMeters } = footprint
  // Both sides are needed for "800 by 600"; if one is missing, null or zero, the inner distance
  // stands in, and then a question mark.
  const sides = widthMeters && lengthMeters ? `${widthMeters} by ${lengthMeters}` : innerMeters
  return `${sides ?? '?'} m inside ${outerMeters ?? '?'} m`
}

/**
 * Whole kilometres get no decimal and others get one: 3000 reads "3 km", 2500 reads "2.5 km".
 */
const kilometres = (metres: number) => `${(metres / 1000).toFixed(metres % 1000 === 0 ? 0 : 1)} km`

/**
 * In automatic mode the distances are left out even when they are given.
 */
function reachWords({ mode, outerMeters, horizonMeters }: Surroundings): string {
  if (mode === 'auto') return 'Automatic'
  // The horizon has three states: null is told as "no horizon", a number as its distance, and
  // undefined adds nothing. Parts that don't apply are false and drop out in the filter below.
  const parts = [
    'Manual',
    typeof outerMeters === 'number' && kilometres(outerMeters),
    horizonMeters === null && 'no horizon',
    typeof horizonMeters === 'number' && `horizon ${kilometres(horizonMeters)}`,
  ]
  return parts.filter(Boolean).join(', ')
}

type AlignChange = Extract<DraftChange, { op: 'surveyOffset' | 'canopyOffset' | 'overlayOffset' }>

/**
 * The first two returns narrow the change to an overlay offset, the one op here whose overlay
 * field is read.
 */
function alignedThing(change: AlignChange): string {
  if (change.op === 'surveyOffset') return 'The OpenStreetMap shapes onto the lidar'
  if (change.op === 'canopyOffset') return 'The canopy trees onto the imagery'
  const overlay = overlayNames.get(change.overlay) ?? change.overlay
  return `The ${overlay} imagery onto the shaded ground`
}
