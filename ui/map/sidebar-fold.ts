import { useCallback, useEffect, useState } from 'react'

/** Sent by the tour of the studio, whose targets may stand in a folded sidebar. */
export const revealSidebarsEvent = 'studio-sidebars:reveal'
export const restoreSidebarsEvent = 'studio-sidebars:restore'

const storageKey = (id: string) => `sidebar-collapsed:${id}`

function readFolded(id: string, startsFolded: boolean): boolean {
  try {
    const kept = localStorage.getItem(storageKey(id))
    return kept === null ? startsFolded : kept === '1'
  } catch {
    return startsFolded
  }
}

function keepFolded(id: string, isFolded: boolean, startsFolded: boolean) {
  try {
    if (isFolded || startsFolded) localStorage.setItem(storageKey(id), isFolded ? '1' : '0')
    else localStorage.removeItem(storageKey(id))
  } catch {
    // A full or closed storage; the sidebar stays as it is while the page is shown.
  }
}

/** Whether a sidebar is folded away, kept from one visit to the next. */
export function useSidebarFold(
  id: string,
  startsFolded = false,
): [isFolded: boolean, setFolded: (on: boolean) => void] {
  const [isFolded, setIsFolded] = useState(() => readFolded(id, startsFolded))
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
      setIsFolded(on)
      setIsRevealed(false)
      keepFolded(id, on, startsFolded)
    },
    [id, startsFolded],
  )
  return [isFolded && !isRevealed, setFolded]
}
