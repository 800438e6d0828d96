import { createHandlers } from '../../handlers'
import type { HostContext } from '../../host-context'
import { createJobSlots } from '../../state/job-slots'
import { registerRecook } from './recook-operations'

/** A launcher that prepares a course for a newer engine, and may be killed. */

const { settings, auth, courseId, ...folders } = JSON.parse(process.argv[2]!)
const handlers = createHandlers()
registerRecook(handlers.table, {
  ...folders,
  identity: { name: 'test', version: '1', packaged: true },
  settings: { getSettings: async () => settings },
  jobs: createJobSlots(),
} as HostContext)
await handlers.call({ send() {} }, 'recookRun', [auth, [courseId]])
