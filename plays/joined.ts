/** What two players have made of one course: what only one has touched is as that one left it. */
import { sameJson } from '../course/draft/changes/canonical-value'
import { isSameThing, type Shown, type Thing } from './shown'

/** How the later one has answered; `nobody` was asked. */
export type Keep = 'mine' | 'theirs' | 'either' | 'nobody'

/** Others follow from what lies beside them. */
const isOwn = ({ kind, follows }: Thing) => !follows && !kind.startsWith('derived')

/** What is new is known by its role: both may have added the same tee. */
function namedAs(base: Shown, keep: Keep) {
  const known = new Set(base.map(({ key }) => key))
  return (things: Shown) => {
    const named = new Map<string, Thing>()
    for (const thing of things.filter(isOwn)) {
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
  const joined = <Fact>(was: Fact, own: Fact, other: Fact) => (sameJson(own, was) ? other : own)
  const names = Object.keys({ ...mine.facts, ...theirs.facts })
  const facts = names.map(name => [
    name,
    joined(base?.facts[name], mine.facts[name], theirs.facts[name]),
  ])
  const isMoved = !sameJson(base?.points, mine.points)
  const { points, bends, kind } = isMoved ? mine : theirs
  return { ...mine, kind, points, bends, facts: Object.fromEntries(facts) }
}

/** Where both have touched a thing, `found` decides among what it may be. */
export function joined(base: Shown, mine: Shown, theirs: Shown, found: Shown, keep: Keep): Shown {
  const [was, own, other, now] = [base, mine, theirs, found].map(namedAs(base, keep))
  return [...new Set([...was!.keys(), ...own!.keys(), ...other!.keys()])].flatMap(key => {
    const [b, m, t] = [was, own, other].map(things => things!.get(key))
    if (isSameThing(m, b)) return t ?? []
    if (isSameThing(t, b) || isSameThing(m, t)) return m ?? []
    const both = m && t && [withBoth(b, m, t), withBoth(b, t, m)]
    const isClash = !both || !isSameThing(both[0], both[1])
    if (isClash && keep === 'nobody') {
      const { kind } = (m ?? t)!
      throw new Error(`Nobody was asked about what both have changed: ${kind}`)
    }
    const allowed = [
      ...(keep === 'theirs' ? [t, both?.[1]] : [both?.[0], m]),
      ...(keep === 'either' ? [t, both?.[1]] : []),
    ]
    const found = now!.get(key)
    return (allowed.some(one => isSameThing(one, found)) ? found : allowed.find(Boolean)) ?? []
  })
}

export const ownThings = (things: Shown) => things.filter(isOwn)
