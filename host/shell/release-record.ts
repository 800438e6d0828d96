import { createPublicKey, verify } from 'node:crypto'
import type { ReleaseChannel } from '../../bridge/build-config'
import { isFileNameComponent } from '../files/file-name-component'

/** One released launcher, as `npm run package` describes it for the update feed. */
export interface Release {
  version: string
  /** System and processor, such as "linux-x64". */
  target: string
  channel: ReleaseChannel
  /** The archive's name, beside the record. */
  archive: string
  size: number
  sha256: string
}

export const releaseTarget = `${process.platform}-${process.arch}`

export const releaseRecordName = (channel: ReleaseChannel) =>
  `launcher-${channel}-${releaseTarget}.json`

export const versionForm = /^\d+\.\d+\.\d+(-[0-9A-Za-z.]+)?$/

/** Trusts nothing of a record before its signature holds. */
export function readReleaseRecord(
  text: string,
  publicKey: string,
  channel: ReleaseChannel,
): Release {
  const record = JSON.parse(text) as { release?: unknown; signature?: unknown }
  const { release: signed, signature } = record
  const key = createPublicKey({
    key: Buffer.from(publicKey, 'base64'),
    format: 'der',
    type: 'spki',
  })
  const genuine =
    typeof signed === 'string' &&
    typeof signature === 'string' &&
    verify(null, Buffer.from(signed), key, Buffer.from(signature, 'base64'))
  if (!genuine) throw new Error('The launcher update is not signed by its maker: refused.')

  const release = JSON.parse(signed) as Release
  const usable =
    versionForm.test(release.version) &&
    isFileNameComponent(release.archive) &&
    Number.isSafeInteger(release.size) &&
    /^[0-9a-f]{64}$/.test(release.sha256)
  if (!usable)
    throw new Error('The launcher update is described in a way this version cannot read.')
  // A genuine record of another build must not be offered in this one's place.
  if (release.target !== releaseTarget || release.channel !== channel) {
    throw new Error(`The update feed offers a launcher for ${release.target} (${release.channel}).`)
  }
  return release
}

export function isNewerVersion(version: string, than: string): boolean {
  const [core = '', early] = version.split(/-(.*)/s)
  const [otherCore = '', otherEarly] = than.split(/-(.*)/s)
  const order = core.localeCompare(otherCore, 'en', { numeric: true })
  if (order !== 0) return order > 0
  // 2.0.0-dev.3 comes before 2.0.0.
  if (early === undefined || otherEarly === undefined) return !early && otherEarly !== undefined
  return early.localeCompare(otherEarly, 'en', { numeric: true }) > 0
}
