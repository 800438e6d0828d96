import { isTunnelAddress, tunnelHeaders } from '../../bridge/tunnel'
import type { DesktopShell } from '../shell/desktop-shell'

export function apiTunnelHeaderHook(shell: DesktopShell, apiBaseUrl: string): void {
  if (!isTunnelAddress(apiBaseUrl)) return
  shell.addRequestHeaders({
    host: new URL(apiBaseUrl).host,
    headers: tunnelHeaders,
  })
}

/** Named by the hash of their content, so what they hold never changes. */
const unchanging = [
  '/terrain-cache/terrain-packs/',
  '/terrain-cache/manifests/',
  '/terrain-cache/imagery-packs/',
  '/terrain-cache/imagery-manifests/',
]

export function installTerrainCacheHeaderHook(shell: DesktopShell): void {
  shell.addResponseHeaders({
    pathIncludes: '/terrain-cache/',
    rewrite({ url, status, headers }) {
      const { pathname } = new URL(url)
      const keeps =
        (status === 200 || status === 206) && unchanging.some(start => pathname.startsWith(start))
      if (!keeps) return headers
      return [
        ...headers.filter(([name]) => name.toLowerCase() !== 'cache-control'),
        ['Cache-Control', 'public, max-age=31536000, immutable'],
      ]
    },
  })
}
