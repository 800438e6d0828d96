import { useQueryClient } from '@tanstack/react-query'
import {
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { unreachableCode } from '../../../bridge/server-unreachable'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { batchesInForce } from '../../../course/draft/changes/map-history'
import type { DraftContent } from '../../../course/draft/content/draft-content'
import { treeCountAfterEdits } from '../../../course/draft/plants/tree-tile-edits'
import { storedTables } from '../../../course/draft/shapes/map-edit-subjects'
import { hiddenOpenings } from '../../../course/draft/shapes/openings'
import { batchToUndo } from '../../../course/draft/undo/edit-notes'
import { knownSettings, mapEditWords } from '../../../course/draft/undo/undo-words'
import type { BuildCourse } from '../../../course/layout/layout-builds'
import { type LayoutBase, warmLayoutDocIndex } from '../../../course/layout/rebuild-layout-doc'
import { failureReason } from '../../../course/sources/document/course-failure'
import { yardFenceLines } from '../../../course/sources/map/scenery'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import { useUnread, useWithSubmitted } from '../../draft/use-with-submitted'
import { isUnreachable } from '../../frame/failure-text'
import { useLastingError } from '../../frame/use-lasting-error'
import { useSameRecord } from '../../frame/use-same-record'
import { runInSlices } from '../../map/run-in-slices'
import { treesReadAt, useTreeTilesForFrame } from '../trees/stored/tree-tiles'
import { useCourseEditorQuery, useCourseGroundQuery } from './course-editor-queries'
import type { CourseMapEditor } from './course-map-editor'
import {
  alignedBase,
  createDraftedCourseBuilder,
  type DraftedCourse,
  groundOf,
  layerChangesIn,
  withSubmitted,
} from './drafted-course'
import { mapEdits } from './map-edits'
import { useStoredLayout } from './use-stored-layout'

const nothingShown: CourseStyle = {}

const alignOf = ({ align }: DraftContent) => align
const lookOf = ({ look }: DraftContent) => look
const layerChangesOf = ({ map }: DraftContent) => layerChangesIn(map)

/**
 * The map of the open course: what the server has of it, with the draft's edits laid over. It holds
 * no edits of its own.
 */
export function useCourseMap(courseId: string): CourseMapEditor {
  const query = useCourseEditorQuery(courseId)
  const { data, dataUpdatedAt: readAt, refetch } = query
  const error = useLastingError(query.error, !data && query.isFetched)
  const doc = data?.state === 'ready' ? data : undefined
  const draft = useDraft(({ map, look, align }) => ({ map, look, align }))
  const { map } = draft
  const align = useWithSubmitted(draft.align, alignOf, readAt)
  const offset = align.survey?.offset
  const lookEdits = useWithSubmitted(draft.look, lookOf, readAt)
  const [{ read, changesIn }] = useState(() => ({
    read: createDraftedCourseBuilder(),
    changesIn: memoizeLatest(layerChangesIn),
  }))

  const lookShown = doc?.look.shown ?? nothingShown
  const lookChanges = useMemo(
    (): CourseStyle =>
      Object.fromEntries([...lookEdits].map(([field, { value }]) => [field, value])),
    [lookEdits],
  )
  const look = useMemo(() => ({ ...lookShown, ...lookChanges }), [lookShown, lookChanges])
  const shownGround = groundOf(look)

  const ground = useCourseGroundQuery(courseId, doc)
  const buildCourse = useBuildCourse(doc, ground.data ?? null, !ground.isPending)
  const { shapes: stored, error: buildError } = useStoredLayout(buildCourse, groundOf(lookShown))

  const ownBase = useMemo(
    () =>
      doc && buildCourse && stored
        ? alignedBase(
            { ...buildCourse, scenery: doc.scenery, frame: doc.frame },
            stored,
            groundOf(lookShown),
            offset,
          )
        : undefined,
    [doc, buildCourse, stored, lookShown, offset],
  )
  const lastDrafted = useRef<DraftedCourse>(undefined)
  // What edits are laid over stays until the next is built: it must not go away under a player's hands.
  const storedBase = useSteady(ownBase)
  const readNow = { doc, readAt }
  const shownCourse = useSteady(ownBase || buildError ? readNow : undefined) ?? readNow
  const submitted = useUnread(shownCourse.readAt)
  const base = useMemo(
    () => storedBase && withSubmitted(read, storedBase, submitted, shownGround),
    [submitted, storedBase, read, shownGround],
  )
  const isWarm = useWarmUp(base, map.cursor > 0)

  // The page answers first, and shows the shapes as soon as they are built.
  const shownMap = useDeferredValue(map)
  const drafted = useMemo(() => {
    const batches = batchesInForce(shownMap)
    // The first build takes long unless it is prepared; until then what was shown last stays.
    if (!base || (!isWarm && batches.length > 0)) return undefined
    return read(base, batches, changesIn(shownMap), shownGround)
  }, [base, isWarm, read, changesIn, shownMap, shownGround])
  useEffect(() => {
    if (drafted) lastDrafted.current = drafted
  }, [drafted])
  const shown = drafted ?? lastDrafted.current
  const isUpToDate = drafted !== undefined && shownMap === map

  const source = useDraftSource()
  const latest = useMemo(
    () => () => {
      const now = source.read().map
      return (base && read(base, batchesInForce(now), changesIn(now), shownGround)) ?? {}
    },
    [source, base, read, changesIn, shownGround],
  )

  useMapContext(shownCourse)
  const edits = useMemo(() => mapEdits(source, doc?.look), [source, doc])
  const treeTiles = useTreeTilesForFrame(courseId, base && doc?.frame)
  const layerChanges = useWithSubmitted(
    changesIn(map),
    layerChangesOf,
    treesReadAt(useQueryClient(), courseId),
  )
  const treeCount = useMemo(
    () => treeTiles && treeCountAfterEdits(treeTiles.tiles, layerChanges),
    [treeTiles, layerChanges],
  )

  const undoWords = useMemo(() => {
    const { batches, cursor } = map
    if (batches.length === 0) return {}
    const settings = knownSettings(doc?.sources, batches)
    const openings = doc && hiddenOpenings(doc.sources)
    return {
      undoWhat: mapEditWords(batchToUndo(map), settings, openings),
      redoWhat: mapEditWords(batches[cursor], settings, openings),
    }
  }, [map, doc])
  const reload = useCallback(() => void refetch(), [refetch])
  const isWaiting = data?.state === 'waiting' || data?.state === 'failed'
  return useSameRecord<CourseMapEditor>({
    state: error && !data ? 'error' : (data?.state ?? 'loading'),
    reason: error && !data ? reasonOf(error) : isWaiting ? data.reason : undefined,
    reload: (error && !data) || data?.state === 'failed' ? reload : undefined,
    doc,
    progress: data?.state === 'capturing' ? data.progress : undefined,
    sources: shown?.sources,
    golf: shown?.golf,
    shapes: shown?.shapes,
    isUpToDate,
    latest,
    stored,
    base,
    align,
    building: doc !== undefined && !stored,
    buildError,
    draftError: shown?.error,
    isDraftPartial: shown?.isPartial,
    treeTiles,
    treeCount,
    ...edits,
    layerChanges,
    ...undoWords,
    look,
    lookChanges,
  })
}

const reasonOf = (error: Error): string =>
  isUnreachable(error) ? unreachableCode : failureReason(error)

type Doc = CourseMapEditor['doc']

/** The same object for the same input, also when a course is left and opened again. */
const inputOf = memoizeLatest((text: string) => JSON.parse(text))

/**
 * What the worker builds from. Addresses in the record are signed anew with every answer, and that
 * alone is no reason to build a course again.
 */
function useBuildCourse(
  doc: Doc,
  ground: BuildCourse['ground'],
  isGroundSettled: boolean,
): BuildCourse | undefined {
  const input = useMemo(
    () => doc && inputOf(JSON.stringify({ ...doc.input, rawHeightmapUrl: null })),
    [doc],
  )
  const { sources, layouts, scenery, frame } = doc ?? {}
  const yardFences = useMemo(() => frame && yardFenceLines(scenery, frame), [scenery, frame])
  return useMemo(
    () =>
      isGroundSettled && input && sources && layouts && yardFences
        ? { sources, input, layouts, ground, yardFences }
        : undefined,
    [isGroundSettled, input, sources, layouts, ground, yardFences],
  )
}

/** The last that there was. */
function useSteady<Value>(built: Value | undefined): Value | undefined {
  const last = useRef<Value>(undefined)
  const value = built ?? last.current
  useLayoutEffect(() => {
    last.current = value
  }, [value])
  return value
}

/** Long enough for a map without edits to be drawn. */
const restMs = 500

/** Tells whether edits can be laid over the base without keeping the player waiting. */
function useWarmUp(base: LayoutBase | undefined, isAwaited: boolean): boolean {
  const [warm, setWarm] = useState<LayoutBase>()
  useEffect(() => {
    if (!base) return
    let isLeft = false
    function* untilLeft(work: Generator<void, void>) {
      while (!isLeft && !work.next().done) yield
    }
    const warmUp = async () => {
      await runInSlices(untilLeft(warmLayoutDocIndex(base)))
      if (isLeft) return
      storedTables(base.sources)
      setWarm(base)
    }
    const timer = setTimeout(warmUp, isAwaited ? 0 : restMs)
    return () => {
      isLeft = true
      clearTimeout(timer)
    }
  }, [base, isAwaited])
  return base !== undefined && warm === base
}

/** Tells the draft what its edits are about. */
function useMapContext({ doc, readAt }: { doc: Doc; readAt: number }) {
  const setMapContext = useDraft(draft => draft.setMapContext)
  const { sources, trace, layouts, look } = doc ?? {}
  const lookShown = look?.shown
  useEffect(() => {
    setMapContext(
      sources ? { sources, trace, layouts, ...(lookShown && { lookShown }), readAt } : null,
    )
  }, [setMapContext, sources, trace, layouts, lookShown, readAt])
  useEffect(() => () => setMapContext(null), [setMapContext])
}
