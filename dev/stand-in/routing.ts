/** Finds the answer to a request in tables of routes such as 'GET /api/courses/:id'. */

import type { State } from './state'
import type { Account } from './world/accounts'

export type Call = {
  state: State
  params: Record<string, string>
  query: URLSearchParams
  // Request bodies are whatever a client sends; each route reads what it needs.
  // biome-ignore lint/suspicious/noExplicitAny: as said
  body: any
  header(name: string): string | undefined
  /** Where this server is reached. */
  address: string
  /** Tells everyone who follows the course that something of it was built. */
  announceBuild(courseId: string): void
}
export type SignedInCall = Call & { account: Account }

/** The result is the JSON body; none means status 204. */
export type Routes<C = SignedInCall> = Record<string, (call: C) => unknown>

/** Routes by who may call them. */
export type RouteGroup = {
  everyone?: Routes<Call & { account: Account | null }>
  signedIn?: Routes
  admin?: Routes
}

type Access = keyof RouteGroup
type Route = { access: Access; parts: string[]; answer: (call: SignedInCall) => unknown }
export type Match = Omit<Route, 'parts'> & { params: Record<string, string> }

export function createRouter(groups: RouteGroup[]) {
  const routes: Route[] = groups.flatMap(group =>
    (['everyone', 'signedIn', 'admin'] as const).flatMap(access =>
      Object.entries((group[access] ?? {}) as Routes).map(([pattern, answer]) => ({
        access,
        answer,
        parts: pattern.split(/[ /]+/),
      })),
    ),
  )
  const countParams = (route: Route) => route.parts.filter(part => part.startsWith(':')).length
  // '/regions/here' must win over '/regions/:country'.
  routes.sort((a, b) => countParams(a) - countParams(b))

  return (method: string, path: string): Match | null => {
    const given = [method, ...path.split('/').slice(1)]
    for (const { parts, access, answer } of routes) {
      const params = matchParts(parts, given)
      if (params) return { access, answer, params }
    }
    return null
  }
}

function matchParts(parts: string[], given: string[]): Record<string, string> | null {
  if (parts.length !== given.length) return null
  const params: Record<string, string> = {}
  for (const [index, part] of parts.entries()) {
    const value = given[index]!
    if (part.startsWith(':') && value) params[part.slice(1)] = decodeURIComponent(value)
    else if (part !== value) return null
  }
  return params
}
