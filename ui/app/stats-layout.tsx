import { Activity, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Outlet, useMatch } from 'react-router'

/** Stats and what opens from it. Who comes back from a round finds the page as they left it. */
export function StatsLayout({ children }: { children: ReactNode }) {
  const isShown = useMatch('/app/stats') !== null
  const [isOpened, setOpened] = useState(isShown)
  if (isShown && !isOpened) setOpened(true)
  return (
    <>
      {isOpened && (
        <Activity mode={isShown ? 'visible' : 'hidden'}>
          <KeptPlace>{children}</KeptPlace>
        </Activity>
      )}
      <Outlet />
    </>
  )
}

/** How far the shell's page was scrolled. */
function KeptPlace({ children }: { children: ReactNode }) {
  const place = useRef(0)
  useLayoutEffect(() => {
    const area = document.querySelector('main')
    if (!area) return
    area.scrollTop = place.current
    return () => {
      place.current = area.scrollTop
    }
  }, [])
  return children
}
