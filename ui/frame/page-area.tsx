import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import styles from './page-area.module.css'

/** How far each page in the window's history was scrolled. */
const leftAt = new Map<string, number>()

type PageAreaProps = { as?: 'main' | 'div'; page: string; children: ReactNode }

/** What a page, or a part of one, scrolls in: the window itself never does. */
export function PageArea({ as: Area = 'div', page, children }: PageAreaProps) {
  const area = useRef<HTMLDivElement>(null)
  const start = useRef<HTMLSpanElement>(null)
  const place = `${Area} ${useLocation().key}`

  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins at its top
  useLayoutEffect(() => {
    const element = area.current!
    // Keys scroll what has the focus. A page that is kept while another is shown may still hold it.
    const holder = document.activeElement!
    const isInUse = element.contains(holder) && holder.checkVisibility()
    const isAbove = holder.closest('[role=menu], [role=dialog], [role=alertdialog]')
    if (!isInUse && !isAbove) start.current!.focus({ preventScroll: true })
    // Done on leaving: the next page may scroll to where it was left.
    return () => element.scrollTo(0, 0)
  }, [page])

  useLayoutEffect(() => {
    const element = area.current!
    const top = leftAt.get(place)
    if (!top) {
      leftAt.set(place, element.scrollTop)
      return
    }
    const goBack = () => element.scrollTo(0, top)
    goBack()
    // Rows may arrive later, but nobody who has begun to use the page is pulled away.
    const arrivals = new MutationObserver(goBack)
    arrivals.observe(element, { childList: true, subtree: true })
    const stop = () => arrivals.disconnect()
    const uses = ['wheel', 'pointerdown', 'keydown']
    for (const use of uses) addEventListener(use, stop)
    return () => {
      stop()
      for (const use of uses) removeEventListener(use, stop)
    }
  }, [place])

  return (
    <Area
      ref={area}
      className={styles.area}
      onScroll={({ currentTarget }) => leftAt.set(place, currentTarget.scrollTop)}
    >
      {/* The area itself would take the focus, and the keys, at each press into a list within it. */}
      <span ref={start} tabIndex={-1} className={styles.start} />
      {children}
    </Area>
  )
}
