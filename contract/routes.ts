const LOCAL_ROUTES = ['/index', '/discover', '/models', '/agent', '/home/tools/layer-editor']
const LAYER_EDITOR_ROUTE = /^\/agent\/layer-editor\/(?:project\/)?[A-Za-z0-9_-]+$/

/** Whether the path is a page behind the sign-in gate: a place to return to after sign-in or an update. */
export function isSignedInRoute(path: string): boolean {
  return LOCAL_ROUTES.includes(path) || LAYER_EDITOR_ROUTE.test(path)
}

/** Whether the path is answered with the application's index page. */
export function isClientRoute(path: string): boolean {
  return path === '/' || path === '/login' || isSignedInRoute(path)
}
