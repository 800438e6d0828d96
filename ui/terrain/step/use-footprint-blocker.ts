import { useQuery } from '@tanstack/react-query'
import { useContext, useEffect, useMemo } from 'react'
import { DraftContext, useDraft } from '../../draft/use-draft'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { planBeforeCanvasOp, planOfCanvasOp } from '../footprint/footprint-plan'
import { isCanvasChange } from '../surroundings/surroundings-choice'
import { terrainBuildQuery } from '../terrain-queries'
import { isMovedFootprint, unbuiltFootprint, useSettledPlan } from './terrain-plans'

/**
 * Keeps a draft from being submitted while its moved footprint has no terrain: the course could no
 * longer be played. It does so at every step, since a draft that was loaded again has no blockers.
 */
export function useFootprintBlocker(directoryId: string): void {
  const { changes, setSlot, loaded, submitting } = useDraft(draft => ({
    changes: draft.slot('terrain'),
    setSlot: draft.setSlot,
    loaded: draft.loaded,
    submitting: draft.submitting,
  }))
  const source = useContext(DraftContext)
  const canvas = changes.find(isCanvasChange)
  const plan = useMemo(() => (canvas ? planOfCanvasOp(canvas) : null), [canvas])
  const isMoved = !!canvas && isMovedFootprint(canvas, planBeforeCanvasOp(canvas))
  const { settled, isSettling } = useSettledPlan(plan)
  const { data: build } = useQuery({
    ...terrainBuildQuery(directoryId, settled ?? nowhere),
    enabled: isMoved && settled !== null,
  })
  // Until the answer for where the footprint rests is there, it counts as not built.
  const isBuilt = !isSettling && !!build
  const blocker =
    isMoved && !isBuilt ? unbuiltFootprint[canBuildTerrainLocally() ? 'launcher' : 'web'] : null
  useEffect(() => {
    // Written back, changes that were undone meanwhile would stand again.
    if (source && source.read().slot('terrain') !== changes) return
    // The order of the changes stays, or this would count as a step to undo.
    if (canvas && loaded && !submitting) setSlot('terrain', changes, blocker)
  }, [source, canvas, changes, blocker, loaded, submitting, setSlot])
}

const nowhere = { center: { lat: 0, lon: 0 }, innerMeters: 0, outerMeters: 0 }
