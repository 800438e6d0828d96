import { useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { getBridge } from '../frame/bridge'
import { guideAddress } from '../studio/guide-address'

/** Opens the courses that links from outside name. */
export function DeepLinkListener() {
  const navigate = useNavigate()
  const open = useRef(navigate)
  open.current = navigate
  const { pathname, state } = useLocation()
  const awaited = useRef<string>(undefined)

  // At a start the page is still on its way to its first place, or to the sign-in page, and that
  // redirect may take the place of the link's address before it was ever shown.
  useEffect(() => {
    const address = awaited.current
    if (!address) return
    if (pathname === address || state?.from === address) awaited.current = undefined
    else open.current(address, { replace: true })
  }, [pathname, state])

  useEffect(() => {
    const bridge = getBridge()
    if (!bridge) return
    // The host hands each link out once, so the event only says that there is one.
    const takeLink = async () => {
      const link = await bridge.takeOpenLink().catch(() => null)
      if (link?.kind !== 'course') return
      awaited.current = guideAddress(link.directoryCourseId)
      open.current(awaited.current)
    }
    const stop = bridge.onOpenLink(() => void takeLink())
    void takeLink()
    return stop
  }, [])

  return null
}
