import { useEffect, useRef } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { useAuth } from '../frame/auth-provider'
import { getBridge } from '../frame/bridge'
import { useUnsavedGuard } from '../frame/unsaved-changes'
import { guideAddress } from '../studio/guide-address'

const signInPages = ['/login', '/register', '/forgot-password']

/** Opens the courses that links from outside name. Any web page may hold one: it takes nobody from unsaved work unasked. */
export function DeepLinkListener() {
  const navigate = useNavigate()
  const { isAuthenticated } = useAuth()
  const { wouldLose, confirmLeave } = useUnsavedGuard()
  const { pathname, state } = useLocation()
  const open = useRef<(address: string, options?: NavigateOptions) => void>(navigate)
  open.current = (address: string, options?: NavigateOptions) => {
    // Whoever is signing in keeps what they typed, and comes to the course afterwards.
    const isSigningIn = !isAuthenticated && signInPages.includes(pathname)
    if (isSigningIn) navigate(pathname, { ...options, state: { ...state, from: address } })
    else navigate(address, options)
  }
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
    const openWaitingLink = async () => {
      const link = await bridge.takeOpenLink().catch(() => null)
      if (link?.kind !== 'course') return
      const address = guideAddress(link.directoryCourseId)
      if (wouldLose(address) && !(await confirmLeave())) return
      awaited.current = address
      open.current(address)
    }
    const stop = bridge.onOpenLink(() => void openWaitingLink())
    void openWaitingLink()
    return stop
  }, [wouldLose, confirmLeave])

  return null
}
