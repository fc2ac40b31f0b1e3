/*
 * Renders the window's left sidebar: window controls with Back and Forward, fixed page links, the
 * project list, the account row and the update prompts. DesktopSidebar holds one toast slot and
 * one update subscription, and hands `showError` and `update` down, so failures from renaming, the
 * account menu and updating surface in the same place. The current path feeds the update hooks,
 * while Back and Forward run on the history shared through useSidebarHistory.
 */
import {
  ArrowLeft,
  ArrowRight,
  ChevronsUpDown,
  Compass,
  Layers,
  type LucideIcon,
  PanelLeftClose,
  SlidersHorizontal,
  SquarePen,
} from 'lucide-react'
import { useRef, useState } from 'react'
import { useMatch } from 'react-router'
import { errorMessageText } from '../../../api/client/error-message-text'
import { useCurrentUser } from '../../../api/queries/current-user'
import { useDesktopEnvironment } from '../../../api/queries/desktop-environment'
import { UserAvatar } from '../../../images/user-avatar'
import { Icon } from '../../../ui/icon'
import { IconButton } from '../../../ui/icon-button'
import { type ClientUpdate, useClientUpdate } from '../update/use-client-update'
import { usePrepareInstall } from '../update/use-prepare-install'
import { useLocationPath } from '../use-location-path'
import { AccountMenu } from './account-menu'
import { PageLink } from './page-link'
import { useSidebarHistory } from './sidebar-history-provider'
import { SidebarProjects } from './sidebar-projects'
import './sidebar.css'
import { InlineToast, type InlineToastInput } from '../toast'
import { toggleSidebar } from '../toggle-sidebar'
import { RequiredUpdate, UpdateButton } from '../update/update-prompt'
import { WindowDots } from '../window-dots'

export function DesktopSidebar({ hidden }: { hidden: boolean }) {
  // One slot for all errors, so a later one replaces the earlier. Just errors are stored here,
  // which InlineToast doesn't time out: they stay until the user closes them or a rename ends.
  const [toast, setToast] = useState<InlineToastInput | null>(null)
  const path = useLocationPath()
  const showError = (error: unknown) =>
    setToast({ kind: 'error', message: errorMessageText(error) })
  const closeToast = () => setToast(null)
  const update = useClientUpdate(path, showError)
  usePrepareInstall(path)

  // Hiding sets `inert`, which takes the sidebar out of focus and pointer reach without unmounting
  // it, so a rename draft and the update state survive.
  return (
    <aside className="desktop-sidebar" inert={hidden}>
      <SidebarStrip />
      <nav className="sidebar-new">
        <SidebarLink icon={SquarePen} to="/index" label="新建项目" />
      </nav>
      <div className="sidebar-scroll">
        <nav>
          <SidebarLink icon={Compass} to="/discover" label="发现设计师" />
          <SidebarLink icon={Layers} to="/home/tools/layer-editor" label="图层编辑" />
          <SidebarLink icon={SlidersHorizontal} to="/models" label="模型配置" />
        </nav>
        <SidebarProjects onError={showError} onRenameEnd={closeToast} />
      </div>
      <SidebarAccount update={update} onError={showError} />
      <InlineToast toast={toast} onClose={closeToast} />
      {update.state.required && update.state.targetVersion && <RequiredUpdate update={update} />}
    </aside>
  )
}

function SidebarStrip() {
  // This call also records the current path in the history, through an effect in the hook, so the
  // arrows depend on the strip being mounted.
  const history = useSidebarHistory()
  return (
    <div className="sidebar-strip">
      <WindowDots />
      <div className="sidebar-window-actions">
        <IconButton size="small" icon={PanelLeftClose} label="隐藏侧边栏" onClick={toggleSidebar} />
        <IconButton
          size="small"
          icon={ArrowLeft}
          label="返回"
          disabled={!history.canGoBack}
          onClick={history.goBack}
        />
        <IconButton
          size="small"
          icon={ArrowRight}
          label="前进"
          disabled={!history.canGoForward}
          onClick={history.goForward}
        />
      </div>
    </div>
  )
}

function SidebarLink({ icon, to, label }: { icon: LucideIcon; to: string; label: string }) {
  // `end: false` also matches deeper paths, at segment borders: /models/x marks the /models link
  // as current, /models-x does not.
  const match = useMatch({ path: to, end: false })
  return (
    <PageLink className="sidebar-link" to={to} current={match !== null}>
      <Icon of={icon} />
      {label}
    </PageLink>
  )
}

interface SidebarAccountProps {
  update: ClientUpdate
  onError: (error: unknown) => void
}

function SidebarAccount({ update, onError }: SidebarAccountProps) {
  const [menuOpen, setMenuOpen] = useState(false)
  const opener = useRef<HTMLButtonElement>(null)
  // `user` is undefined until the query answers, so the row reads 未登录 while loading too, and also
  // for an empty display name.
  const { data: user } = useCurrentUser()
  const { data: environment } = useDesktopEnvironment()

  // The update button sits beside the opener, because a button must not contain another button.
  // While an update is offered, it takes the place of the chevron.
  return (
    <div className="sidebar-account">
      <button
        ref={opener}
        type="button"
        aria-label="打开账号菜单"
        aria-haspopup="menu"
        aria-expanded={menuOpen}
        onClick={() => setMenuOpen(!menuOpen)}
      >
        <UserAvatar user={user} apiBaseUrl={environment?.apiBaseUrl} />
        <span className="sidebar-account-name">{user?.display_name || '未登录'}</span>
        {!update.offered && <Icon of={ChevronsUpDown} size="small" />}
      </button>
      {update.offered && <UpdateButton update={update} />}
      {menuOpen && (
        <AccountMenu opener={opener} onClose={() => setMenuOpen(false)} onError={onError} />
      )}
    </div>
  )
}
