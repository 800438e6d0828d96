import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'

/**
 * The text being typed into a field until Enter or another control takes it. It is also taken
 * when the field goes away: a click on the map selects another shape before the field hears
 * that it lost the focus. Another value from outside drops it.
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
  const [over, setOver] = useState(shown)
  if (over !== shown) {
    setOver(shown)
    setTyped(null)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another value drops the text
  useLayoutEffect(() => {
    pending.current = null
  }, [shown])
  useEffect(
    () => () => {
      if (pending.current !== null) latestCommit.current(pending.current)
      pending.current = null
    },
    [],
  )

  return {
    value: typed ?? shown,
    onChange: (event: { currentTarget: { value: string } }) => type(event.currentTarget.value),
    onBlur: () => {
      const text = pending.current
      type(null)
      if (text !== null) commit(text)
    },
    onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
      if (event.key === 'Escape') type(null)
      if (event.key === 'Escape' || event.key === 'Enter') event.currentTarget.blur()
    },
  }
}
