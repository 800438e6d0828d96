export type ReleaseChannel = 'prod' | 'dev'

/** The settings of a build that pages may see. */
export interface PageBuildConfig {
  /** Without a trailing slash; empty when not configured. */
  apiBaseUrl: string
  releaseChannel: ReleaseChannel
  crashReportDsn: string
  crashReportEnvironment: string
  /** The editor project's documentation. */
  docsUrl: string
  chatInviteUrl: string
  /** Where aerial pictures of the whole world come from, without a trailing slash. */
  worldImageryUrl: string
}

/** The host's build settings; the log-ingest token never leaves it. */
export interface HostBuildConfig extends PageBuildConfig {
  /** Base address of the service that takes the shipped log. */
  logIngestUrl: string
  logIngestToken: string
  logIngestDataset: string
  gameFeedUrl: string
  /** A feed address of earlier releases; where stored, it is dropped. */
  retiredGameFeedUrl: string
  /** Where released launcher updates are found. */
  updateFeedUrl: string
  /** Ed25519 public key (SPKI, base64) that launcher updates are signed for. */
  updatePublicKey: string
  /**
   * A folder with other builds of the package manager that installs the terrain tools; after
   * a "#" the SHA-256 of its file. Empty takes the published ones.
   */
  packageManagerUrl: string
}

/** Build settings come from these environment variables when the program is built or run from source. */
const variables: Record<keyof HostBuildConfig, string> = {
  apiBaseUrl: 'TESKGOLF_API_URL',
  releaseChannel: 'TESKGOLF_CHANNEL',
  crashReportDsn: 'TESKGOLF_CRASH_DSN',
  crashReportEnvironment: 'TESKGOLF_CRASH_ENVIRONMENT',
  docsUrl: 'TESKGOLF_DOCS_URL',
  chatInviteUrl: 'TESKGOLF_CHAT_URL',
  worldImageryUrl: 'TESKGOLF_IMAGERY_URL',
  logIngestUrl: 'TESKGOLF_LOG_URL',
  logIngestToken: 'TESKGOLF_LOG_TOKEN',
  logIngestDataset: 'TESKGOLF_LOG_DATASET',
  gameFeedUrl: 'TESKGOLF_FEED_URL',
  retiredGameFeedUrl: 'TESKGOLF_RETIRED_FEED_URL',
  updateFeedUrl: 'TESKGOLF_UPDATE_URL',
  updatePublicKey: 'TESKGOLF_UPDATE_KEY',
  packageManagerUrl: 'TESKGOLF_PACKAGE_MANAGER_URL',
}

const publicImagery = 'https://services.arcgisonline.com'

type Environment = Record<string, string | undefined>

export function readBuildConfig(environment: Environment): HostBuildConfig {
  const read = (key: keyof HostBuildConfig) => environment[variables[key]]?.trim() ?? ''
  return {
    apiBaseUrl: read('apiBaseUrl').replace(/\/+$/, ''),
    releaseChannel: read('releaseChannel').toLowerCase() === 'dev' ? 'dev' : 'prod',
    crashReportDsn: read('crashReportDsn'),
    crashReportEnvironment: read('crashReportEnvironment'),
    docsUrl: read('docsUrl'),
    chatInviteUrl: read('chatInviteUrl'),
    worldImageryUrl: (read('worldImageryUrl') || publicImagery).replace(/\/+$/, ''),
    logIngestUrl: read('logIngestUrl').replace(/\/+$/, ''),
    logIngestToken: read('logIngestToken'),
    logIngestDataset: read('logIngestDataset'),
    gameFeedUrl: read('gameFeedUrl').replace(/\/+$/, ''),
    retiredGameFeedUrl: read('retiredGameFeedUrl').replace(/\/+$/, ''),
    updateFeedUrl: read('updateFeedUrl').replace(/\/+$/, ''),
    updatePublicKey: read('updatePublicKey'),
    packageManagerUrl: read('packageManagerUrl'),
  }
}

/** What a page gets: each field named, so that a new secret stays out by itself. */
function pageBuildConfig(config: HostBuildConfig): PageBuildConfig {
  return {
    apiBaseUrl: config.apiBaseUrl,
    releaseChannel: config.releaseChannel,
    crashReportDsn: config.crashReportDsn,
    crashReportEnvironment: config.crashReportEnvironment,
    docsUrl: config.docsUrl,
    chatInviteUrl: config.chatInviteUrl,
    worldImageryUrl: config.worldImageryUrl,
  }
}

/** The script that tells a page its build settings; it runs before the page's own code. */
export function buildConfigScript(config: HostBuildConfig): string {
  // "<" is escaped so that no value can end a script element.
  const json = JSON.stringify(pageBuildConfig(config)).replaceAll('<', '\\u003c')
  return `globalThis.__TESK_BUILD__ = ${json}`
}
