import type { ReleaseChannel } from '../../bridge/build-config'

/** Who this build is: fixed before anything else runs, since the data folder hangs on it. */
export interface AppIdentity {
  name: string
  version: string
  packaged: boolean
  /** Named development builds run side by side; absent in packaged builds. */
  agentName: string | undefined
  /** An unpackaged build that works with the production data. */
  localProdProfile: boolean
}

export function readAppIdentity(options: {
  packaged: boolean
  version: string
  releaseChannel: ReleaseChannel
  environment: Record<string, string | undefined>
}): AppIdentity {
  const { packaged, version, releaseChannel, environment } = options
  const agentName = packaged ? undefined : environment.AGENT_NAME?.trim() || undefined
  const localProdProfile = !packaged && environment.TESKGOLF_LAUNCHER_PROFILE?.trim() === 'prod'
  const suffix = packaged
    ? releaseChannel === 'dev'
      ? '-dev'
      : ''
    : agentName
      ? `-${agentName}`
      : localProdProfile
        ? '-local-prod'
        : '-local'
  return {
    name: `tesk-golf-launcher${suffix}`,
    version,
    packaged,
    agentName,
    localProdProfile,
  }
}
