/** Whether the hostname always resolves to the local machine. */
export function isLoopbackHost(hostname: string): boolean {
  const host = hostname.toLowerCase()
  return (
    host === 'localhost' ||
    host.endsWith('.localhost') ||
    ['::1', '[::1]', '0:0:0:0:0:0:0:1'].includes(host) ||
    /^127(?:\.\d{1,3}){3}$/.test(host)
  )
}
