import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import { failureText } from '../../frame/failure-text'
import { useLastingError } from '../../frame/use-lasting-error'
import type { FootprintPlan } from '../footprint/footprint-plan'
import {
  isCanvasChange,
  isSurroundingsChange,
  type SurroundingsChoice,
  withDraftedSurroundings,
  withSurroundingsChoice,
} from '../surroundings/surroundings-choice'
import type { SurroundingSizes } from '../surroundings/surroundings-sizes'
import { ViewshedStopped, viewNeedsMeasuring } from '../surroundings/viewshed-job'
import { footprintViewQuery } from '../terrain-queries'
import type { TerrainJobs } from './terrain-jobs'

type Inputs = {
  jobs: TerrainJobs
  /** The course's own. */
  footprint: FootprintPlan
  plan: FootprintPlan
}

export type ShownSurroundings = ReturnType<typeof useSurroundings>

/** The ground round the footprint: as it is, as it is being changed, and how to change it. */
export function useSurroundings({ jobs, footprint, plan }: Inputs) {
  const { changes, setSlot } = useDraft(draft => ({
    changes: draft.slot('terrain'),
    setSlot: draft.setSlot,
  }))
  const view = useQuery(footprintViewQuery(jobs.directoryId))
  const stored = view.data ?? null
  const viewError = useLastingError(view.error, !view.data && view.isFetched)
  const [preview, setPreview] = useState<SurroundingSizes | null>(null)
  const [failure, setFailure] = useState<{ text: string; choice: SurroundingsChoice } | null>(null)
  const [applying, setApplying] = useState(0)

  const draft = useDraftSource()
  const latest = useRef({ stored, footprint })
  useEffect(() => {
    latest.current = { stored, footprint }
  })
  const applySurroundings = useCallback(
    async (choice: SurroundingsChoice) => {
      setFailure(null)
      setApplying(count => count + 1)
      try {
        let state = latest.current.stored
        if (!state) throw new Error("The surroundings can't be read for this course")
        if (choice.auto && viewNeedsMeasuring(inAutoMode(state)))
          state = await jobs.runViewMeasure()
        const { footprint } = latest.current
        // A measurement takes minutes, and the page may have been left since.
        const now = draft.read().slot('terrain')
        setSlot('terrain', withSurroundingsChoice(state, now, choice, footprint))
      } catch (error) {
        if (error instanceof ViewshedStopped) return
        const text = failureText(error, 'something went wrong')
        setFailure({ text: `The surroundings were not changed: ${text}`, choice })
      } finally {
        setApplying(count => count - 1)
      }
    },
    [jobs, setSlot, draft],
  )

  const isFootprintDrafted = changes.some(isCanvasChange)
  const drafted = stored && withDraftedSurroundings(stored, changes.find(isSurroundingsChange))
  /** Measured against the footprint that is shown. */
  const state: FootprintViewState | null = drafted && {
    ...drafted,
    surroundings: {
      ...drafted.surroundings,
      ...(isFootprintDrafted && {
        innerMeters: plan.innerMeters,
        outerMeters: plan.outerMeters,
      }),
    },
  }
  const isAuto = state?.surroundings.mode === 'auto'
  const byHand: SurroundingSizes = {
    outerMeters: state?.surroundings.outerMeters ?? plan.outerMeters,
    horizonMeters: state?.surroundings.horizonMeters ?? null,
  }
  const measured = isAuto && !preview ? (state?.view ?? null) : null
  const sizes: SurroundingSizes | null = measured
    ? { outerMeters: measured.extentMeters, horizonMeters: measured.horizonSideMeters || null }
    : (preview ?? (isAuto ? null : byHand))
  return {
    stored,
    state,
    isLoading: view.isFetching && !view.data && !viewError,
    isAuto,
    byHand: isAuto ? null : byHand,
    /** As the page shows them; null while the automatic ones are not measured. */
    sizes,
    seen: measured ? measured.detail : null,
    preview,
    setPreview,
    isApplying: applying > 0,
    applySurroundings,
    failureText:
      failure?.text ?? (viewError && failureText(viewError, "The surroundings can't be read")),
    retry: failure
      ? () => void applySurroundings(failure.choice)
      : viewError
        ? () => void view.refetch()
        : null,
  }
}

const inAutoMode = (state: FootprintViewState): FootprintViewState => ({
  ...state,
  surroundings: { ...state.surroundings, mode: 'auto' },
})
