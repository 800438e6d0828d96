/** What a player sees of a course, and how two looks at it differ. */

import { memoizePerRecord } from '../course/basics/memoize-per-record'
import { canonicalValue } from '../course/draft/changes/canonical-value'
import { ringCentroid } from '../course/geometry/canvas-geometry'
import type { Point } from '../course/geometry/point'
import { pointDistance } from '../ui/editor/canvas/hit-tests'
import { groupBy } from '../ui/player/shared/group-by'

/** Something that stands or lies somewhere. */
export type Thing = {
  /** The same for one thing, whatever is done to it. */
  key: string
  /** A hole has one aim point, say, and a card one tee of a name. */
  role?: string
  /** "bunker polygon", say. */
  kind: string
  /** In metres on the canvas. */
  points: readonly Point[]
  isClosed?: boolean
  /** How far it may be from there. */
  reachM?: number
  /** Where a curve runs between its nodes: so many for each. */
  bends?: readonly Point[]
  facts: Readonly<Record<string, unknown>>
}

export type Shown = readonly Thing[]

/** Of a fact that the program finds itself. */
export const anything = Symbol('anything')

/** Of which there is one, or that lies nowhere. */
export const placeless = (kind: string, facts: Thing['facts']): Thing => ({
  key: kind,
  kind,
  points: [],
  facts,
})

/** An empty row of the card says nothing. */
export const saysSomething = ({ points, kind, facts }: Thing) =>
  points.length > 0 ||
  kind === 'the look' ||
  Object.values(facts).some(value => (value ?? '') !== '')

/** Of two pins for one day, say, the later one is kept. The page warns of that. */
export function asKept(things: Shown): Shown {
  const last = new Map(things.map(thing => [thing.role, thing]))
  return things.filter(
    thing => !thing.role || thing.kind === 'tee' || last.get(thing.role) === thing,
  )
}

const reachM = 0.03
/** Curves are fitted anew with what lies beside them. */
const mostBendM = 0.5

/** The same outline may begin at another node, and a line at its other end. */
function inOrderOf({ points: [first] }: Thing, other: Thing): Thing {
  const { points, bends = [], isClosed } = other
  const at = points.findIndex(point => pointDistance(point, first!) < reachM)
  if (at <= 0) return other
  if (!isClosed) return { ...other, points: points.toReversed(), bends: bends.toReversed() }
  const turned = (list: readonly Point[], by: number) => [...list.slice(by), ...list.slice(0, by)]
  const ofEach = bends.length / points.length
  return { ...other, points: turned(points, at), bends: turned(bends, at * ofEach) }
}

export const isNear = (a: readonly Point[], b: readonly Point[], reach: number) =>
  a.length === b.length && a.every((point, index) => pointDistance(point, b[index]!) < reach)

/** Empty text says nothing. */
const textOf = (value: unknown) => JSON.stringify(value === '' ? null : canonicalValue(value))
const shortened = (text: string) => (text.length > 60 ? `${text.slice(0, 60)}…` : text)

export const factsThatDiffer = (a: Thing['facts'], b: Thing['facts']): string[] =>
  Object.keys({ ...a, ...b }).filter(
    name => ![a[name], b[name]].includes(anything) && textOf(a[name]) !== textOf(b[name]),
  )

const wordsOf = (a: Thing['facts'], b: Thing['facts']) =>
  factsThatDiffer(a, b).map(
    name => `${name} ${shortened(textOf(a[name]))} is ${shortened(textOf(b[name]))}`,
  )

const textOfThing = memoizePerRecord(({ kind, points, bends, facts }: Thing) =>
  JSON.stringify([kind, points, bends, facts]),
)

/** Those of `things` that are not among the others, to the last digit. */
function without(things: readonly Thing[], others: readonly Thing[]): Thing[] {
  const texts = new Map<string, number>()
  for (const text of others.map(textOfThing)) texts.set(text, (texts.get(text) ?? 0) + 1)
  return things.filter(thing => {
    const count = texts.get(textOfThing(thing)) ?? 0
    texts.set(textOfThing(thing), count - 1)
    return count <= 0
  })
}

export const isSameThing = (a?: Thing, b?: Thing) =>
  a === b ||
  (!!a && !!b && (textOfThing(a) === textOfThing(b) || differences([a], [b]).length === 0))

export function differences(before: Shown, after: Shown): string[] {
  if (before === after) return []
  const differing: string[] = []
  const left = groupBy(without(after, before), ({ kind }) => kind)
  const missing = without(before, after)
  const byKey = new Map(missing.map(thing => [thing.key, thing]))
  const gone = missing.filter(thing => {
    const alike = left.get(thing.kind) ?? []
    const there = alike.flatMap(other => {
      // A tree goes by its place, where another may stand by now.
      const owner = byKey.get(other.key) ?? thing
      if (owner !== thing && isNear(owner.points, other.points, owner.reachM ?? 5)) return []
      const { points, bends = [] } = inOrderOf(thing, other)
      if (!isNear(thing.points, points, thing.reachM ?? reachM)) return []
      const isBent = !isNear(thing.bends ?? [], bends, mostBendM)
      const facts = wordsOf(thing.facts, other.facts)
      return { other, differs: isBent ? ['curves', ...facts] : facts }
    })
    const [found] = there.sort((a, b) => a.differs.length - b.differs.length)
    if (!found) return true
    alike.splice(alike.indexOf(found.other), 1)
    differing.push(...found.differs.map(text => `${thing.kind}: ${text}`))
    return false
  })
  for (const thing of gone) {
    const alike = left.get(thing.kind) ?? []
    const moved = alike.findIndex(other => isNear([middle(thing)], [middle(other)], 5))
    if (moved >= 0) alike.splice(moved, 1)
    differing.push(`${thing.kind}: ${moved < 0 ? 'gone' : 'elsewhere'} ${placeOf(thing)}`)
  }
  for (const thing of [...left.values()].flat())
    differing.push(`${thing.kind}: new ${placeOf(thing)}`)
  return differing
}

const middle = ({ points }: Thing) => ringCentroid(points)
const placeOf = (thing: Thing) =>
  thing.points.length > 0
    ? `at ${middle(thing).map(Math.round).join()}`
    : JSON.stringify(thing.facts)
