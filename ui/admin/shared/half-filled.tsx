import { useLayoutEffect } from 'react'
import { useLeaveGuard } from '../../frame/unsaved-changes'
import { createValueStore, useStoreValue } from '../../frame/value-store'

/** How many forms of the open page hold something unsaved. */
const halfFilled = createValueStore(0)

/** While a form is half-filled, its page asks before it is left. */
export function useAskWhenHalfFilled(isHalfFilled: boolean) {
  useLayoutEffect(() => {
    if (!isHalfFilled) return
    halfFilled.set(halfFilled.get() + 1)
    return () => halfFilled.set(halfFilled.get() - 1)
  }, [isHalfFilled])
}

export const HalfFilledGuard = () => (useStoreValue(halfFilled) > 0 ? <Guard /> : null)

function Guard() {
  useLeaveGuard({
    isDirty: () => true,
    unsavedMessage: 'What you have typed here is not saved yet.',
  })
  return null
}
