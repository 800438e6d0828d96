import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'

/**
 * The text being typed into a field until Enter or another control takes it. It is also taken
 * when the field or the whole page goes away: a click on the map selects another shape before the
 * field hears that it lost the focus. Another value from outside drops it; one that was taken from
 * here may come back late, when the next is being typed.
 */
export function useTypedText(shown: string, commit: (text: string) => void) {
  const [typed, setTyped] = useState<string | null>(null)
  const pending = useRef<string | null>(null)
  const latestCommit = useRef(commit)
  useLayoutEffect(() => {
    latestCommit.current = commit
  })

  const type = (text: string | null) => {
    pending.current = text
    setTyped(text)
  }
  const [taken, setTaken] = useState<string | null>(null)
  const [over, setOver] = useState(shown)
  if (over !== shown) {
    setOver(shown)
    if (shown !== taken) setTyped(null)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another value drops the text
  useLayoutEffect(() => {
    if (shown !== taken) pending.current = null
  }, [shown])
  useEffect(() => {
    const keep = () => {
      if (pending.current !== null) latestCommit.current(pending.current)
      pending.current = null
    }
    // At `pagehide` the draft has already handed over what it has yet to save.
    window.addEventListener('beforeunload', keep)
    return () => {
      window.removeEventListener('beforeunload', keep)
      keep()
    }
  }, [])

  return {
    value: typed ?? shown,
    onChange: (event: { currentTarget: { value: string } }) => type(event.currentTarget.value),
    onBlur: () => {
      const text = pending.current
      type(null)
      if (text === null) return
      setTaken(text)
      commit(text)
    },
    onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
      if (event.key === 'Escape') type(null)
      if (event.key === 'Escape' || event.key === 'Enter') event.currentTarget.blur()
    },
  }
}
