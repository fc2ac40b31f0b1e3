const LOCAL_ROUTES = ['/index', '/discover', '/models', '/agent', '/home/tools/layer-editor']
const LAYER_EDITOR_ROUTE = /^\/agent\/layer-editor\/(?:project\/)?[A-Za-z0-9_-]+$/

/** Whether the route requires sign-in, and so can be resumed after a sign-in or an update. */
export function isSignedInRoute(path: string): boolean {
  return LOCAL_ROUTES.includes(path) || LAYER_EDITOR_ROUTE.test(path)
}

/** Whether the path is served with the application's index.html. */
export function isClientRoute(path: string): boolean {
  return path === '/' || path === '/login' || isSignedInRoute(path)
}
