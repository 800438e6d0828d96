/**
 * Rewrites an address with one of the host's own schemes for pages: a browser fetches only schemes that it knows.
 */
export function fetchableAddress(address: string): string {
  return address.replace(/^(pack-tile|swing-clip):\/\//, 'https://$1.localhost/')
}

/** The address as the host's handler knows it; the inverse of `fetchableAddress`. */
export function ownSchemeAddress(scheme: string, pathAndQuery: string): string {
  return `${scheme}://${pathAndQuery.replace(/^\//, '')}`
}
