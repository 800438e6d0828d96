/**
 * If the launcher ends during an export or a publish, nobody hears how that went. So these jobs are noted, and
 * the next start tells their player.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HostJob } from '../../bridge/types/host-job'

export type UnheardJob = Pick<HostJob, 'kind' | 'courseId' | 'subject' | 'account'>

const workOf = new Map<HostJob['kind'], string>([
  ['export', 'exported'],
  ['publish', 'published'],
])

export const unheardEnd = ({ kind, subject }: UnheardJob) =>
  `The launcher closed before it could tell whether ${subject} was ${workOf.get(kind)}.`

export function unheardJobNotes(userDataFolder: string) {
  const path = join(userDataFolder, 'unheard-jobs.json')
  let noted = ''
  return {
    read(): UnheardJob[] {
      try {
        return JSON.parse(readFileSync(path, 'utf8'))
      } catch {
        return []
      }
    },
    /** At once, as the launcher may be killed the next moment. */
    write(jobs: readonly HostJob[]) {
      const unheard = jobs
        .filter(({ kind }) => workOf.has(kind))
        .map(({ kind, courseId, subject, account }) => ({ kind, courseId, subject, account }))
      const text = JSON.stringify(unheard)
      if (text === noted) return
      noted = text
      try {
        writeFileSync(path, text)
      } catch (error) {
        console.warn('[jobs] what is under way could not be noted:', error)
      }
    },
  }
}
