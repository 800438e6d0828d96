import { type RefObject, useLayoutEffect, useRef } from 'react'

/**
 * The last page of a list is mostly shorter than the others: once it is turned to, the list would end above
 * what the player sees. While the page is being read, none is shown.
 */
export function useListInView(inList: RefObject<HTMLElement | null>, shownPage: number | null) {
  const before = useRef({ page: shownPage, height: 0 })
  useLayoutEffect(() => {
    const list = inList.current?.closest('section, article')
    if (!list || shownPage === null) return
    const { page, height } = before.current
    before.current = { page: shownPage, height: list.clientHeight }
    if (page !== shownPage && list.clientHeight < height) list.scrollIntoView({ block: 'nearest' })
  }, [inList, shownPage])
}
