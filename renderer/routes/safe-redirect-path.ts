/** The redirect target after sign-in, restricted to paths within this application. */
export function safeRedirectPath(value: string | null | undefined): string {
  return value?.startsWith('/') && !/^\/[/\\]/.test(value) ? value : '/index'
}
