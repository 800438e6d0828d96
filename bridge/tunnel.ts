const tunnelDomains = ['ngrok.io', 'ngrok.app', 'ngrok.dev', 'ngrok-free.app', 'ngrok-free.dev']

/** Whether an API address leads through the tunnel that developers share their server by. */
export function isTunnelAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { hostname, protocol } = new URL(address)
  return /^https?:$/.test(protocol) && tunnelDomains.some(domain => hostname.endsWith(`.${domain}`))
}

/** Without it the tunnel answers with a warning page for people. */
export const tunnelHeaders = { 'ngrok-skip-browser-warning': '1' }
