/** What players change of a course's card, beside its single fields. */
import { randomUUID } from 'node:crypto'
import type {
  AddTee,
  AddYardages,
  DraftChange,
  NewHole,
} from '../../../course/draft/changes/draft-change'
import { layoutElementKey } from '../../../course/draft/changes/layout-ops'
import { cardTeeColor, colorToHex } from '../../../course/layout/holes/tee-colors'
import type { HoleLayout } from '../../../course/layout/layout-document'
import type { CourseTee } from '../world/course/card'
import { type Card, type Course, yardageRowId, yardsOf } from '../world/course/course'
import type { StoredHole } from '../world/course/furnish-hole'

export function addTee(course: Course, change: Omit<AddTee, 'op'>) {
  const { name, isCombo, colorHex, playsFrom = {}, yardages, pars, ratings = {} } = change
  const tee: CourseTee = {
    id: randomUUID(),
    name,
    colorHex: colorToHex(cardTeeColor({ name, colorHex })),
    men: null,
    women: null,
    row: 1 + Math.max(-1, ...[...course.tees, ...course.formerTees].map(({ row }) => row)),
    isCombo,
  }
  for (const hole of course.holes) {
    const { number } = hole
    const from = course.tees.find(other => other.name === playsFrom[number])
    setCells(course, hole, tee, {
      // An earlier tee may have had its name.
      yardage: (from ? yardsOf(course, hole, from.name) : yardages?.[number]) ?? null,
      par: pars?.[number],
      playsFromTeeId: from?.id,
    })
  }
  for (const [field, value] of Object.entries(ratings)) {
    course.cardFields.set(`tees:${tee.id}:${field}`, value)
  }
  course.tees.push(tee)
}

/** Of two with one name, the later is the one that was added. */
export function removeTee(tees: CourseTee[], name: unknown): CourseTee[] {
  const place = tees.findLastIndex(tee => tee.name === name)
  return place < 0 ? [] : tees.splice(place, 1)
}

/** Tee boxes go by the name of their tee. */
function nameTeeBoxes(course: Course, from: string, to: string) {
  course.holes = course.holes.map(hole => ({
    ...hole,
    layout: {
      ...hole.layout,
      teeBoxes: hole.layout.teeBoxes.map(box =>
        box.label === from ? { ...box, id: `tee-${hole.number}-${to}`, label: to } : box,
      ),
    },
  }))
}

/** By their ids, while another tee has the name that they had. */
const teesWithoutName = new WeakMap<Course, Set<string>>()

/** Several may change names with each other: call `settleTeeNames` after the last. */
export function renameTee(course: Course, id: string, name: string) {
  const tee = course.tees.find(one => one.id === id)
  if (!tee || tee.name === name) return
  const waiting = teesWithoutName.get(course) ?? new Set()
  teesWithoutName.set(course, waiting)
  const other = course.tees.find(one => one.name === name && !waiting.has(one.id))
  if (other) {
    nameTeeBoxes(course, name, other.id)
    waiting.add(other.id)
  }
  nameTeeBoxes(course, waiting.delete(id) ? id : tee.name, name)
  course.tees = course.tees.map(one => (one === tee ? { seedName: tee.name, ...tee, name } : one))
}

/** Two may be called alike in the end. */
export function settleTeeNames(course: Course) {
  for (const id of teesWithoutName.get(course) ?? []) {
    const tee = course.tees.find(one => one.id === id)
    if (tee) nameTeeBoxes(course, id, tee.name)
  }
  teesWithoutName.delete(course)
}

/** Tee boxes go with their tee, unless the same draft corrects it: a new one then takes its place. */
export function teeBoxesGone(course: Course, changes: readonly DraftChange[]): DraftChange[] {
  const added = changes.flatMap(change => (change.op === 'addTee' ? change.name : []))
  const gone = changes.flatMap(change => (change.op === 'removeTee' ? change.name : []))
  // One may have been placed just before.
  const placed = changes.flatMap(change =>
    change.op === 'layoutAdd' && change.kind === 'teeBox'
      ? { id: layoutElementKey(change)!, label: change.label ?? undefined }
      : [],
  )
  const boxes = [...course.holes.flatMap(({ layout }) => layout.teeBoxes), ...placed]
  const keys = boxes.flatMap(({ id, label = '' }) =>
    gone.includes(label) && !added.includes(label) ? id : [],
  )
  return [...new Set(keys)].map(key => ({ op: 'layoutRemove', key }))
}

