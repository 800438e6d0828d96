/** Which page is shown, told without the ids of courses, rounds and players. */

// Ids of every kind: numbers, UUIDs, hashes and keys.
const idSegment = /^(\d+|[0-9a-f]{16,}|[\w-]{24,})$/

export function normaliseRoute(path: string): string {
  const segments = (path.split(/[?#]/, 1)[0] || '/').split('/')
  const folded = segments.map(part => (idSegment.test(part) ? ':id' : part))
  return folded.join('/').slice(0, 256) || '/'
}

/** The desktop window may keep its address in the hash; the web app never does. */
function currentRoutePath(isDesktop: boolean): string {
  const { hash, pathname } = window.location
  return isDesktop && hash.startsWith('#/') ? hash.slice(1) : pathname
}

/** The route last reported, shared by all that is sent from this page. */
export let lastReportedRoute = ''

/** The route now shown, or null when it was the last one reported, too. */
export function takeNewRoute(isDesktop: boolean): string | null {
  const route = normaliseRoute(currentRoutePath(isDesktop))
  if (route === lastReportedRoute) return null
  lastReportedRoute = route
  return route
}

export function watchRouteChanges(onChange: () => void): void {
  for (const name of ['pushState', 'replaceState'] as const) {
    const original = history[name]
    history[name] = function (this: History, ...args) {
      original.apply(this, args)
      queueMicrotask(onChange)
    }
  }
  window.addEventListener('popstate', onChange)
  window.addEventListener('hashchange', onChange)
}
