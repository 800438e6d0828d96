import { useLayoutEffect, useRef } from 'react'
import { isSame } from '../../course/basics/is-same'

/** Gives the same record again while its members are the same, whoever made it anew. */
export function useSameRecord<Fields extends object>(record: Fields): Fields {
  const last = useRef(record)
  const same = sameEntries(last.current, record) ? last.current : record
  useLayoutEffect(() => {
    last.current = same
  })
  return same
}

/** A record made for the occasion counts as the same while its members are. */
export const sameEntries = (a: unknown, b: unknown): boolean => isSame(a, b, Object.is)
