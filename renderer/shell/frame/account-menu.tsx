/*
 * Shows the account menu: rows that open pages of the website and one that signs out. A page row
 * closes the menu only once the page has been opened; on failure the menu stays and the error goes
 * to onFailure, if given. Signing out runs through useSignOut, which receives onClose too.
 */
import { useMutation } from '@tanstack/react-query'
import { Globe, LogOut, type LucideIcon, Mail, Settings, UserPlus } from 'lucide-react'
import type { RefObject } from 'react'
import { MenuRow } from '../../ui/menu-row'
import { Popover } from '../../ui/popover'
import { desktopClient } from '../desktop-client/desktop-client'
import { useSignOut } from './sign-out'

interface AccountMenuProps {
  opener: RefObject<HTMLElement | null>
  onClose: () => void
  onFailure: (error: unknown) => void
}

export function AccountMenu({ opener, onClose, onFailure }: AccountMenuProps) {
  // While this mutation is pending its row is disabled, so a second click cannot sign out twice.
  const signOut = useSignOut(onClose)
  return (
    <Popover
      opener={opener}
      onClose={onClose}
      label="账号菜单"
      role="menu"
      placement={{ side: 'above', align: 'start' }}
      width={240}
    >
      <WebPageRow icon={Settings} path="/settings" onDone={onClose}>
        设置
      </WebPageRow>
      <hr />
      <WebPageRow icon={Globe} path="/" onDone={onClose} onFailure={onFailure}>
        官方网站
      </WebPageRow>
      <WebPageRow icon={Mail} path="/contact" onDone={onClose} onFailure={onFailure}>
        联系我们
      </WebPageRow>
      <WebPageRow icon={UserPlus} path="/invite" onDone={onClose} onFailure={onFailure}>
        邀请注册
      </WebPageRow>
      <hr />
      <MenuRow icon={LogOut} disabled={signOut.isPending} onClick={() => signOut.mutate()}>
        退出登录
      </MenuRow>
    </Popover>
  )
}

interface WebPageRowProps {
  icon: LucideIcon
  path: string
  children: string
  onDone: () => void
  /**
   * Without it, a failed attempt just enables the row again.
   */
  onFailure?: (error: unknown) => void
}

/**
 * Each row has a mutation of its own, so a pending call disables that row and leaves the others
 * usable.
 */
function WebPageRow({ icon, path, children, onDone, onFailure }: WebPageRowProps) {
  const open = useMutation({
    mutationFn: () => desktopClient.auth.openWebPath(path),
    onSuccess: onDone,
    onError: onFailure,
  })
  return (
    <MenuRow icon={icon} disabled={open.isPending} onClick={() => open.mutate()}>
      {children}
    </MenuRow>
  )
}
