/**
 * How a course has to look after two players have edited it: what only one has touched is as that one left it.
 */

import { isPlainObject } from '../course/catalogs/json-value'
import { sameJson } from '../course/draft/changes/canonical-value'
import { joinValues } from '../course/draft/merge/joined-change'
import { pointInRing } from '../course/geometry/point-in-ring'
import { distanceToRing } from '../course/geometry/pole-of-inaccessibility'
import { pointDistance } from '../ui/editor/canvas/hit-tests'
import {
  anything,
  differences,
  factsThatDiffer,
  isSameThing,
  type Shown,
  type Thing,
} from './shown'

/**
 * What is kept where both have changed a thing: the later one's change, the other's, or either. `some` is the later
 * one's where it could be put anywhere. `nobody` was asked.
 */
export type Keep = 'mine' | 'theirs' | 'some' | 'either' | 'nobody'

/** Without what follows from things round it: an area plants its own trees again whenever it is changed. */
export function ownThings(views: readonly Shown[]): readonly Shown[] {
  const all = new Set(views.flat())
  const areas = [...all].filter(({ kind }) => /^(tree area|derived clearing)$/.test(kind))
  const isPlanted = ({ key, kind, points: [at] }: Thing) =>
    kind === 'tree' &&
    (key.startsWith('area:') ||
      areas.some(({ points }) => pointInRing(at!, points) || distanceToRing(at!, points) < 0.5))
  const planted = new Set([...all].filter(isPlanted).map(({ key }) => key))
  // One that was moved out of its area goes by its new place after a submit.
  const places = [...all].flatMap(({ key, points }) => (planted.has(key) ? points : []))
  const isAmongThem = ({ points: [at] }: Thing) => places.some(one => pointDistance(one, at!) < 0.1)
  const own = views.map(things =>
    things.filter(thing =>
      thing.kind === 'tree' ? !isAmongThem(thing) : !thing.kind.startsWith('derived'),
    ),
  )
  const ofCourse = own.map(things => things.filter(({ kind }) => /^the (look|ground's)/.test(kind)))
  // Where two players have each set the same for all, nobody knows which holds.
  const isSure = ofCourse.flat().every(({ facts }) => facts.value !== anything)
  if (isSure && ofCourse.every(one => differences(one, ofCourse[0]!).length === 0)) return own
  // Most trees are of the species that the course's look gives them, and most bunkers have its lips.
  const withoutLook = (thing: Thing): Thing => {
    const { look, plantCover, ...facts } = thing.facts
    return { ...thing, facts }
  }
  return own.map(things => things.map(withoutLook))
}

/** What is new is known by its role: both may have added the same tee. */
function namedAs(base: Shown, keep: Keep) {
  const known = new Set(base.map(({ key }) => key))
  return (things: Shown) => {
    const named = new Map<string, Thing>()
    for (const thing of things) {
      const { key, role = key } = thing
      // Until it is submitted, the page shows theirs beside it.
      let name = keep === 'either' || known.has(key) ? key : role
      while (named.has(name)) name += ' again'
      named.set(name, thing)
    }
    return named
  }
}

/** With what each has changed of it, and of what both have, this one's. */
function withBoth(base: Thing | undefined, mine: Thing, theirs: Thing): Thing {
  const facts = joinValues(mine.facts, theirs.facts, [base?.facts]) as Thing['facts']
  // A curve can be bent without moving a node.
  const outlineOf = (thing: Thing) => ({ ...thing, kind: '', facts: {} })
  const isAsItWas = (one: Thing) => base && isSameThing(outlineOf(base), outlineOf(one))
  const { points, bends } = isAsItWas(mine) ? theirs : mine
  const { kind } = mine.kind === base?.kind ? theirs : mine
  // A shore is set at a place, which is at another node once the outline was reshaped.
  const isReshaped = !isAsItWas(mine) || !isAsItWas(theirs)
  const names = Object.keys(facts).filter(name => isReshaped && /^shore \d/.test(name))
  // Of shapes, only bunkers have a style.
  const look = /^(sand|tree)/.test(kind) ? facts.look : undefined
  const known = { ...facts, look, ...Object.fromEntries(names.map(name => [name, anything])) }
  return { ...mine, kind, points, bends, facts: known }
}

/** With those of their facts that are found: an answer may be about some of a thing's facts alone. */
function foundOf(mine: unknown, theirs: unknown, found: unknown): unknown {
  if (!isPlainObject(mine) || !isPlainObject(theirs) || !isPlainObject(found)) {
    return sameJson(found, theirs) ? theirs : mine
  }
  const names = Object.keys({ ...mine, ...theirs })
  return Object.fromEntries(
    names.map(name => [name, foundOf(mine[name], theirs[name], found[name])]),
  )
}
const withFound = (mine: Thing, theirs: Thing, found: Maybe): Thing => ({
  ...mine,
  facts: foundOf(mine.facts, theirs.facts, found?.facts) as Thing['facts'],
})

/** The course as one player began with it, with that one's changes, and with those of others. */
export type Views = readonly [base: Shown, mine: Shown, theirs: Shown]

type Maybe = Thing | undefined

const withoutSettings = ({ facts, ...thing }: Thing): Thing => {
  const others = Object.entries(facts).filter(
    ([name]) => !/^(name|look|hazardType|shore)\b/.test(name),
  )
  return { ...thing, facts: Object.fromEntries(others) }
}

/** What may be there, and first what is to be. */
function allowed(
  was: Maybe,
  mine: Maybe,
  theirs: Maybe,
  keep: Keep,
  found: Maybe,
): readonly Maybe[] {
  const both = mine && theirs && withFound(mine, theirs, found)
  // Both may have set the same for the ground: when one takes theirs away, the other's stays.
  const isTaken = was?.kind.startsWith("the ground's") && !(mine && theirs)
  const isTwice = theirs?.facts.value === anything
  if (isTaken && (isTwice || !isSameThing(theirs, was))) return [mine ?? theirs, undefined]
  // Not every edit shows: a node may get another type, and the curve stays. And others may have done the same before.
  if (isSameThing(mine, was)) return keep === 'either' ? [theirs, mine, both] : [theirs]
  // What was typed for a tee before it was taken off holds again with it.
  if (keep === 'theirs' && !mine && found?.kind === 'tee') return [found]
  // An answer may be about what the page had read before.
  if (isSameThing(theirs, was)) {
    // With their outline, a shape keeps the name that this player gave it.
    const named = theirs && both && { ...theirs, facts: both.facts }
    if (keep === 'theirs' || keep === 'some') return [mine, theirs, both, named]
    // One may have turned an object, and the other moved it.
    const all = mine?.kind === 'houses point' ? [both, named] : [both]
    return keep === 'mine' ? [mine, ...all.filter(one => !isSameThing(one, theirs))] : [mine]
  }
  // A name, a style or a shore goes with its shape, and a tee box has the name of its tee.
  const [left, before] = [mine ?? theirs, was].map(thing => thing && withoutSettings(thing))
  if ((!mine || !theirs) && isSameThing(left, before)) {
    return keep === 'nobody' ? [undefined] : [undefined, mine, theirs]
  }
  const [ofMine, ofTheirs] =
    mine && theirs ? [withBoth(was, mine, theirs), withBoth(was, theirs, mine)] : [mine, theirs]
  if (keep === 'theirs') return [ofTheirs, theirs, both]
  if (keep === 'mine') return [ofMine]
  if (keep !== 'nobody') return [ofMine, mine, ofTheirs, theirs]
  if (isSameThing(ofMine, ofTheirs)) return [ofMine]
  // A look that was taken away again is as if nobody had set it.
  const clashes = ofMine && ofTheirs ? factsThatDiffer(ofMine.facts, ofTheirs.facts) : []
  if (was?.kind === 'the look' && clashes.every(name => !(name in theirs!.facts))) return [ofMine]
  throw new Error(`Nobody was asked about what both have changed: ${(mine ?? theirs)!.kind}`)
}

/** What is to be there, and what is. Where both have touched a thing, that decides among what it may be. */
export function joined(views: Views, found: Shown, keep: Keep): [wanted: Shown, found: Shown] {
  const all = ownThings([...views, found])
  const [was, own, other, now] = all.map(namedAs(views[0], keep))
  const wanted = [...new Set([...was!.keys(), ...own!.keys(), ...other!.keys()])].flatMap(key => {
    const found = now!.get(key)
    const may = allowed(was!.get(key), own!.get(key), other!.get(key), keep, found)
    return (may.some(one => isSameThing(one, found)) ? found : may.find(Boolean)) ?? []
  })
  return [wanted, all[3]!]
}
