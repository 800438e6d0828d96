import { useEffect, useState } from 'react'
import type { LatLon } from '../../../server/types/place'
import { getBridge } from '../../frame/bridge'
import { lastKnownPosition, locateUser, rememberLastKnownPosition } from '../../frame/user-position'

/** A browser may take many seconds to find out, or to give up. The directory doesn't wait for that. */
const longestWaitMs = 1000
/** Players come back sooner than they move. */
const keptMs = 3_600_000
let found: { near: LatLon | null; at: number } | null = null

const kept = () => (found && Date.now() - found.at < keptMs ? found : null)

async function locate(): Promise<LatLon | null> {
  const near = await locateUser()
  found = { near: near ?? (await lastKnown()), at: Date.now() }
  if (near) void rememberLastKnownPosition(near)
  return found.near
}

const lastKnown = async () =>
  lastKnownPosition(
    (await getBridge()
      ?.getSettings()
      .catch(() => null)) ?? {},
  )

const afterAWhile = async () => {
  await new Promise(resolve => setTimeout(resolve, longestWaitMs))
  return lastKnown()
}

/** Where the player is; `undefined` until a first answer, and null when nobody says. */
export function useNearPoint(): LatLon | null | undefined {
  const [near, setNear] = useState(() => kept()?.near)
  useEffect(() => {
    if (kept()) return
    let isShown = true
    const settle = (position: LatLon | null) => {
      if (isShown) setNear(position)
    }
    const located = locate()
    void Promise.race([located, afterAWhile()]).then(settle)
    void located.then(settle)
    return () => {
      isShown = false
    }
  }, [])
  return near
}
