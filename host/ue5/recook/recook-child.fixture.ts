import { createHandlers } from '../../handlers'
import type { HostContext } from '../../host-context'
import { createHostJobs } from '../../state/host-jobs'
import { registerRecook } from './recook-operations'

/** A launcher that prepares a course for a newer engine, and may be killed. */

const { settings, auth, courseId, ...folders } = JSON.parse(process.argv[2]!)
const handlers = createHandlers()
registerRecook(handlers.table, {
  ...folders,
  identity: { name: 'test', version: '1', packaged: true },
  settings: { getSettings: async () => settings },
  jobs: createHostJobs(),
} as HostContext)
await handlers.call({ send() {} }, 'recookRun', [auth, [courseId]])
