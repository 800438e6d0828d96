import { type RefObject, useEffect, useRef } from 'react'

/** Tells of mouse presses beside what is open, which close it. */
export function usePressOutside(
  box: RefObject<HTMLElement | null>,
  isOpen: boolean,
  onPress: () => void,
) {
  const latest = useRef(onPress)
  useEffect(() => {
    latest.current = onPress
  })
  useEffect(() => {
    if (!isOpen) return
    const press = ({ target }: MouseEvent) => {
      if (!box.current?.contains(target as Node)) latest.current()
    }
    document.addEventListener('mousedown', press, true)
    return () => document.removeEventListener('mousedown', press, true)
  }, [box, isOpen])
}
