import { type RefObject, useCallback, useLayoutEffect, useRef } from 'react'

/**
 * Several changes can be taken back one after the other by keyboard: when a button goes with its
 * change, the next of its kind has the focus.
 */
export function useTakeBackFocus<List extends HTMLElement>(shown: unknown) {
  const list = useRef<List>(null)
  const pressed = useRef<{ level: string; place: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the buttons change with what is shown
  useLayoutEffect(() => {
    // The button may be there still, and the player somewhere else by now.
    if (!pressed.current || document.activeElement !== document.body) return
    const { level, place } = pressed.current
    pressed.current = null
    const ofLevel = buttonsIn(list, level)
    const next = ofLevel[place] ?? ofLevel.at(-1) ?? buttonsIn(list)[0]
    const rest = list.current?.closest<HTMLElement>('[role="dialog"]')
    ;(next ?? rest)?.focus()
  }, [shown])

  /** To be called before the change is taken back. */
  const remember = useCallback(() => {
    const button = document.activeElement
    const level = button instanceof HTMLElement ? button.dataset.takeBack : undefined
    if (!level) return
    pressed.current = { level, place: buttonsIn(list, level).indexOf(button as HTMLElement) }
  }, [])
  return { list, remember }
}

const buttonsIn = ({ current: list }: RefObject<HTMLElement | null>, level?: string) => [
  ...(list?.querySelectorAll<HTMLElement>(
    level ? `[data-take-back="${level}"]` : '[data-take-back]',
  ) ?? []),
]
