import { desktopClient } from '../../api/client/desktop-client'

/** Opens the service's recharge page in the system browser. */
export function openRecharge(): void {
  void desktopClient.auth.openWebPath('/billing/recharge')
}
