import type { ReactNode } from 'react'

interface DesktopWindowFrameProps {
  children: ReactNode
  mainClassName?: string
  showMainDragRegion?: boolean
  /** The page offers its own button that brings the sidebar back. */
  inlineSidebarRestore?: boolean
}

/** The frame of every signed-in page: sidebar, window strip and the page's main area. */
export function DesktopWindowFrame({ children, mainClassName = '' }: DesktopWindowFrameProps) {
  return (
    <div className="desktop-shell">
      <main className={`desktop-main ${mainClassName}`}>{children}</main>
    </div>
  )
}
