const scrollKeys = new Set([' ', 'ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Home', 'End'])

function scrollerAround(element: Element | null): HTMLElement | null {
  for (let at = element; at instanceof Element; at = at.parentElement) {
    const isLong = at.scrollHeight > at.clientHeight
    if (isLong && /auto|scroll/.test(getComputedStyle(at).overflowY)) return at as HTMLElement
  }
  return null
}

/** The window itself never scrolls. Until something in a page is clicked, its keys would do nothing. */
export function scrollByKeys() {
  window.addEventListener('keydown', ({ defaultPrevented, key, target }) => {
    if (defaultPrevented || !scrollKeys.has(key) || !(target instanceof Element)) return
    if (!target.matches('body, a, [role=dialog]') || scrollerAround(target)) return
    const area = scrollerAround(document.elementFromPoint(innerWidth / 2, innerHeight / 2))
    if (!area) return
    // The browser then scrolls what has the focus.
    area.tabIndex = -1
    area.style.outline = 'none'
    area.focus({ preventScroll: true })
  })
}
