import { useEffect, useState } from 'react'
import type { FootprintPlan } from '../footprint/footprint-plan'
import { planKey } from '../terrain-queries'

const settleMs = 400

/** The plan once it rests, so that a drag asks the server once for each pause. */
export function useSettledPlan(plan: FootprintPlan | null): {
  settled: FootprintPlan | null
  isSettling: boolean
} {
  const [settled, setSettled] = useState(plan)
  if (!settled && plan) setSettled(plan)
  const key = plan && planKey(plan)
  const isSettling = settled !== null && key !== planKey(settled)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the plan
  useEffect(() => {
    if (!isSettling) return
    const timer = setTimeout(() => setSettled(plan), settleMs)
    return () => clearTimeout(timer)
  }, [key, isSettling])
  return { settled: settled ?? plan, isSettling }
}
