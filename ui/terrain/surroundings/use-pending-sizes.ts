import { useEffect, useRef, useState } from 'react'
import type { SurroundingSizes } from './surroundings-sizes'

const applyAfterMs = 800

/**
 * Gathers quick clicks into one change. What is pending is forgotten, with its timer, once the
 * sizes it was made from change by other means: an older click must not undo a later choice.
 */
export function usePendingSizes(
  madeFrom: string,
  apply: (sizes: SurroundingSizes) => Promise<void>,
) {
  const [pending, setPending] = useState<(SurroundingSizes & { madeFrom: string }) | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const latestApply = useRef(apply)
  useEffect(() => {
    latestApply.current = apply
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the timer belongs to these sizes
  useEffect(() => () => clearTimeout(timer.current), [madeFrom])

  return {
    pending: pending?.madeFrom === madeFrom ? pending : null,
    put({ outerMeters, horizonMeters }: SurroundingSizes) {
      const next = { outerMeters, horizonMeters, madeFrom }
      setPending(next)
      clearTimeout(timer.current)
      timer.current = setTimeout(async () => {
        await latestApply.current({ outerMeters, horizonMeters })
        setPending(latest => (latest === next ? null : latest))
      }, applyAfterMs)
    },
    drop() {
      clearTimeout(timer.current)
      setPending(null)
    },
  }
}
