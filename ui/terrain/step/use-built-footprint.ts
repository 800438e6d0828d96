import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { isFootprintMoved } from '../../../course/draft/content/footprint-blocker'
import { useDraft } from '../../draft/use-draft'
import { planOfCanvasOp } from '../footprint/footprint-plan'
import { isCanvasChange } from '../surroundings/surroundings-choice'
import { terrainBuildQuery } from '../terrain-queries'
import { useSettledPlan } from './terrain-plans'

/**
 * Tells the draft whether its moved footprint has terrain: without, the draft can't be submitted. It
 * does so at every step, since a draft that was loaded again doesn't know.
 */
export function useBuiltFootprint(directoryId: string): void {
  const { canvas, setBuiltFootprint } = useDraft(draft => ({
    canvas: draft.slot('terrain').find(isCanvasChange),
    setBuiltFootprint: draft.setBuiltFootprint,
  }))
  const plan = useMemo(() => (canvas ? planOfCanvasOp(canvas) : null), [canvas])
  const { settled, isSettling } = useSettledPlan(plan)
  const { data: build } = useQuery({
    ...terrainBuildQuery(directoryId, settled ?? nowhere),
    enabled: canvas !== undefined && isFootprintMoved(canvas) && settled !== null,
  })
  // Until the answer for where the footprint rests is there, it counts as not built.
  const built = canvas && !isSettling && build ? canvas : null
  useEffect(() => setBuiltFootprint(built), [built, setBuiltFootprint])
}

const nowhere = { center: { lat: 0, lon: 0 }, innerMeters: 0, outerMeters: 0 }
