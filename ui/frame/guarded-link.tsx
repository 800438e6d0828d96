import type { MouseEvent } from 'react'
import { NavLink, type NavLinkProps, useNavigate } from 'react-router'
import { getBridge } from './bridge'
import { useUnsavedGuard } from './unsaved-changes'

/** A link that first asks the open page whether it may be left. */
export function GuardedLink(props: NavLinkProps) {
  const { confirmLeave } = useUnsavedGuard()
  const navigate = useNavigate()
  const hasTabs = !getBridge()
  const follow = async (event: MouseEvent) => {
    event.preventDefault()
    if (await confirmLeave()) navigate(props.to)
  }
  return (
    <NavLink
      {...props}
      onClick={event => {
        // In a browser these open another tab and leave this page as it is.
        if (hasTabs && (event.ctrlKey || event.metaKey || event.shiftKey)) return
        void follow(event)
      }}
      onAuxClick={event => {
        if (!hasTabs && event.button === 1) void follow(event)
      }}
    />
  )
}
