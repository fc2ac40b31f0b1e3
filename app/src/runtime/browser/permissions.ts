import type { DevtoolsSession } from './devtools-connection'

/** What pages may ask for, in the browser's words; it refuses every request not granted before. */
const REQUESTABLE = [
  'camera',
  'clipboard-read',
  'geolocation',
  'idle-detection',
  'microphone',
  'midi',
  'notifications',
  'storage-access',
  'window-management',
]

export async function grantPermissions(
  browser: DevtoolsSession,
  applicationOrigin: string,
  answer: (permission: string) => boolean,
): Promise<void> {
  const grant = (name: string, origin?: string) =>
    browser.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
  await Promise.all([
    // The layer editor offers the fonts of this machine.
    grant('local-fonts', applicationOrigin),
    ...REQUESTABLE.filter(answer).map((name) => grant(name)),
  ])
}
