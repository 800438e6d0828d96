import type { PageBuildConfig } from '../../bridge/build-config'

/** Set by the script the host puts before the page's code, or replaced by the web build. */
declare const __TESK_BUILD__: Partial<PageBuildConfig> | undefined

// Unit tests have neither, and then the name does not exist at all.
const given = typeof __TESK_BUILD__ === 'undefined' ? {} : __TESK_BUILD__

export const buildConfig: PageBuildConfig = {
  apiBaseUrl: (given.apiBaseUrl ?? '').replace(/\/+$/, ''),
  releaseChannel: given.releaseChannel === 'dev' ? 'dev' : 'prod',
  crashReportDsn: given.crashReportDsn ?? '',
  crashReportEnvironment: given.crashReportEnvironment ?? '',
  docsUrl: given.docsUrl ?? '',
  chatInviteUrl: given.chatInviteUrl ?? '',
  worldImageryUrl: (given.worldImageryUrl ?? '').replace(/\/+$/, ''),
}
