import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { keepText, keptText } from '../frame/kept-text'

/** Sent by the tour of the studio, whose targets may stand in a folded sidebar. */
export const revealSidebarsEvent = 'studio-sidebars:reveal'
export const restoreSidebarsEvent = 'studio-sidebars:restore'

/** In narrower windows, a map gets half the room only where these sidebars are folded. */
export const stepsFoldBelow = 1600
export const pictureListFoldsBelow = 1400

const storageKey = (id: string) => `sidebar-collapsed:${id}`

/** What the player chose; null while the sidebar goes by the window's width. */
function readChoice(id: string): boolean | null {
  const kept = keptText(storageKey(id))
  return kept === null ? null : kept === '1'
}

const keepChoice = (id: string, isFolded: boolean | null) =>
  keepText(storageKey(id), isFolded === null ? null : isFolded ? '1' : '0')

function onResize(listener: () => void) {
  addEventListener('resize', listener)
  return () => removeEventListener('resize', listener)
}

/** Whether a sidebar is folded away, kept from one visit to the next. */
export function useSidebarFold(
  id: string,
  foldsBelow = 0,
): [isFolded: boolean, setFolded: (on: boolean) => void] {
  const isNarrow = useSyncExternalStore(onResize, () => innerWidth < foldsBelow)
  const [choice, setChoice] = useState(() => readChoice(id))
  const [isRevealed, setIsRevealed] = useState(false)
  useEffect(() => {
    const reveal = () => setIsRevealed(true)
    const restore = () => setIsRevealed(false)
    addEventListener(revealSidebarsEvent, reveal)
    addEventListener(restoreSidebarsEvent, restore)
    return () => {
      removeEventListener(revealSidebarsEvent, reveal)
      removeEventListener(restoreSidebarsEvent, restore)
    }
  }, [])
  const setFolded = useCallback(
    (on: boolean) => {
      const next = on === isNarrow ? null : on
      setChoice(next)
      setIsRevealed(false)
      keepChoice(id, next)
    },
    [id, isNarrow],
  )
  return [(choice ?? isNarrow) && !isRevealed, setFolded]
}
