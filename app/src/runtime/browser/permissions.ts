import type { DevtoolsSession } from './devtools-connection'

/** Permissions that pages can request. The browser denies any that are not granted in advance. */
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
  isAllowed: (permission: string) => boolean,
): Promise<void> {
  const grant = (name: string, origin?: string) =>
    browser.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
  await Promise.all([
    // The layer editor offers the fonts of this machine.
    grant('local-fonts', applicationOrigin),
    ...REQUESTABLE.filter(isAllowed).map((name) => grant(name)),
  ])
}
