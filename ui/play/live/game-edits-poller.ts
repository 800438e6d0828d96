/** Takes the edits that a player makes in the running game into the course's draft. */
import { isLayerOp, isSourceEdit, layerOpsOnly } from '../../../course/draft/changes/change-keys'
import type {
  DraftChange,
  GroundBlockChange,
  LayoutMove,
} from '../../../course/draft/changes/draft-change'
import {
  applyGroundBlockEdits,
  batchesInForce,
  type MapHistory,
  pushMapBatch,
} from '../../../course/draft/changes/map-history'
import { gameEditsTakenRecords } from '../../../course/draft/content/game-edits-taken'
import type { Frame } from '../../../course/geometry/frame'
import type { HoleLayout } from '../../../course/layout/layout-document'
import {
  convertGameEdits,
  type DroppedEdit,
} from '../../../course/live/game-edits/convert-game-edits'
import {
  groundKeeper,
  layoutContextFor,
  type StoredGround,
} from '../../../course/live/game-edits/draft-context'
import type { GameEditContext } from '../../../course/live/game-edits/edit-context'
import { elementNames } from '../../../course/live/game-edits/element-names'
import type { GameEdit } from '../../../course/live/game-edits/game-edit'
import { isUndoEdit, leadingEditRun } from '../../../course/live/game-edits/leading-run'
import { mergeLayoutMoves } from '../../../course/live/game-edits/merge-layout-moves'
import { takeBackGameEdits } from '../../../course/live/game-edits/take-back-game-edits'
import type { PackageFacts } from '../../../course/live/live-payload'
import type { TreeArea } from '../../../server/types/map-layers'
import type { CourseDraft } from '../../draft/course-draft'
import {
  addGameEditsTaken,
  readGameEditsTaken,
  writeGameEditsTaken,
} from '../../draft/game-edits-log'
import { backoffDelay } from '../../frame/api/backoff'
import { gameAreas } from './game-areas'
import type { NamedShape } from './names-in-game'
import { neededBridge, packageFactsOf } from './package-facts'

export type GameEditsPollerContext = Omit<
  GameEditContext,
  'frame' | 'projection' | 'elementOf' | 'lookOf' | 'newId' | 'areaOf' | 'areaRefFor' | 'ground'
> & {
  draft: CourseDraft
  frame: Frame
  /** Null until it is loaded. */
  storedGround: StoredGround | null
  /** The areas of trees; null until they are loaded. */
  areas: (() => TreeArea[]) | null
  /** Without the draft's changes of the layout. */
  holeLayouts: readonly HoleLayout[]
  /** As the course shows it with the draft. */
  look: Readonly<Record<string, string>>
  setLook(fields: Readonly<Record<string, string>>): void
}

type GameEditsPoller = {
  courseId: string
  /** The course as it is at the moment of the call: an edit may have changed it just now. */
  read(shapeNames?: readonly NamedShape[]): GameEditsPollerContext | null
  /** Once the game has closed, only its remaining edits are taken. */
  isGameOpen(): boolean
  onTaken(): void
  onDropped(dropped: readonly DroppedEdit[]): void
}

const restMs = 250
/** After a failure, and longer after each that follows. */
const rests = { firstMs: restMs, maxMs: 10_000 }

/** The game has one course open, whose page may be left during a submit and opened again after it. */
let known = { courseId: '', names: elementNames() }

function namesOf(courseId: string) {
  if (known.courseId !== courseId) known = { courseId, names: elementNames() }
  return known.names
}

/** Runs until it is stopped, or the game has closed and none of its edits is left. */
export function pollGameEdits({ courseId, read, isGameOpen, onTaken, onDropped }: GameEditsPoller) {
  const ground = groundKeeper()
  const ownAreas = gameAreas(courseId)
  const names = namesOf(courseId)
  let isOver = false
  let isBehind = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  let taken = 0
  /** Of which game, when it is an earlier one than the last. */
  let takenOf: string | undefined
  /** Edits that were taken, and the game has not been told so yet. */
  let unacknowledged: { seq: number; dropped: DroppedEdit[]; aside: string | undefined } | null =
    null

  /** Null while the draft takes no edits. */
  function openCourse(shapeNames?: readonly NamedShape[]) {
    const course = read(shapeNames)
    return course?.sources && course.draft.loaded && !course.draft.submitting ? course : null
  }

  /** Answers whether the game has no more edits. */
  async function poll(): Promise<boolean> {
    // What the game has done since the last look is unknown, for as long as it can't be taken.
    isBehind = true
    if (unacknowledged) await acknowledge()
    const shown = openCourse()
    if (!shown) names.pause()
    if (unacknowledged || !shown) return false
    const answer = await neededBridge()
      .getGameEdits(courseId)
      .catch(() => null)
    const edits: GameEdit[] = answer?.edits ?? []
    const aside = answer?.aside
    // Each game counts from the beginning.
    if (
      edits.length > 0 &&
      (aside !== takenOf || Math.max(...edits.map(({ seq }) => seq)) < taken)
    ) {
      taken = 0
      takenOf = aside
    }
    const { holeLayouts, draft, frame } = shown
    const waiting = edits.filter(({ seq }) => seq > taken)
    const untaken = names.withNamesNow(waiting, holeLayouts, draft.slot('layout'), frame)
    isBehind = untaken.length > 0
    const run = leadingEditRun(untaken, isReady(read()))
    const [first] = run
    if (!first || isOver) return untaken.length === 0 && !answer?.moreLater
    const facts = isUndoEdit(first) ? null : await packageFactsOf(courseId)

    // From here on nothing waits, so that the draft is changed as it was read.
    const course = openCourse(answer?.shapeNames)
    if (isOver || !course || !run.every(isReady(course))) return false
    const dropped = facts
      ? takeGameEdits(courseId, run, course, facts, ground, ownAreas)
      : undoRun(courseId, run, course)
    taken = Math.max(...run.map(({ seq }) => seq))
    unacknowledged = { seq: taken, dropped, aside }
    onTaken()
    if (dropped.length > 0) onDropped(dropped)
    await acknowledge()
    return false
  }

  async function acknowledge() {
    const { seq, dropped, aside } = unacknowledged!
    const { ok } = await neededBridge().takeGameEdits(courseId, seq, dropped, aside)
    if (ok) unacknowledged = null
  }

  async function pollOn() {
    try {
      const wasOpen = isGameOpen()
      if ((await poll()) && !wasOpen && !isGameOpen()) isOver = true
      failures = 0
    } catch (error) {
      console.error("gameEdits: the game's edits weren't taken:", error)
      failures++
    }
    if (isOver) return
    // Each try may ask the server for the course's whole package.
    timer = setTimeout(pollOn, failures ? backoffDelay(failures, null, Math.random, rests) : restMs)
  }
  void pollOn()
  return {
    isOver: () => isOver,
    /** Whether there may be edits that the draft does not have yet. */
    isBehind: () => isBehind && !isOver,
    stop() {
      isOver = true
      clearTimeout(timer)
    },
  }
}

