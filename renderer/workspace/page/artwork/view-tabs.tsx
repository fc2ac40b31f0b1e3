import { SegmentedControl } from '../../../ui/fields/segmented-control'
import { useArtworkView } from './artwork-view'

/** Switches between the panes when the window is too narrow for both. */
export function ViewTabs() {
  const { images, hasArtwork, hiddenSide, hide } = useArtworkView()
  // An option's value is the pane that it hides.
  const conversation = { value: 'preview', label: '对话' } as const
  const artwork = { value: 'chat', label: `作品 ${images.length}` } as const
  if (!hasArtwork) return null
  return (
    <div className="desktop-agent-view-tabs">
      <SegmentedControl
        label="显示"
        options={[conversation, artwork]}
        value={hiddenSide === 'chat' ? 'chat' : 'preview'}
        onChange={hide}
      />
    </div>
  )
}
