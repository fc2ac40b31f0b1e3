/*
 * Renders the bar above the conversation: the sidebar button, the current designer's avatar and
 * name, and a toggle for the artwork. The toggle keeps no state of its own. It reads which side is
 * hidden from the artwork view and writes the new choice back there, so other parts that use this
 * view see the same state.
 */
import { PanelLeftOpen, PanelRightClose, PanelRightOpen } from 'lucide-react'
import { DesignerAvatar } from '../../../images/designer-avatar'
import { toggleSidebar } from '../../../shell/frame/toggle-sidebar'
import { Button } from '../../../ui/button'
import { IconButton } from '../../../ui/icon-button'
import { currentDesigner } from '../../controller/selectors/project'
import { useWorkspace } from '../../controller/use-workspace'
import { useArtworkView } from '../artwork/artwork-view'

export function ConversationHeader() {
  const designer = useWorkspace(currentDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  // The toggle appears only when there is artwork.
  const { hasArtwork, hiddenSide, hide } = useArtworkView()
  // Icon, label and click action all depend on this one value. When the preview is hidden, a click
  // calls hide with undefined, which hides no side; otherwise the click hides the preview.
  const artworkHidden = hiddenSide === 'preview'
  return (
    <header className="agent-title agent-chat-header">
      <SidebarRestoreButton />
      <DesignerAvatar designer={designer} apiBaseUrl={apiBaseUrl} />
      <h1>{designer?.name || 'Orvanta设计'}</h1>
      {hasArtwork && (
        <Button
          variant="plain"
          className="desktop-preview-toggle"
          icon={artworkHidden ? PanelRightOpen : PanelRightClose}
          onClick={() => hide(artworkHidden ? undefined : 'preview')}
        >
          {artworkHidden ? '显示作品' : '收起作品'}
        </Button>
      )}
    </header>
  )
}

/** Visible only while the sidebar is collapsed. */
export function SidebarRestoreButton() {
  // The button is rendered unconditionally and reads no sidebar state, so its visibility depends
  // on styles for this class name. Renaming the class would break that.
  return (
    <span className="desktop-agent-sidebar-restore-button">
      <IconButton icon={PanelLeftOpen} size="small" label="显示侧边栏" onClick={toggleSidebar} />
    </span>
  )
}
