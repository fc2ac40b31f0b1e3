import { PanelLeftOpen } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { IconButton } from '../../ui/icon-button'
import { desktopClient } from '../desktop-client/desktop-client'
import { DesktopSidebar } from './desktop-sidebar'
import './window.css'
import './window-frame.css'
import { onToggleSidebar } from './toggle-sidebar'

interface DesktopWindowFrameProps {
  children: ReactNode
  mainClassName?: string
  showMainDragRegion?: boolean
  /** The page offers its own button that brings the sidebar back. */
  inlineSidebarRestore?: boolean
}

/** The frame of every signed-in page: sidebar, window strip and the page's main area. */
export function DesktopWindowFrame({
  children,
  mainClassName = '',
  showMainDragRegion = true,
  inlineSidebarRestore = false,
}: DesktopWindowFrameProps) {
  const [collapsed, setCollapsed] = useState(false)
  useEffect(() => onToggleSidebar(() => setCollapsed((before) => !before)), [])
  useEffect(() => {
    // The window buttons stay as they are when the host cannot change them.
    desktopClient.window.setTrafficLightVisible(true).catch(() => {})
  }, [])

  const showRestore = collapsed && !inlineSidebarRestore
  const classes = ['desktop-shell']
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
