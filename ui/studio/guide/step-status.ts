/** What stands beside each step of the rail: where it is, or what it still needs. */
import { layerKinds } from '../../../course/catalogs/surfaces/layer-kinds'
import type { CardDrafts } from '../../../course/draft/card/card-rows'
import { type CheckedHole, type HoleCheck, stepToDo } from '../../../course/draft/card/hole-checks'
import { newClubRowId } from '../../../course/draft/changes/card-draft-keys'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type { OsmGolf } from '../../../course/sources/map/map-context'
import type { EditableCard } from '../../../server/types/directory-course'
import { draftValue } from '../card/record-cells'

export type StatusLine = { tone: 'ok' | 'todo' | 'info'; text: string }
export type StatusLines = Readonly<Record<string, StatusLine>>

/** The steps after `at` are locked, and `at` itself cannot be finished. */
export type StepGate = { at: string; reason: string }

/** Why the map steps are shut. */
export function terrainGateReason(card: EditableCard | null | undefined): string | null {
  const terrain = card?.course.terrain
  if (terrain === undefined) return null
  if (terrain === null) {
    return "Place the course's footprint, then build its terrain and imagery on the Terrain step"
  }
  if (terrain.build === 'building') return "The course's terrain is still being built"
  if (terrain.build === 'not_built') {
    return "Build the course's terrain and imagery on the Terrain step first"
  }
  return terrain.imagery ? null : "Fetch the course's imagery on the Terrain step first"
}

export type StepFacts = {
  /** The holes of the card with the draft's changes. */
  card: readonly CheckedHole[]
  coverage: readonly HoleCheck[]
  expectedHoles: number
  golf?: OsmGolf
  shapes?: LayoutDocument
  /** Why the map waits. */
  waitsFor?: string
  record?: EditableCard
  editedCells?: CardDrafts
  footprintDrafted: boolean
  trees?: number
}

const figures = new Intl.NumberFormat('en-US')

const pluralize = (count: number, one: string, several = `${one}s`) =>
  `${figures.format(count)} ${count === 1 ? one : several}`

export const holesToDo = (count: number) => `${pluralize(count, 'hole')} to do`

const ok = (text: string): StatusLine => ({ tone: 'ok', text })
const todo = (text: string): StatusLine => ({ tone: 'todo', text })
const info = (text: string): StatusLine => ({ tone: 'info', text })

export function stepStatusLines(facts: StepFacts): StatusLines {
  const { card, coverage, expectedHoles, shapes, record, trees } = facts
  const lines: Record<string, StatusLine> = {}
  const checked = (step: string, text: string) => {
    const left = stepToDo(step, card, coverage, expectedHoles)
    lines[step] = left ? todo(holesToDo(left.holes.length)) : ok(text)
  }

  if (record) {
    lines.club = clubLine(record, facts.editedCells ?? new Map())
    lines.terrain = placeLine(record, facts.footprintDrafted)
  }
  const ground = groundLine(record, facts.waitsFor)
  const isPlaced = lines.terrain?.text !== 'Not placed' && lines.terrain?.tone !== 'info'
  if (ground && isPlaced) lines.terrain = ground

  if (card.length > 0 || expectedHoles !== 0) {
    checked('scorecard', `${pluralize(card.length, 'hole')} carded`)
    checked('teeCard', "Every hole's yardages")
  }
  if (shapes) Object.assign(lines, mapLines(shapes, facts.golf))
  if (shapes && coverage.length > 0) checked('layout', 'Every hole placed')
  if (trees !== undefined) lines.trees = info(pluralize(trees, 'tree'))
  return lines
}

function clubLine({ course, club }: EditableCard, editedCells: CardDrafts): StatusLine {
  const shown = (table: string, rowId: string, field: string, stored?: string | null) =>
    String(draftValue(editedCells, { table, rowId, field }, stored) ?? '').trim()
  const name = shown('courses', course.id, 'name', course.name)
  if (!name) return todo('No course name')
  const clubId = shown('courses', course.id, 'clubId', course.clubId)
  const isOther = clubId !== (course.clubId ?? '')
  // The record does not say where another club is.
  if (isOther && clubId !== newClubRowId) return ok(name)
  const rowId = isOther ? newClubRowId : (club?.id ?? newClubRowId)
  // A new club is in the old one's town unless it gets its own.
  if (!shown('clubs', rowId, 'cityId', club?.cityId)) return todo('No town')
  return ok(shown('clubs', rowId, 'name', isOther ? null : club?.name) || name)
}

function placeLine({ course }: EditableCard, isDrafted: boolean): StatusLine {
  if (isDrafted) return info('In your draft')
  return course.position ? ok('Placed') : todo('Not placed')
}

function groundLine(record: EditableCard | undefined, waitsFor?: string): StatusLine | null {
  const terrain = record?.course.terrain
  if (terrain?.build === 'built') return terrain.imagery ? ok('Built') : todo('No imagery')
  if (terrain?.build === 'building') return info('Building')
  return terrain || waitsFor === 'terrain_not_built' ? todo('Not built') : null
}

const openGround = new Set(['rough', 'deep_rough', 'desert'])

function mapLines({ features, sources }: LayoutDocument, golf?: OsmGolf) {
  const landcover = new Set(layerKinds.find(({ id }) => id === 'landcover')?.surfaces)
  const isEditable = (id: string) => sources.get(id)?.editable === true
  const count = { golf: 0, landcover: 0, houses: 0, roads: 0 }
  let isBounded = false
  for (const { id, surface } of features) {
    if (surface === 'out_of_bounds') isBounded = true
    if (openGround.has(surface) || (surface === 'sand' && isEditable(id))) count.golf++
    if (landcover.has(surface)) count.landcover++
    if (surface === 'houses' && isEditable(id)) count.houses++
    if ((surface === 'road' || surface === 'path') && isEditable(id)) count.roads++
  }
  const greens = golf?.greens.length ?? 0
  const shapes = greens + (golf?.tees.length ?? 0) + (golf?.fairways.length ?? 0) + count.golf
  const greensText = pluralize(greens, 'green')
  return {
    golf: isBounded
      ? info(`${greensText} · ${pluralize(shapes, 'shape')}`)
      : todo(`${greensText} · no out-of-bounds line`),
    landcover: info(pluralize(count.landcover, 'land cover shape')),
    houses: info(pluralize(count.houses, 'building')),
    roads: info(pluralize(count.roads, 'road or path', 'roads and paths')),
  }
}
