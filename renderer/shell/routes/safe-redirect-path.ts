/** Where to go after the sign-in: a path of this application and nothing else. */
export function safeRedirectPath(value: string | null | undefined): string {
  return value?.startsWith('/') && !/^\/[/\\]/.test(value) ? value : '/index'
}
