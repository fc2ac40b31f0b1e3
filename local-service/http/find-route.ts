import type { Route } from './route'

export interface FoundRoute {
  route: Route
  params: Record<string, string>
}

/** The first route that matches the method and path. */
export function findRoute(
  routes: readonly Route[],
  method: string,
  path: string,
): FoundRoute | undefined {
  for (const route of routes) {
    const params = route.method === method && matchPath(route.pattern, path)
    if (params) return { route, params }
  }
  return undefined
}

/** The values of the pattern's ":name" segments, or undefined if the path does not match. */
export function matchPath(pattern: string, path: string): Record<string, string> | undefined {
  const expected = pattern.split('/')
  const segments = path.split('/')
  if (expected.length !== segments.length) return undefined
  const params: Record<string, string> = {}
  for (const [index, part] of expected.entries()) {
    const segment = segments[index]!
    if (part.startsWith(':')) {
      const value = decodeSegment(segment)
      if (!value) return undefined
      params[part.slice(1)] = value
    } else if (part !== segment) {
      return undefined
    }
  }
  return params
}

function decodeSegment(segment: string): string | undefined {
  try {
    return decodeURIComponent(segment)
  } catch {
    return undefined
  }
}
