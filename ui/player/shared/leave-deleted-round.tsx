import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { Navigate } from 'react-router'
import { forgetRound } from './round-queries'

/** Takes the place of the page of a round that was just deleted. */
export function LeaveDeletedRound({ roundId }: { roundId: string }) {
  const cache = useQueryClient()
  useEffect(() => void forgetRound(cache, roundId), [cache, roundId])
  return <Navigate to="/app/stats" replace />
}
