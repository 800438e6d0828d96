import { useEffect, useState } from 'react'

export type ClipFile<Value> =
  { state: 'loading' } | { state: 'ready'; value: Value } | { state: 'none' }

/** A file beside a clip. One that is missing or damaged counts as none: the clip plays anyway. */
export function useClipFile<Value>(
  load: (() => Promise<unknown>) | undefined,
  parse: (file: unknown) => Value | null,
): ClipFile<Value> {
  const [file, setFile] = useState<ClipFile<Value>>({ state: load ? 'loading' : 'none' })
  useEffect(() => {
    if (!load) return
    let isClosed = false
    const settle = (value: Value | null) => {
      if (!isClosed) setFile(value ? { state: 'ready', value } : { state: 'none' })
    }
    load().then(
      text => settle(parse(text)),
      () => settle(null),
    )
    return () => {
      isClosed = true
    }
  }, [load, parse])
  return file
}
