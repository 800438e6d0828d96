/** What the build fixed for the page. Vite replaces `__TESK_BUILD__` by the values. */
export type PageBuildConfig = {
  apiBaseUrl: string
  releaseChannel: 'prod' | 'dev'
  crashReportDsn: string
  crashReportEnvironment: string
  docsUrl: string
  chatInviteUrl: string
}

declare const __TESK_BUILD__: Partial<PageBuildConfig> | undefined

// Unit tests run without vite's replacement, where the name does not exist at all.
const given = typeof __TESK_BUILD__ === 'undefined' ? {} : __TESK_BUILD__

export const buildConfig: PageBuildConfig = {
  apiBaseUrl: (given.apiBaseUrl ?? '').replace(/\/+$/, ''),
  releaseChannel: given.releaseChannel === 'dev' ? 'dev' : 'prod',
  crashReportDsn: given.crashReportDsn ?? '',
  crashReportEnvironment: given.crashReportEnvironment ?? '',
  docsUrl: given.docsUrl ?? '',
  chatInviteUrl: given.chatInviteUrl ?? '',
}
