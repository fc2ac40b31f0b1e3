/*
 * Arranges the sidebar and the page's content around one piece of state, `collapsed`. It hides the
 * sidebar, sets a class on the shell and decides whether the restore button appears. The toggle
 * from onToggleSidebar flips it, while the restore button can only set it back to false.
 */
import { PanelLeftOpen } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { desktopClient } from '../../api/client/desktop-client'
import { IconButton } from '../../ui/icon-button'
import { DesktopSidebar } from './sidebar/desktop-sidebar'
import './window.css'
import './window-frame.css'
import { onToggleSidebar } from './toggle-sidebar'

interface DesktopWindowFrameProps {
  children: ReactNode
  mainClassName?: string
  showMainDragRegion?: boolean
  /** The page renders its own button for restoring the sidebar. */
  inlineSidebarRestore?: boolean
}

/** The layout of every signed-in page: sidebar, title bar and main area. */
export function DesktopWindowFrame({
  children,
  mainClassName = '',
  showMainDragRegion = true,
  inlineSidebarRestore = false,
}: DesktopWindowFrameProps) {
  const [collapsed, setCollapsed] = useState(false)
  // The updater function gets the current value, so one registration on mount is enough. What
  // onToggleSidebar returns serves as the effect's cleanup.
  useEffect(() => onToggleSidebar(() => setCollapsed((previous) => !previous)), [])
  useEffect(() => {
    // Cosmetic: on failure the window buttons just stay as they are.
    desktopClient.window.setTrafficLightVisible(true).catch(() => {})
  }, [])

  // A collapsed sidebar with inlineSidebarRestore set gives false, so there are not two restore
  // buttons.
  const showRestore = collapsed && !inlineSidebarRestore
  const classes = ['desktop-shell']
  // This is a substring test, so the class may stand anywhere in mainClassName, but a longer name
  // that contains it matches as well.
  if (mainClassName.includes('agent-desktop-main')) classes.push('agent-desktop-shell')
  if (collapsed) classes.push('sidebar-collapsed')

  return (
    <div className={classes.join(' ')} data-restore={showRestore}>
      <div className="windows-title-bar" aria-hidden />
      <DesktopSidebar hidden={collapsed} />
      {showMainDragRegion && <div className="window-drag-region" aria-hidden />}
      {showRestore && (
        <IconButton
          className="sidebar-restore"
          size="small"
          icon={PanelLeftOpen}
          label="显示侧边栏"
          onClick={() => setCollapsed(false)}
        />
      )}
      <main className={`desktop-main ${mainClassName}`}>{children}</main>
    </div>
  )
}
