/** What the web app tells of a browser and of where its visitor came from. */

import { isUuidText } from '../../../course/sources/document/uuid-text'
import { keepText, keptText } from '../kept-text'

const installKey = 'teskgolf-telemetry-install'

/**
 * Anything stored that isn't a UUID is replaced by a new id, which is kept for later calls.
 */
export function getInstallId(): string {
  const stored = keptText(installKey)
  if (isUuidText(stored)) return stored
  const fresh = crypto.randomUUID()
  keepText(installKey, fresh)
  return fresh
}

/**
 * The order matters: Edge and Opera also name Chrome, and Chrome also names Safari. Each pattern's
 * group takes the major version, so `Firefox/128.0` gives 128.
 */
const browsers: [RegExp, string][] = [
  [/Edg\/(\d+)/, 'Edge'],
  [/OPR\/(\d+)/, 'Opera'],
  [/Firefox\/(\d+)/, 'Firefox'],
  [/Chrome\/(\d+)/, 'Chrome'],
  [/Version\/(\d+).*Safari/, 'Safari'],
]

// The first that fits counts: an iPhone also names Mac OS X, and Android names Linux.
const systems: [RegExp, string][] = [
  [/Windows/, 'Windows'],
  [/iPhone|iPad/, 'iOS'],
  [/Mac OS X/, 'macOS'],
  [/Android/, 'Android'],
  [/Linux/, 'Linux'],
]

/**
 * An unknown browser is `Other`, without a version; an unknown system is left out along with its
 * slash.
 */
export function browserLabel(userAgent = navigator.userAgent): string {
  const browser = browsers.find(([pattern]) => pattern.test(userAgent))
  const version = browser?.[0].exec(userAgent)?.[1]
  const name = browser ? `${browser[1]} ${version}` : 'Other'
  const system = systems.find(([pattern]) => pattern.test(userAgent))
  return (system ? `${name} / ${system[1]}` : name).slice(0, 64)
}

export type Attribution = Partial<
  Record<'utmSource' | 'utmMedium' | 'utmCampaign' | 'utmContent' | 'referrerHost', string>
>

export function readAttribution(query: string, referrer: string, ownHost: string): Attribution {
  const parameters = new URLSearchParams(query)
  // A parameter that is absent gives undefined, and one given twice counts with its first value.
  const read = (name: string, length: number) =>
    parameters.get(name)?.trim().toLowerCase().slice(0, length)
  const found = {
    utmSource: read('utm_source', 64),
    utmMedium: read('utm_medium', 64),
    utmCampaign: read('utm_campaign', 128),
    utmContent: read('utm_content', 128),
    referrerHost: referrerHostOf(referrer, ownHost),
  }
  // Drops what is undefined or empty, so a key that is present has text.
  return Object.fromEntries(Object.entries(found).filter(([, value]) => value))
}

function referrerHostOf(referrer: string, ownHost: string): string | undefined {
  // The referrer is empty on a direct visit, and `new URL` would throw on that.
  if (!URL.canParse(referrer)) return undefined
  const host = new URL(referrer).hostname.toLowerCase()
  // Turns away an empty host, as in `file:` addresses, and IPv6 hosts with their brackets and
  // colons.
  if (!/^[a-z0-9.-]{1,255}$/.test(host)) return undefined
  const withoutWww = (name: string) => name.toLowerCase().replace(/^www\./, '')
  const isOwn = `.${withoutWww(host)}`.endsWith(`.${withoutWww(ownHost)}`)
  return isOwn ? undefined : host
}
