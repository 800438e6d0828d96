/** What a choice of surroundings makes of the draft. */
import type {
  CanvasChange,
  DraftChange,
  Surroundings,
  SurroundingsChange,
} from '../../../course/draft/changes/draft-change'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { type FootprintPlan, withMarginOf } from '../footprint/footprint-plan'
import {
  autoSurroundingSizes,
  formatKilometres,
  raisedHorizon,
  type SurroundingSizes,
  surroundingsLimits,
} from './surroundings-sizes'

/** Sides that are left out stay as they are. */
export type SurroundingsChoice =
  | { auto: 'surroundings' | 'horizon' }
  | { auto?: undefined; outerMeters?: number; horizonMeters: number | null }

export const isCanvasChange = (change: DraftChange): change is CanvasChange =>
  change.op === 'canvas'
export const isSurroundingsChange = (change: DraftChange): change is SurroundingsChange =>
  change.op === 'surroundings'

/** With the draft's choice laid over what the course has. */
export function withDraftedSurroundings(
  state: FootprintViewState,
  change: SurroundingsChange | undefined,
): FootprintViewState {
  if (!change) return state
  const { surroundings } = state
  const { mode, outerMeters, horizonMeters } = change
  return {
    ...state,
    surroundings: {
      ...surroundings,
      mode,
      outerMeters: outerMeters ?? surroundings.outerMeters,
      horizonMeters: horizonMeters === undefined ? surroundings.horizonMeters : horizonMeters,
    },
  }
}

/**
 * The course's footprint with the surroundings that were set by hand, in the draft or before. The
 * footprint's own record need not know of them, and whoever moves it takes them along.
 */
export function withSurroundingsSetByHand(
  stored: FootprintPlan,
  view: FootprintViewState | undefined,
  changes: readonly DraftChange[],
): FootprintPlan {
  const { mode, outerMeters } = changes.find(isSurroundingsChange) ?? view?.surroundings ?? {}
  return mode === 'manual' && outerMeters ? { ...stored, outerMeters } : stored
}

/** The terrain's changes with the choice among them, or without one when it changes nothing. */
export function withSurroundingsChoice(
  state: FootprintViewState,
  changes: readonly DraftChange[],
  choice: SurroundingsChoice,
  /** As the course has it. */
  footprint: FootprintPlan,
): DraftChange[] {
  const { view, surroundings: stored } = state
  const canvas = changes.find(isCanvasChange)
  const drafted = changes.find(isSurroundingsChange)
  const current = withDraftedSurroundings(state, drafted).surroundings
  const next = chosen(current, view, choice, canvas ? canvas.innerMeters - stored.innerMeters : 0)

  const isAutomatic = (sizes: SurroundingSizes) =>
    view !== null && sameSizes(sizes, autoSurroundingSizes(view, stored.innerMeters))
  const isUnchanged =
    next.mode === 'auto'
      ? stored.mode === 'auto'
      : stored.mode === 'manual'
        ? sameSizes(next, stored)
        : isAutomatic(next)

  const others = changes.filter(change => change !== drafted)
  const { mode, outerMeters, horizonMeters } = stored
  const after: DraftChange[] = isUnchanged
    ? others
    : [
        ...others,
        {
          op: 'surroundings',
          ...(next.mode === 'auto' ? { mode: 'auto' } : next),
          from: { mode, outerMeters, horizonMeters },
        },
      ]
  const unmoved = withSurroundingsSetByHand(footprint, state, after)
  return after.map(change => (change === canvas ? withSurroundingsOf(unmoved, canvas) : change))
}

type Chosen = { mode: 'auto' | 'manual' } & SurroundingSizes

function chosen(
  current: FootprintViewState['surroundings'],
  view: FootprintViewState['view'],
  choice: SurroundingsChoice,
  /** How much longer the draft's footprint is than the course's. */
  grownBy: number,
): Chosen {
  const { mode, innerMeters, outerMeters, horizonMeters } = current
  if (choice.auto === undefined) {
    // Players see the square round the footprint of the draft; the course keeps that round its own.
    const outer =
      choice.outerMeters === undefined
        ? outerMeters
        : Math.min(surroundingsLimits.most, choice.outerMeters - grownBy)
    return {
      mode: 'manual',
      outerMeters: outer,
      horizonMeters: raisedHorizon(choice.horizonMeters, outer),
    }
  }
  if (!view) throw new Error("What is seen from the course isn't measured")
  const automatic = autoSurroundingSizes(view, innerMeters)
  const isOtherAutomatic =
    choice.auto === 'surroundings'
      ? horizonMeters === automatic.horizonMeters
      : outerMeters === automatic.outerMeters
  if (mode === 'auto' || isOtherAutomatic) return { mode: 'auto', ...automatic }
  if (choice.auto === 'horizon') {
    return { mode: 'manual', outerMeters, horizonMeters: automatic.horizonMeters }
  }
  return {
    mode: 'manual',
    outerMeters: automatic.outerMeters,
    horizonMeters: raisedHorizon(horizonMeters, automatic.outerMeters),
  }
}

const sameSizes = (a: SurroundingSizes, b: SurroundingSizes) =>
  a.outerMeters === b.outerMeters && a.horizonMeters === b.horizonMeters

/** A footprint that moved takes along what surrounds the unmoved one. */
function withSurroundingsOf(unmoved: FootprintPlan, canvas: CanvasChange): CanvasChange {
  const { from } = canvas
  const { outerMeters } = unmoved
  return { ...withMarginOf(unmoved, canvas), ...(from && { from: { ...from, outerMeters } }) }
}

/** What a version is called that only changes the surroundings. */
export function surroundingsChangeWords({ mode, outerMeters, horizonMeters }: Surroundings) {
  if (mode === 'auto') return 'Surroundings: Automatic, as far as can be seen from the course'
  const parts = [
    'Surroundings: Manual',
    outerMeters && `${formatKilometres(outerMeters)} km`,
    horizonMeters === null && 'no horizon',
    horizonMeters && `horizon ${formatKilometres(horizonMeters)} km`,
  ]
  return parts.filter(Boolean).join(', ')
}
