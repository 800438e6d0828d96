import { joined, type Keep, type Views } from './joined'
import { differences, type Shown, type Thing } from './shown'

/** Differences that are meant, or that only the stand-in makes. */
const known: readonly RegExp[] = [
  // The penalty area of a new or reshaped water comes with the submit.
  /derived hazard polygon: (new|gone|elsewhere)/,
  // Where an area was drawn and taken away again is only known to the draft.
  /derived clearing: (new|gone|elsewhere)/,
  // The stand-in has no words for some fences and paths, and keeps no curves of bridges.
  /(fence|path) line: (fenceType|strokeWidth)/,
  /bridge line: curves/,
  // To the stand-in, a bridge that was moved off its road is still a part of it, and goes with it.
  /bridge line: gone/,
  // A bridge goes by its place, so it has another name once the map's alignment was put back.
  /^read after it was put back, .*bridge line: elsewhere/,
  // Whether a boundary is played is only known once it is on the course.
  /out_of_bounds polygon: notPlayed/,
  // Where this player has set no width for a node, the stream keeps what others have set there.
  /(answer|re(ad|loaded), with ).*, river line: width at node/,
  // A box goes by the name of its tee, which both may have changed, or one may have taken off the card.
  /(others did|answered "some"), (teeBox on hole \d+: name|tee: from on \d+)/,
  // A marker that others have removed is out of sight, until the answer puts it where this player had moved it.
  /answered "(mine|some)", \w+ on hole \d+: new/,
  // Such a pin comes back without its place on the green.
  /^answered "mine", pin on hole \d+: pinPosition "\w+" is null/,
  // Who has put a tee of the same name in its stead loses its boxes with the tee that others took off the card.
  /^re(ad|loaded), with what others did, teeBox on hole \d+: gone/,
  // A tee may have the name back that this player has given another one. Until that has a new one, their boxes are one's.
  /^answered "theirs", teeBox on hole \d+: gone/,
  // A day that the pin had again already is put back, too.
  /^put back, pin on hole \d+: pinDay/,
  // What both have chosen, and the other has taken back since, is still in this player's draft.
  /^(read|submitted), with what others did, (tee: isCombo|the look: pinFlag:colorMode|the pictures)/,
  // Where both have placed a hole's aim point, it is measured by the first, until the answer has taken that away.
  /^submitted after an answer, derived lengths/,
  // Ground that is reshaped again takes the place of what the draft had there, and goes back to the course's.
  /^undone at once, the reshaped ground/,
  // An edge that both have drawn has one curve.
  /^(read|submitted), with what others did, \w+ polygon: curves/,
  // Where both were the first to give all bunkers a style, the later one's holds until somebody sets another.
  /^read(, with what others did)?, sand polygon: look/,
  // An area's spacing and trees are one edit, which lies over theirs. A name that was given and taken away again is an
  // edit, too.
  /^(re(ad|loaded), with what others did|answered "mine"), tree area: (title|spacing|mix)/,
  // One that others have deleted comes back without its name.
  /^answered "some", tree area: title/,
]

export function expectSame(when: string, before: Shown, after: Shown) {
  const differing = differences(before, after).map(text => `${when}, ${text}`)
  const faults = differing.filter(text => !known.some(one => one.test(text)))
  if (faults.length > 0) throw new Error(faults.slice(0, 8).join('\n'))
}

/** Others may have drawn a tree area anew just as it was, which stays where this player has deleted the old one. */
const areasIn = (things: Shown) =>
  things.flatMap(({ kind, key }) => (kind === 'tree area' ? key : [])).join()
const isUntouched = ([before, , theirs]: Views) =>
  areasIn(before) === areasIn(theirs) && differences(before, theirs).length === 0

/** After others have changed the course, or not. Not all that they do shows at once. */
export function expectJoined(
  when: string,
  views: Views,
  now: Shown,
  keep: Keep,
  isAlone = isUntouched(views),
) {
  if (isAlone) return expectSame(when, views[1], now)
  const [before, ...lakes] = views.map(things =>
    things.filter(({ kind }) => kind === 'lake polygon'),
  )
  // One's house or stream may lie where another draws a lake.
  const isFlooded = lakes.some(one => differences(before!, one).length > 0)
  // What others have placed or moved for a tee goes with it when it is taken off the card.
  const left = new Set(now.map(({ key }) => key))
  const gone = views[2].filter(({ kind, key }) => kind === 'tee' && !left.has(key))
  const isOfGone = ({ kind, facts }: Thing) =>
    kind.startsWith('teeBox') && gone.some(tee => tee.facts.name === facts.name)
  const mayTell = (thing: Thing) =>
    !(isFlooded && /^(houses|river) /.test(thing.kind)) && !isOfGone(thing)
  const [base, mine, theirs, found] = [...views, now].map(things => things.filter(mayTell))
  const both = joined([base!, mine!, theirs!], found!, keep)
  expectSame(`${when}, with what others did`, ...both)
}

export const expectAnswered = (views: Views, now: Shown, keep: Keep) =>
  expectSame(`answered "${keep}"`, ...joined(views, now, keep))
