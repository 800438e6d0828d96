export interface PolicyNeeds {
  for: 'page' | 'worker'
  /** The pages' origin. Their `'self'` would be the host's server, which answers in its name. */
  own: string
  /** Where requests, pictures and clips may go outside the launcher. */
  outside: readonly string[]
  bridge: string
  /** The pages come from a development server, which puts scripts of its own into them. */
  liveReload: boolean
}

/**
 * What the browser lets the launcher's pages load. Scripts come from the launcher alone, so a
 * text from a server that turns out to be markup runs nothing.
 */
export function contentPolicy(needs: PolicyNeeds): string {
  const { own, outside, bridge, liveReload } = needs
  const scripts = [own, "'wasm-unsafe-eval'"]
  // The codecs for models write their own glue code. No page can put other code into a worker.
  if (needs.for === 'worker') scripts.push("'unsafe-eval'")
  if (liveReload) scripts.push("'unsafe-inline'")
  const inside = [own, 'blob:', 'data:']
  const content = [...inside, ...outside]
  // Workers take strangers' files apart: whatever one makes them do, it reaches nobody.
  const reached = needs.for === 'worker' ? inside : [...content, bridge]
  const directives = {
    'default-src': [own],
    'script-src': scripts,
    'worker-src': [own, 'blob:'],
    'style-src': [own, "'unsafe-inline'"],
    'font-src': [own, 'data:'],
    'img-src': content,
    'media-src': content,
    'connect-src': liveReload ? [...reached, 'ws://127.0.0.1:*'] : reached,
    'object-src': ["'none'"],
    'base-uri': [own],
    'frame-ancestors': ["'none'"],
    // Nor has it the launcher's origin, where the logins are stored.
    ...(needs.for === 'worker' && { sandbox: ['allow-scripts'] }),
  }
  return Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}
