import { basename } from 'node:path'
import type { HostJobKind } from '../../bridge/types/host-job'
import type { HostContext } from '../host-context'

/** What becomes of a plugin or package meanwhile. */
const fates: Record<HostJobKind, string> = {
  export: 'exported',
  assetExport: 'exported',
  duplicate: 'copied',
  migration: 'brought over',
  publish: 'published',
  restore: 'downloaded',
  projectSync: 'updated',
  gameSync: 'updated',
  terrain: 'built',
  upgradeRebuild: 'rebuilt',
  upgradePublish: 'published',
}

/** Why plugins and packages must be left alone: a running job reads or writes one of them. */
export function whyInUse(
  { jobs }: Pick<HostContext, 'jobs'>,
  files: readonly string[],
): string | undefined {
  const names = files.map(file => file.toLowerCase())
  for (const { kind, hasEnded, files: own = [] } of jobs.list()) {
    const file = hasEnded ? undefined : own.find(one => names.includes(one.toLowerCase()))
    if (file) return `${basename(file)} is being ${fates[kind]}. Try again once that has ended.`
  }
  return undefined
}

export function refuseInUse(host: Pick<HostContext, 'jobs'>, files: readonly string[]) {
  const refusal = whyInUse(host, files)
  if (refusal) throw new Error(refusal)
}
