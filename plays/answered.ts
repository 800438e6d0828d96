/** What two players have made of a course, as far as an answer about their conflicts decides it. */
import { byId } from '../course/basics/by-id'
import { isPlainObject } from '../course/catalogs/json-value'
import { isNewRef } from '../course/draft/changes/card-draft-keys'
import { pointListRefsOf } from '../course/sources/document/source-refs'
import { treeIdAt } from '../course/sources/trees/tree-tile-grid'
import type { CourseDraft } from '../ui/draft/course-draft'
import type { Views } from './joined'
import { asKept, isSameThing, type Shown, type Thing } from './shown'

/** With `now`, the course after the answer. `draft` is what was left by it. */
export function viewsOfAnswer(
  answer: 'mine' | 'theirs',
  conflicts: CourseDraft['conflicts'],
  draft: Pick<CourseDraft, 'lines' | 'mapSources'>,
  [base, mine, theirs]: Views,
  now: Shown,
): [Views, Shown] {
  /** A tree goes by its place: where others have moved it, by the name that it had for this player. */
  const moved = new Map<string, string>()
  const outlines = new Set<string>()
  const asked = new Set<string>()
  for (const { line, current } of conflicts) {
    const { change } = line
    const edit = change.op === 'tree' && 'id' in change.edit ? change.edit : undefined
    if (edit && isPlainObject(current) && current.op === 'move') {
      moved.set(treeIdAt(Number(current.lon), Number(current.lat)), edit.id)
    }
    if (change.op === 'points') outlines.add(change.pointsId)
    if (change.op === 'unit') for (const id of pointListRefsOf(change.value)) asked.add(id)
    if (change.op === 'tree' && change.edit.op === 'area') asked.add(`${change.edit.areaId} 0`)
  }
  /** What the draft still deletes of theirs: the parts of a shape that both have split, say. A retyped one stays. */
  const units = byId(draft.mapSources?.units ?? [])
  const replaced = draft.lines.flatMap(({ change }) =>
    change.op === 'remove' ? pointListRefsOf(units.get(change.unitId)?.value) : [],
  )
  const retyped = draft.lines.flatMap(({ change }) =>
    change.op === 'add' ? pointListRefsOf(change.value) : [],
  )
  // Once the page has read that, it shows an edit of the tree only after they were asked.
  const isRead = new Set(base.map(({ key }) => key))
  const known = (things: Shown) =>
    asKept(things).flatMap(thing => {
      const key = moved.get(thing.key)
      if (key === undefined) return thing
      return isRead.has(thing.key) ? [] : { ...thing, key }
    })
  const underMine = (thing: Thing): Thing => {
    if (!outlines.has(thing.key)) return thing
    // An outline lies over theirs, also where one can't see what was done to it. A stream may be in pieces.
    const [pieces, ofMine] = [others, mine].map(all => all.filter(({ key }) => key === thing.key))
    const own = ofMine![pieces!.indexOf(thing)]
    return own ? { ...thing, points: own.points, bends: own.bends } : thing
  }
  const others = known(theirs).filter(({ key }) => !replaced.includes(key) || retyped.includes(key))
  /** What others had done before them doesn't show as this player's own. */
  const isNew = (thing: Thing) =>
    !asked.has(thing.key) || !mine.some(one => one.key === thing.key && isSameThing(one, thing))
  const views: Views = [
    known(base).filter(isNew),
    known(mine),
    answer === 'mine' ? others.map(underMine) : others,
  ]
  // An area fells what stands where it was; where others have laid it elsewhere, or removed it, that stands again.
  const isOfArea = conflicts.some(
    ({ line: { change } }) => change.op === 'tree' && 'areaId' in change.edit,
  )
  const own = new Set(mine.map(({ key }) => key))
  const standsAgain = ({ key, kind }: Thing) =>
    isOfArea && kind === 'tree' && !own.has(key) && (isRead.has(key) || isNewRef(key))
  return [views, known(now).filter(thing => !standsAgain(thing))]
}
