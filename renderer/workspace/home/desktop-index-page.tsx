/*
 * Places the home page's composer inside the desktop window frame, adding no state itself.
 */
import { DesktopWindowFrame } from '../../shell/frame/desktop-window-frame'
import { HomeBrief } from './home-brief'

export function DesktopIndexPage() {
  return (
    <DesktopWindowFrame mainClassName="desktop-index-main">
      <HomeBrief />
    </DesktopWindowFrame>
  )
}
