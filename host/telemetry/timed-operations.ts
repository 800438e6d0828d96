/*
 * Wraps request handlers so that each call of a listed operation reports its name, duration and
 * outcome. The outcome is judged from the fields of the result, or is "error" when the handler
 * throws; the caller still gets the same result or the same error.
 */
import type { RequestName } from '../../bridge/operations'
import type { HandlerWrap } from '../handlers'

/** The operations whose calls are reported, with how long they took. */
const timedOperations: ReadonlySet<RequestName> = new Set<RequestName>([
  'setInstallLocation',
  'syncProject',
  'launchPlotwright',
  'checkAppUpdate',
  'quitAndInstallApp',
  'publishExport',
  'installExportToGame',
  'uninstallTestCourse',
  'runTerrain',
  'importTerrainSources',
  'provisionTerrainEnv',
  'launchCourse',
  'deleteCourseVersion',
  'duplicateCourseVersion',
  'exportCourseViaUe5',
  'migrateExistingCourse',
  'syncGame',
  'launchGame',
  'stageRuntimeCourse',
  'recookRun',
  'runCrownExtract',
])

export function operationOutcome(result: unknown): 'ok' | 'failed' | 'cancelled' {
  // Without an object there is no field that could tell of a failure, so undefined counts as ok.
  if (typeof result !== 'object' || result === null) return 'ok'
  const { cancelled, ok, success, launched, error } = result as Record<string, unknown>
  if (cancelled === true) return 'cancelled'
  const refused = ok === false || success === false || launched === false
  // A filled error text means failure even beside ok: true.
  return refused || (typeof error === 'string' && error !== '') ? 'failed' : 'ok'
}

export interface OperationEvent {
  name: string
  target: string
  value: number
}

export function wrapTimedOperations(report: (event: OperationEvent) => void): HandlerWrap {
  return (name, handler) => {
    // Other handlers are returned as they are, without the promise that the wrapper below adds.
    if (!timedOperations.has(name)) return handler
    return async (...args) => {
      const started = performance.now()
      const reportEnd = (target: string) =>
        report({
          name: `launcher.${name}`,
          value: Math.round(performance.now() - started),
          target,
        })
      try {
        const result = await handler(...args)
        reportEnd(operationOutcome(result))
        return result
      } catch (error) {
        reportEnd('error')
        throw error
      }
    }
  }
}
