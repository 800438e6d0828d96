import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { getBridge } from '../frame/bridge'
import { guideAddress } from '../studio/guide-address'

/** Opens the courses that links from outside name. */
export function DeepLinkListener() {
  const navigate = useNavigate()
  const open = useRef(navigate)
  open.current = navigate

  useEffect(() => {
    const bridge = getBridge()
    if (!bridge) return
    // The host hands each link out once, so the event only says that there is one.
    const takeLink = async () => {
      const link = await bridge.takeOpenLink().catch(() => null)
      if (link?.kind !== 'course') return
      open.current(guideAddress(link.directoryCourseId))
    }
    const stop = bridge.onOpenLink(() => void takeLink())
    void takeLink()
    return stop
  }, [])

  return null
}
