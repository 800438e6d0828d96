import { useState } from 'react'

/** The rows that joined a list since it was first shown, so that a new one catches the eye. */
export function useArrivals(ids: readonly string[] | undefined) {
  const [first, setFirst] = useState(ids && new Set(ids))
  if (!first && ids) setFirst(new Set(ids))
  return (id: string) => first !== undefined && !first.has(id)
}
