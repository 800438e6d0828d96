/**
 * The parts of the crash-report client that this program needs. The whole client is three times as large, and
 * also watches web servers and databases.
 */
import {
  captureMessage,
  consoleIntegration,
  contextLinesIntegration,
  dedupeIntegration,
  eventFiltersIntegration,
  functionToStringIntegration,
  httpIntegration,
  initWithoutDefaultIntegrations,
  linkedErrorsIntegration,
  type NodeOptions,
  nativeNodeFetchIntegration,
  nodeContextIntegration,
  onUncaughtExceptionIntegration,
  processSessionIntegration,
  setTag,
  setUser,
  systemErrorIntegration,
  workerThreadsIntegration,
} from '@sentry/node'

export { captureMessage, setTag, setUser }

// Unhandled rejections are logged by the host, and the shell tells of the browser's deaths.
export const init = (options: NodeOptions) =>
  initWithoutDefaultIntegrations({
    ...options,
    integrations: [
      eventFiltersIntegration(),
      functionToStringIntegration(),
      linkedErrorsIntegration(),
      dedupeIntegration(),
      systemErrorIntegration(),
      consoleIntegration(),
      httpIntegration(),
      nativeNodeFetchIntegration(),
      onUncaughtExceptionIntegration(),
      contextLinesIntegration(),
      nodeContextIntegration(),
      workerThreadsIntegration(),
      processSessionIntegration(),
    ],
  })
