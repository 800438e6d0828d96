import { type RefObject, useEffect, useRef, useState } from 'react'
import type { SurroundingSizes } from './surroundings-sizes'

const applyAfterMs = 800

/**
 * Gathers quick clicks into one change. What is pending is forgotten, with its timer, once the
 * sizes it was made from change by other means: an older click must not undo a later choice.
 * Whatever is done outside `controls` comes after it, an undo above all.
 */
export function usePendingSizes(
  controls: RefObject<HTMLElement | null>,
  madeFrom: string,
  apply: (sizes: SurroundingSizes) => Promise<void>,
) {
  const [pending, setPending] = useState<(SurroundingSizes & { madeFrom: string }) | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const applyNow = useRef<(() => void) | null>(null)
  const latestApply = useRef(apply)
  useEffect(() => {
    latestApply.current = apply
  })
  const forget = () => {
    clearTimeout(timer.current)
    applyNow.current = null
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the timer belongs to these sizes
  useEffect(() => forget, [madeFrom])
  useEffect(() => {
    const onPress = ({ target }: Event) => {
      if (!controls.current?.contains(target as Node)) applyNow.current?.()
    }
    const onKey = ({ ctrlKey, metaKey }: KeyboardEvent) => {
      if (ctrlKey || metaKey) applyNow.current?.()
    }
    addEventListener('pointerdown', onPress, true)
    addEventListener('keydown', onKey, true)
    return () => {
      removeEventListener('pointerdown', onPress, true)
      removeEventListener('keydown', onKey, true)
    }
  }, [controls])

  return {
    pending: pending?.madeFrom === madeFrom ? pending : null,
    put({ outerMeters, horizonMeters }: SurroundingSizes) {
      const next = { outerMeters, horizonMeters, madeFrom }
      setPending(next)
      forget()
      applyNow.current = async () => {
        forget()
        await latestApply.current({ outerMeters, horizonMeters })
        setPending(latest => (latest === next ? null : latest))
      }
      timer.current = setTimeout(applyNow.current, applyAfterMs)
    },
    drop() {
      forget()
      setPending(null)
    },
  }
}
