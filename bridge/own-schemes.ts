/**
 * The host answers addresses with schemes of its own. A browser won't fetch those, so pages ask for the same
 * address in a form that it accepts.
 */
export function fetchableAddress(address: string): string {
  return address.replace(/^(pack-tile|swing-clip):\/\//, 'https://$1.localhost/')
}

/** The address as the host's handler knows it; the inverse of `fetchableAddress`. */
export function ownSchemeAddress(scheme: string, pathAndQuery: string): string {
  return `${scheme}://${pathAndQuery.replace(/^\//, '')}`
}
