import { useCallback, useState } from 'react'

type Block = { step: string; reason: string }

/** What the open step still waits for. What a step said is forgotten with it. */
export function useStepBlock(
  stepId: string,
): [reason: string | null, block: (reason: string | null) => void] {
  const [blocked, setBlocked] = useState<Block | null>(null)
  const block = useCallback(
    (reason: string | null) => setBlocked(reason === null ? null : { step: stepId, reason }),
    [stepId],
  )
  return [blocked?.step === stepId ? blocked.reason : null, block]
}
