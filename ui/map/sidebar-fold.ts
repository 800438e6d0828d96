import { useCallback, useEffect, useState } from 'react'

/** Sent by the tour of the studio, whose targets may stand in a folded sidebar. */
export const revealSidebarsEvent = 'studio-sidebars:reveal'
export const restoreSidebarsEvent = 'studio-sidebars:restore'

const storageKey = (id: string) => `sidebar-collapsed:${id}`

function readFolded(id: string): boolean {
  try {
    return localStorage.getItem(storageKey(id)) === '1'
  } catch {
    return false
  }
}

function keepFolded(id: string, isFolded: boolean) {
  try {
    if (isFolded) localStorage.setItem(storageKey(id), '1')
    else localStorage.removeItem(storageKey(id))
  } catch {
    // A full or closed storage; the sidebar stays as it is while the page is shown.
  }
}

/** Whether a sidebar is folded away, kept from one visit to the next. */
export function useSidebarFold(id: string): [isFolded: boolean, setFolded: (on: boolean) => void] {
  const [isFolded, setIsFolded] = useState(() => readFolded(id))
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
      keepFolded(id, on)
    },
    [id],
  )
  return [isFolded && !isRevealed, setFolded]
}
