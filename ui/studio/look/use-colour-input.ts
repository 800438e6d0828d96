import { type ChangeEvent, useEffect, useRef, useState } from 'react'

type Options = {
  value: string
  onSet(colour: string): void
  /** Called while the picker moves; with nothing once it closes on the old colour. */
  onPreview?: (colour?: string) => void
}

/** A native colour input whose colour is set once, when its picker closes. */
export function useColourInput({ value, onSet, onPreview }: Options) {
  const [shown, setShown] = useState(value)
  useEffect(() => setShown(value), [value])
  const latest = useRef({ value, onSet, onPreview })
  useEffect(() => {
    latest.current = { value, onSet, onPreview }
  })
  const isPreviewing = useRef(false)
  const element = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const input = element.current
    if (!input) return
    // React's own change event comes with every move of the picker.
    const commit = () => {
      const { value, onSet, onPreview } = latest.current
      if (input.value !== value) onSet(input.value)
      else if (isPreviewing.current) onPreview?.()
      isPreviewing.current = false
    }
    input.addEventListener('change', commit)
    input.addEventListener('blur', commit)
    return () => {
      input.removeEventListener('change', commit)
      input.removeEventListener('blur', commit)
    }
  }, [])
  return {
    shown,
    input: {
      type: 'color',
      value: shown,
      ref: element,
      onChange({ target }: ChangeEvent<HTMLInputElement>) {
        setShown(target.value)
        if (!onPreview) return
        isPreviewing.current = true
        onPreview(target.value)
      },
    },
  } as const
}
