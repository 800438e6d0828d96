import { useLayoutEffect, useRef } from 'react'
import { isRecord } from '../../course/basics/is-same'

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
export function sameEntries(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b) || Array.isArray(a) !== Array.isArray(b)) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every(key => Object.hasOwn(b, key) && Object.is(a[key], b[key]))
  )
}
