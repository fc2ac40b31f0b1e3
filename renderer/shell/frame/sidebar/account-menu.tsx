/*
 * Offers links to the website and the sign-out in a popover anchored to `opener`. Choosing a link
 * starts a mutation that asks the desktop client to open the path; success closes the menu, and
 * failure leaves it open and is passed to onError where the row has one. Sign-out is a separate
 * mutation from useSignOut.
 */
import { useMutation } from '@tanstack/react-query'
import { Globe, LogOut, type LucideIcon, Mail, Settings, UserPlus } from 'lucide-react'
import type { RefObject } from 'react'
import { desktopClient } from '../../../api/client/desktop-client'
import { MenuItem } from '../../../ui/menu-item'
import { Popover } from '../../../ui/overlays/popover'
import { useSignOut } from './use-sign-out'

interface AccountMenuProps {
  opener: RefObject<HTMLElement | null>
  onClose: () => void
  onError: (error: unknown) => void
}

export function AccountMenu({ opener, onClose, onError }: AccountMenuProps) {
  // The menu hands over onClose and leaves it to the hook when to call it; the click itself closes
  // nothing.
  const signOut = useSignOut(onClose)
  return (
    <Popover
      opener={opener}
      onClose={onClose}
      label="账号菜单"
      role="menu"
      placement="top-start"
      width={240}
    >
      <WebPageRow icon={Settings} path="/settings" onDone={onClose}>
        设置
      </WebPageRow>
      <hr />
      <WebPageRow icon={Globe} path="/" onDone={onClose} onError={onError}>
        官方网站
      </WebPageRow>
      <WebPageRow icon={Mail} path="/contact" onDone={onClose} onError={onError}>
        联系我们
      </WebPageRow>
      <WebPageRow icon={UserPlus} path="/invite" onDone={onClose} onError={onError}>
        邀请注册
      </WebPageRow>
      <hr />
      <MenuItem icon={LogOut} disabled={signOut.isPending} onClick={() => signOut.mutate()}>
        退出登录
      </MenuItem>
    </Popover>
  )
}

interface WebPageRowProps {
  icon: LucideIcon
  path: string
  children: string
  onDone: () => void
  /**
   * A row may leave this out; its failure then shows only in the row becoming usable again.
   */
  onError?: (error: unknown) => void
}

function WebPageRow({ icon, path, children, onDone, onError }: WebPageRowProps) {
  // The mutation belongs to one row, so its pending state blocks a second click there without
  // disabling the rest.
  const open = useMutation({
    mutationFn: () => desktopClient.auth.openWebPath(path),
    onSuccess: onDone,
    onError: onError,
  })
  return (
    <MenuItem icon={icon} disabled={open.isPending} onClick={() => open.mutate()}>
      {children}
    </MenuItem>
  )
}
