import { type RefObject, useEffect, useEffectEvent } from 'react'

/** Tells of mouse presses beside what is open, which close it. */
export function usePressOutside(
  box: RefObject<HTMLElement | null>,
  isOpen: boolean,
  onPress: () => void,
) {
  const press = useEffectEvent(({ target }: MouseEvent) => {
    if (!box.current?.contains(target as Node)) onPress()
  })
  useEffect(() => {
    if (!isOpen) return
    const listen = (event: MouseEvent) => press(event)
    document.addEventListener('mousedown', listen, true)
    return () => document.removeEventListener('mousedown', listen, true)
  }, [isOpen])
}