export function addYardages(course: Course, { teeId, yardages, pars }: AddYardages) {
  const tee = course.tees.find(({ id }) => id === teeId)
  for (const hole of tee ? course.holes : []) {
    const { number } = hole
    setCells(course, hole, tee!, { yardage: yardages[number], par: pars?.[number] })
  }
}

function setCells({ cardFields }: Course, { id }: StoredHole, tee: CourseTee, cells: object) {
  for (const [field, value] of Object.entries(cells)) {
    if (value !== undefined) cardFields.set(`hole_tees:${yardageRowId(id, tee)}:${field}`, value)
  }
}

type CardHole = Omit<StoredHole, 'line' | 'layout'>
type Ground = Pick<StoredHole, 'line'> & {
  layout: Omit<HoleLayout, 'holeNumber' | 'par' | 'handicapIndex'>
}

const notDrawn: Ground = {
  line: [],
  layout: { teeBoxes: [], aimPoint: null, pins: [], playLine: [] },
}

export function addHoles(course: Course, holes: readonly NewHole[]) {
  const known = new Set(course.holes.map(({ number }) => number))
  for (const { number, par, handicap } of holes) {
    if (known.has(number)) continue
    const card = {
      id: randomUUID(),
      number,
      par: par ?? 4,
      handicap: handicap ?? number,
      handicapWomen: number,
      yardages: {},
    }
    course.holes.push(holeOn(notDrawn, card))
  }
  course.holes.sort((a, b) => a.number - b.number)
  // Where another machine has added the hole before, what this one left empty stays as it is.
  const given = holes.map(hole => (known.has(hole.number) ? filledCells(hole) : hole))
  setHoleFields(course, given)
}

const filledCells = (hole: NewHole): Partial<NewHole> =>
  Object.fromEntries(Object.entries(hole).filter(([, value]) => value !== null))

/** That of another course, which says nothing of where its holes lie. */
export function copyCard({ cardFields }: Course, from: Course): Card {
  for (const [field, value] of from.cardFields) {
    if (/^(?:holes|tees|hole_tees):/.test(field)) cardFields.set(field, value)
  }
  const { holes, tees, hasCard } = from
  return { holes: holes.map(hole => holeOn(notDrawn, hole)), tees: [...tees], hasCard }
}

/** Holes that the course has already stay where they lie. */
export function setCard(course: Course, { holes, ...others }: Card) {
  const drawn = new Map(course.holes.map(hole => [hole.number, hole]))
  course.holes = holes.map(hole => holeOn(drawn.get(hole.number) ?? hole, hole))
  Object.assign(course, others)
}

/** As they were given, empty ones too. */
export function setHoleFields(course: Course, holes: readonly Partial<NewHole>[]) {
  for (const { number, ...fields } of holes) {
    const hole = course.holes.find(one => one.number === number)
    for (const [field, value] of Object.entries(fields)) {
      if (hole) course.cardFields.set(`holes:${hole.id}:${field}`, value)
    }
  }
}

/**
 * The ground comes along to a hole's new number; the card stays with the number. Holes that the same draft
 * adds are not in the order.
 */
export function reorderHoles(course: Course, order: readonly number[]) {
  const { holes } = course
  const numbers = order.toSorted((a, b) => a - b)
  if (numbers.some(number => !holes.some(hole => hole.number === number))) return
  const newNumberOf = new Map(order.map((number, place) => [number, numbers[place]!]))
  const groundOf = (number: number) => order[numbers.indexOf(number)] ?? number
  course.holes = holes.map(card =>
    holeOn(holes.find(hole => hole.number === groundOf(card.number))!, card),
  )
  for (const shape of course.golf) {
    if (shape.ref) shape.ref = newNumberOf.get(shape.ref) ?? shape.ref
  }
}

function holeOn({ line, layout }: Ground, card: CardHole): StoredHole {
  const { number, par, handicap } = card
  const renumbered = <Element extends { id: string; target?: string }>(element: Element) => ({
    ...element,
    id: withHole(element.id, number),
    ...(element.target && { target: withHole(element.target, number) }),
  })
  const { teeBoxes, pins, dropZones, aimPoint } = layout
  return {
    ...card,
    line,
    layout: {
      ...layout,
      holeNumber: number,
      par,
      handicapIndex: handicap,
      teeBoxes: teeBoxes.map(renumbered),
      pins: pins.map(renumbered),
      ...(dropZones && { dropZones: dropZones.map(renumbered) }),
      aimPoint: aimPoint && renumbered(aimPoint),
    },
  }
}

/** An element's key names its hole: "tee-3-White". */
const withHole = (key: string, number: number) => key.replace(/^([a-z]+-)\d+/, `$1${number}`)