const isReady = (course: GameEditsPollerContext | null) => (edit: GameEdit) => {
  if (edit.kind === 'groundBlock') return Boolean(course?.storedGround)
  // What is drawn anew refers to none.
  const isOfArea = edit.kind === 'treeAreaRemove' || (edit.kind === 'treeArea' && edit.areaId)
  return !isOfArea || Boolean(course?.areas)
}

const layerChangesOf = (map: MapHistory) => layerOpsOnly(batchesInForce(map).flat())

/** Files a run of them into the draft. */
export function takeGameEdits(
  courseId: string,
  run: readonly GameEdit[],
  { draft, storedGround, areas, holeLayouts, look, setLook, ...course }: GameEditsPollerContext,
  { projection }: Pick<PackageFacts, 'projection'>,
  ground: ReturnType<typeof groundKeeper>,
  ownAreas: ReturnType<typeof gameAreas>,
): DroppedEdit[] {
  const reshapes = run.some(({ kind }) => kind === 'groundBlock')
  const layout = draft.slot('layout')
  // The game shows the map where the studio has it, which may have been lined up since the package was built.
  const { osmShiftMeters } = course.frame
  const { changes, madeBy, dropped } = convertGameEdits(run, {
    ...course,
    ...layoutContextFor({ ...projection, osmShiftMeters }, holeLayouts, layout),
    lookOf: field => look[field] ?? null,
    newId: () => crypto.randomUUID(),
    areaOf: id => ownAreas.find(id, areas?.() ?? []),
    areaRefFor: name => ownAreas.nameFor(name, run[0]!.seq),
    ground:
      storedGround && reshapes
        ? ground.groundContextFor(storedGround, layerChangesOf(draft.map), projection)
        : null,
  })

  const moves = changes.filter((change): change is LayoutMove => change.op === 'layoutMove')
  const merged = mergeLayoutMoves(layout, moves)
  if (moves.length > 0) draft.putSlot('layout', merged.layout)
  const looks = changes.flatMap(change =>
    change.op === 'look' ? [[change.field, change.value] as const] : [],
  )
  if (looks.length > 0) setLook(Object.fromEntries(looks))
  const isGround = (change: DraftChange): change is GroundBlockChange => change.op === 'groundBlock'
  const layers = changes.filter(isLayerOp).filter(change => !isGround(change))
  draft.setMap(map => {
    const edited = pushMapBatch(pushMapBatch(map, changes.filter(isSourceEdit)), layers)
    const filed = applyGroundBlockEdits(edited, changes.filter(isGround))
    if (storedGround && reshapes) ground.filed(storedGround, layerChangesOf(filed))
    return filed
  })
  addGameEditsTaken(courseId, gameEditsTakenRecords(run, changes, madeBy, merged.pairs))
  return dropped
}

function undoRun(
  courseId: string,
  run: readonly GameEdit[],
  { draft, look, setLook }: GameEditsPollerContext,
): DroppedEdit[] {
  const undone = takeBackGameEdits(run, readGameEditsTaken(courseId), {
    layout: draft.slot('layout'),
    look: new Map(Object.entries(look)),
    map: draft.map,
  })
  writeGameEditsTaken(courseId, undone.log)
  if (undone.layoutChanged) draft.putSlot('layout', undone.draft.layout)
  for (const field of undone.looksChanged) {
    const value = undone.draft.look.get(field) ?? null
    if (value === null) draft.dropLook(field)
    else setLook({ [field]: value })
  }
  const { map } = undone.draft
  if (map && map !== draft.map) draft.setMap(map)
  return undone.dropped
}
