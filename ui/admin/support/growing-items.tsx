import { type ReactNode, useCallback, useState } from 'react'

const step = 100

type Props<Item> = { items: readonly Item[]; children: (item: Item) => ReactNode }

/**
 * The items of a list that may hold those of many years, which would stop the window when drawn at
 * once: the next ones come when its end is in sight.
 */
export function GrowingItems<Item>({ items, children }: Props<Item>) {
  const [count, setCount] = useState(step)
  const watchEnd = useCallback((end: Element | null) => {
    if (!end) return
    const observer = new IntersectionObserver(([seen]) => {
      if (seen?.isIntersecting) setCount(last => last + step)
    })
    observer.observe(end)
    return () => observer.disconnect()
  }, [])
  return (
    <>
      {items.slice(0, count).map(children)}
      {/* Another one with each step: one that stays in sight says nothing more. */}
      {items.length > count && <li key={count} ref={watchEnd} aria-hidden />}
    </>
  )
}
