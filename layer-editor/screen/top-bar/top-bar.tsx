/*
 * Lays out the editor's top bar: the way back to the workspace, the breadcrumb, the save status
 * and, if someone is signed in, the user. The brand and the first crumb share one handler, which
 * goes through `guardedNavigate` instead of calling the island's navigation callback directly.
 */
import { BrandLockup } from '../../../renderer/images/brand/brand-lockup'
import { Avatar } from '../../../renderer/ui/avatar'
import { guardedNavigate } from '../../island/sync/guarded-navigate'
import { useIsland } from '../island-context'
import { Breadcrumb } from './breadcrumb'
import { SaveStatus } from './save-status'
import './top-bar.css'

/**
 * Also names the avatar of a user whose display name is blank: '  ' trims to an empty string,
 * which falls through to this.
 */
const BRAND_NAME = '欧凡'

/** Fills the window's title strip. */
export function TopBar() {
  const island = useIsland()
  const { currentUser } = island
  const openWorkspace = () => guardedNavigate(island, island.onNavigateWorkspace)
  return (
    <header className="layer-top-bar">
      <button
        type="button"
        className="layer-top-bar-brand"
        title="回到我的工作台"
        aria-label="回到我的工作台"
        onClick={openWorkspace}
      >
        <BrandLockup />
      </button>
      <button type="button" className="layer-crumb" title="回到工作空间" onClick={openWorkspace}>
        工作空间
      </button>
      <span aria-hidden>/</span>
      <Breadcrumb />
      <SaveStatus />
      {currentUser && (
        <span className="layer-top-bar-user" title={currentUser.displayName}>
          <Avatar
            src={currentUser.avatarUrl ?? undefined}
            name={currentUser.displayName.trim() || BRAND_NAME}
            size={24}
          />
          <span className="layer-editor-ellipsis">{currentUser.displayName}</span>
        </span>
      )}
    </header>
  )
}
