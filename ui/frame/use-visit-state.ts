import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'

/** By page and place in the window's history. */
const leftWith = new Map<string, unknown>()

/** State that whoever goes back to a page finds as it was left. */
export function useVisitState<Value>(page: string, initial: Value) {
  const visit = `${page} ${useLocation().key}`
  const [value, setValue] = useState(() => (leftWith.get(visit) as Value | undefined) ?? initial)
  useEffect(() => void leftWith.set(visit, value), [visit, value])
  return [value, setValue] as const
}
