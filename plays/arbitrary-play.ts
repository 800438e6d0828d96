/** Plays are texts, which `npm run plays` takes. */
import fc from 'fast-check'
import { draftGestures } from './gestures/draft'
import { holeGestures } from './gestures/holes'
import { families } from './play'

const ofDraft = Object.keys(draftGestures).filter(name => name !== 'submit')
const someOf = (names: readonly string[]) =>
  fc.uniqueArray(fc.constantFrom(...names), { minLength: 1, maxLength: 4, size: 'max' })
/** Half of the plays are about things of one kind. */
function fewOf(isWanted: (name: string) => boolean = () => true) {
  const kinds = families.map(kind => Object.keys(kind).filter(isWanted))
  // Of more gestures, two seldom come together.
  const ofOneKind = kinds.flatMap(names =>
    names.length > 0 ? { weight: names.length, arbitrary: someOf(names) } : [],
  )
  return fc.oneof(someOf(kinds.flat()), fc.oneof(...ofOneKind))
}
/** A third are of the draft, each as often as another. */
const places = fc.nat(9 + ofDraft.length)
const listOf = <Step>(step: fc.Arbitrary<Step>) =>
  fc.noBias(fc.array(step, { minLength: 1, maxLength: 16, size: 'max' }))

/** Most faults are where somebody edits on after a submit: every fourth step is one. */
const wordsOf = (few: readonly string[], index: number, place: number, number: number) =>
  `${index % 4 === 3 ? 'submit' : (ofDraft[place - 10] ?? few[place % few.length])} ${number}`

export const playOfOne = fc
  .tuple(
    fc.oneof(
      { weight: 7, arbitrary: fc.tuple(fc.constant(''), fewOf()) },
      // Its spots and pins are what other courses lack.
      {
        weight: 1,
        arbitrary: fc.tuple(fc.constant('at the range: '), someOf(Object.keys(holeGestures))),
      },
    ),
    listOf(fc.tuple(places, fc.nat())),
  )
  .map(
    ([[place, few], steps]) =>
      place + steps.map((step, index) => wordsOf(few, index, ...step)).join(', '),
  )

const stepsOfTwo = listOf(fc.tuple(fc.boolean(), places, fc.nat(40)))
/** After these, nobody could tell which club, hole, pin, shape or listing the other player means. */
const movesAll = new Set([
  'choose the club',
  'order the holes',
  'give a pin another day',
  'line up the map',
  'merge listings',
  'move the footprint',
  'put a version back',
  'submit new surroundings',
  'change many',
])
/** They like to touch the same things. */
export const playOfTwo = fc
  .tuple(
    fewOf(name => !movesAll.has(name)),
    stepsOfTwo,
  )
  .map(([few, steps]) =>
    steps
      .map(([isB, ...step], index) => `${isB ? 'B ' : ''}${wordsOf(few, index, ...step)}`)
      .join(', '),
  )
