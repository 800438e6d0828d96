/**
 * The link between a course in the studio and the same course in the running game. While the game
 * has it open, edits go both ways. It lives outside React, which tells it of every change.
 */
import type { DroppedEdit } from '../../../course/live/game-edits/convert-game-edits'
import type { CourseDraft } from '../../draft/course-draft'
import { createValueStore } from '../../frame/value-store'
import { draftSender, forgetWrittenDraft } from './draft-sender'
import { pollGameEdits } from './game-edits-poller'
import { gameOpening } from './game-opening'
import { createLinkState, messageOf } from './link-state'
import {
  createLiveDraftBuilder,
  editedCourse,
  gameLook,
  groundKeyOf,
  type LiveCourse,
} from './live-course'
import { lookJson, lookSender } from './look-sender'
import { forgetNamesInGame, keepNamesInGame, recallNamesInGame } from './names-in-game'
import { forgetPackageFacts, type LiveRequest, neededBridge } from './package-facts'

const refusalMs = 20_000
/** An edit may need course data that can't be fetched now. */
const longestTakingMs = 30_000

export type LiveGameLoop = ReturnType<typeof createLiveGameLoop>

export function createLiveGameLoop(courseId: string, readDraft: () => CourseDraft) {
  const state = createLinkState()
  /** Why the game's latest edits could not all go into the draft. */
  const refusal = createValueStore<string | null>(null)
  const drafts = createLiveDraftBuilder()
  let live: LiveCourse | null = null
  let seen: readonly unknown[] = []
  let groundKey: string | null = null
  let poller: ReturnType<typeof pollGameEdits> | null = null
  let refusalTimer: ReturnType<typeof setTimeout> | undefined

  const latestLook = () => live && gameLook(live.course)
  const sender = draftSender(courseId, state, () => live && drafts(live, readDraft()))
  const looks = lookSender(courseId, state, latestLook)

  const opening = gameOpening({
    courseId,
    state,
    async prepare(request) {
      await lastEditsTaken(request)
      const files = await sender.prepare(request)
      const look = latestLook()
      return files && { ...files, ...(look && { lookJson: lookJson(look) }) }
    },
    forget() {
      forgetPackageFacts(courseId)
      forgetWrittenDraft(courseId)
      forgetNamesInGame()
    },
    onStanding(ours) {
      // What somebody else started the game with is not known here.
      if (!ours) {
        forgetWrittenDraft(courseId)
        recallNamesInGame()
      }
      keepNames()
      // Two at a time could take the same edits.
      if (ours || !poller || poller.isOver()) takeGameEdits()
      sender.changed()
      looks.changed()
      followGround()
    },
    onClosed({ state, process }) {
      // When the machine has slept, the game is silent for a moment but has the course still open.
      if (state !== null || !process?.running) forgetNamesInGame()
      stop()
    },
  })

  /** A new game starts from the draft, which must have the last game's edits before that. */
  async function lastEditsTaken({ signal }: LiveRequest) {
    const until = Date.now() + longestTakingMs
    while (poller?.isBehind() && Date.now() < until && !signal?.aborted) {
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }

  function takeGameEdits() {
    poller?.stop()
    poller = pollGameEdits({
      courseId,
      read: shapeNames => live && editedCourse(live, readDraft(), shapeNames),
      isGameOpen: () => state.get().standing,
      onTaken: sender.sendNow,
      onDropped: showRefusal,
    })
  }

  function stop() {
    sender.stop()
    looks.stop()
    groundKey = null
    clearTimeout(refusalTimer)
    refusal.set(null)
  }

  function keepNames() {
    const { doc, stored } = live?.course ?? {}
    if (state.get().standing && doc && stored) keepNamesInGame(doc.courseId, stored)
  }

  /** Shown for a while, in place of how the latest changes reached the game. */
  function showRefusal(dropped: readonly DroppedEdit[]) {
    clearTimeout(refusalTimer)
    refusal.set(refusalText(dropped))
    refusalTimer = setTimeout(() => refusal.set(null), refusalMs)
  }

  /** The game has to load a course again whose ground was built anew. */
  function followGround() {
    const key = live && groundKeyOf(live.course)
    if (!key || !state.get().standing || key === groundKey) return
    const isNew = groundKey !== null
    groundKey = key
    if (isNew) void reload()
  }

  async function reload() {
    // Its canvas may be another one.
    forgetPackageFacts(courseId)
    forgetNamesInGame()
    const error = await neededBridge()
      .requestRuntimeReload(courseId)
      .then(answer => (answer.ok ? null : answer.error), messageOf)
    if (error) {
      state.setError(`The game couldn't load the course again on its new ground: ${error}`)
    }
  }

  return {
    state,
    refusal,
    open: opening.open,
    cancel: opening.cancel,
    dismiss: opening.dismiss,
    previewLook: looks.preview,

    /** The course as the studio shows it now. */
    update(next: LiveCourse) {
      live = next
      const { shapes, stored, layerChanges, treeTiles, look } = next.course
      const { align, slot } = readDraft()
      const parts = [
        shapes,
        stored,
        layerChanges,
        treeTiles,
        look.treeMix,
        look.treePreset,
        next.ground,
        next.rocks,
        next.canopyLaid,
        next.isRead,
        align,
        slot('layout'),
      ]
      const isChanged = parts.some((part, index) => part !== seen[index])
      seen = parts
      followGround()
      keepNames()
      if (isChanged) sender.changed()
      looks.changed()
    },

    /** Until the returned function is called. */
    start() {
      // The game may have closed while no page of the course was open.
      takeGameEdits()
      const stopWatching = opening.watch()
      return () => {
        stopWatching()
        poller?.stop()
        stop()
      }
    },
  }
}

export function refusalText(dropped: readonly DroppedEdit[]): string {
  const [{ reason }] = dropped as [DroppedEdit]
  return dropped.length === 1
    ? reason
    : `${dropped.length} of your edits in the game couldn't go into the draft: ${reason}`
}
