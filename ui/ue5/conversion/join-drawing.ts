/** Which shapes of a joining are drawn, in which order and how. */
import { type PresetTags, shapeColour } from '../../../course/catalogs/surfaces/shape-colours'
import { surfacePalette } from '../../../course/catalogs/surfaces/surface-palette'
import type { JoinMap } from '../../../server/types/directory-ue5'
import type { Ring } from '../../../server/types/place'
import {
  type JoinChange,
  joinChanges,
  outlineKinds,
  shapeKindRank,
  shapeKindSurface,
  treeAreaColour,
} from './join-tables'

export type JoinView = 'now' | 'after'

/** How a shape of either view stands to the joining. */
type Mark = 'gone' | 'plain' | 'cut' | 'merged' | 'added'

/**
 * The rings already fit the chosen view, so whoever paints the shape needn't know about its former
 * outline.
 */
export type DrawnShape = { id: string; kind: string; change: JoinChange; mark: Mark; rings: Ring[] }

/**
 * Replaced and removed shapes look the same on the map; the colour of their change tells them
 * apart once focused.
 */
const marks: Record<JoinChange, Mark> = {
  added: 'added',
  replaced: 'gone',
  removed: 'gone',
  cut: 'cut',
  merged: 'merged',
  kept: 'plain',
}

/**
 * Plain, cut and merged share a rank, so among them the kind alone decides what lies on top.
 */
const markRank: Record<Mark, number> = { gone: 0, plain: 1, cut: 1, merged: 1, added: 2 }

/** From the bottom to the top. */
export function shapesToDraw({ shapes }: JoinMap, view: JoinView): DrawnShape[] {
  const isNow = view === 'now'
  // A cut or merged shape shows its former rings in the present view, or its current ones if no
  // former ones are given. Buildings sort above everything else, whatever their mark. The sort
  // works in place, but on the new array from filter and map, so the shapes of the given map keep
  // their order.
  return shapes
    .filter(({ change }) => !isNow || change !== 'added')
    .map(({ id, kind, change, rings, was }) => ({
      id,
      kind,
      change,
      mark: marks[change],
      rings: (isNow && (change === 'cut' || change === 'merged') && was) || rings,
    }))
    .sort(
      (a, b) =>
        Number(a.kind === 'building') - Number(b.kind === 'building') ||
        markRank[a.mark] - markRank[b.mark] ||
        shapeKindRank(a.kind) - shapeKindRank(b.kind),
    )
}

export type ChangeGroup = { change: JoinChange; kind: string; ids: string[] }

/**
 * Unique within one list of groups, since a change and a kind share one group. As plain text it
 * still fits after the groups were built anew.
 */
export const groupKey = ({ change, kind }: ChangeGroup) => `${change} ${kind}`

/** What joining changes, the larger groups of a change first. */
export function changeGroups({ shapes }: JoinMap): ChangeGroup[] {
  const groups = new Map<string, ChangeGroup>()
  for (const { id, change, kind } of shapes) {
    if (change === 'kept') continue
    const group = { change, kind, ids: [id] }
    const found = groups.get(groupKey(group))
    if (found) found.ids.push(id)
    else groups.set(groupKey(group), group)
  }
  // The order of the keys in joinChanges is the order of the changes in the list. Within a change
  // the size decides, then the name of the kind.
  const order = Object.keys(joinChanges)
  return [...groups.values()].sort(
    (a, b) =>
      order.indexOf(a.change) - order.indexOf(b.change) ||
      b.ids.length - a.ids.length ||
      (a.kind < b.kind ? -1 : 1),
  )
}

export function shapeKindColour(kind: string, presetTags?: PresetTags): string {
  // Buildings and tree areas don't go through shapeColour; grey steps in if the palette has no
  // colour for houses.
  if (kind === 'building') return surfacePalette.get('houses') ?? '#aaaaaa'
  return kind === 'trees' ? treeAreaColour : shapeColour(shapeKindSurface(kind), presetTags)
}

/**
 * Null means that nothing is singled out. An empty set is not the same: it would dim every shape.
 */
export type Attention = { focus: JoinChange | null; picked: ReadonlySet<string> | null }

export type ShapePaint = {
  opacity?: number
  fill: string
  fillOpacity?: number
  stroke?: string
  /** In pixels of the screen. */
  strokeWidth?: number
  dash?: readonly number[]
}

const white = '#ffffff'
const ghostDash = [5, 4]

export function shapePaint(
  { id, kind, change, mark }: DrawnShape,
  attention: Attention,
  presetTags?: PresetTags,
): ShapePaint {
  const { focus, picked } = attention
  const isPicked = picked?.has(id) ?? false
  const isFocused = focus === change
  // With both set, a shape must satisfy both to stay bright. Focusing on added shapes while the
  // replaced bunkers are picked therefore dims everything.
  const isDimmed = (picked !== null && !isPicked) || (focus !== null && !isFocused)
  const colour = shapeKindColour(kind, presetTags)
  const own = joinChanges[change].colour
  const dimmed = isDimmed ? { opacity: 0.4 } : {}
  // These kinds have no fill, so they keep a thin stroke in their own colour even when nobody
  // points at them; without it they would be invisible.
  if (outlineKinds.has(kind)) {
    return {
      ...dimmed,
      fill: 'none',
      stroke: isPicked ? white : isFocused ? own : colour,
      strokeWidth: isPicked ? 3.5 : isFocused ? 2.5 : 1.2,
      ...(mark === 'gone' && { dash: ghostDash }),
    }
  }
  const fillOpacity = mark === 'gone' ? 0.2 : mark === 'added' ? 0.95 : 0.85
  // A pick later overrides the colour and width of this edge but not its dash: a picked cut shape
  // gets a white line of 3.5 pixels, still dashed 6 and 3.
  const edge = isPicked || isFocused ? { ...edges[mark], stroke: own } : {}
  return {
    ...dimmed,
    fill: colour,
    fillOpacity,
    ...edge,
    ...(isPicked && { stroke: white, strokeWidth: 3.5 }),
  }
}

/**
 * Stands below shapePaint, which works as long as nobody calls that function while this module is
 * still loading.
 */
const edges: Record<Mark, Pick<ShapePaint, 'strokeWidth' | 'dash'>> = {
  gone: { strokeWidth: 2, dash: ghostDash },
  added: { strokeWidth: 2.5 },
  merged: { strokeWidth: 2.5 },
  cut: { strokeWidth: 2, dash: [6, 3] },
  plain: { strokeWidth: 1.5 },
}
