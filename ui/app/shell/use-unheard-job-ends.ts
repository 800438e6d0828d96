import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useAuth } from '../../frame/auth-provider'
import { useHostJobs } from '../../frame/host-job'

/** Tells how the host's jobs ended whose page has gone, as after a reload, to the player whose they are. */
export function useUnheardJobEnds() {
  const cache = useQueryClient()
  const userId = useAuth().authState?.user.id
  const jobs = useHostJobs()
  const shown = useRef(new Set<number>())
  useEffect(() => {
    for (const job of jobs) {
      const isOthers = job.account !== undefined && job.account !== userId
      if (!job.hasEnded || isOthers || shown.current.has(job.id)) continue
      shown.current.add(job.id)
      void import('./show-job-end').then(({ showJobEnd }) => showJobEnd(job, cache))
    }
  }, [jobs, userId, cache])
}
